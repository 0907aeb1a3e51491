import type { ServerResponse } from 'node:http';
import { isSoonerAnew } from '../../../../packages/app-core/media/decodeArgs';
import type { DecodeRequest } from '../../../../packages/app-core/media/frameDecoder';
import { FrameDecoder } from '../../../../packages/app-core/media/frameDecoder';
import { isVerdict, knownMedia } from '../../../../packages/app-core/media/knownMedia';
import { generateWaveform } from '../../../../packages/app-core/media/sound';
import { PIECES_PER_SECOND, SoundDecoder } from '../../../../packages/app-core/media/soundDecoder';
import { photoAsPng } from '../../../../packages/app-core/media/stills';
import type { MediaFiles } from '../../../../packages/app-core/pages/media';
import type { Route } from '../../../../packages/desktop-shell/privateOrigin';
import { wholeIn } from '../hostRequests';
import { rateIn, sideIn, soundRateIn } from './limits';

/** Streams at once, and samples in one answer: far above what a window asks for. */
const MOST_RUNS = 64;
const MOST_SAMPLES = 2 ** 26;

const bytesOf = (arrays: readonly Float32Array[]): Buffer =>
  Buffer.concat(arrays.map(({ buffer, byteOffset, byteLength }) => Buffer.from(buffer, byteOffset, byteLength)));

function answer(reply: ServerResponse, status: number, type: string, body: string | Uint8Array): void {
  reply.writeHead(status, {
    'Content-Type': type, 'Content-Length': Buffer.byteLength(body), 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'no-store',
  }).end(body);
}

/** What stands behind an address. Numbers that are missing are 0. */
class Question {
  constructor(private readonly fields: URLSearchParams) {}

  has = (name: string): boolean => this.fields.has(name);
  text = (name: string): string => this.fields.get(name) ?? '';
  number = (name: string): number => Number(this.fields.get(name));
  whole = (name: string, least: number, most: number): number => wholeIn(this.number(name), name, least, most);
  /** Such as "0,1". */
  channels = (name: string): number[] => this.text(name).split(',').map((channel) => wholeIn(Number(channel), 'channel', 0, 1000));
}

/**
 * What FFmpeg reads in media files, for whatever the window can't decode: the address of a file with a question behind it.
 */
export class DecodedMedia {
  /** Least recently used first. */
  private readonly runs = new Map<string, { decoder: FrameDecoder; key: string; last: number }>();
  private readonly sounds = new SoundDecoder();

  private readonly answers: Readonly<Record<string, (file: string, question: Question) => Promise<string | Uint8Array>>> = {
    /** What the file holds. */
    facts: async (file, { number }) => JSON.stringify(await knownMedia.info(file, number('attempt'))),
    /** One picture. Those with the same `run` come out of one stream, until that is ended. */
    frame: async (file, { has, text, number, whole }) => {
      const attempt = number('attempt');
      const request: DecodeRequest = {
        frame: whole('frame', 0, 1e9),
        width: sideIn(number('width')),
        height: sideIn(number('height')),
        frameRate: rateIn({ num: number('num'), den: number('den') }),
        pixels: has('alpha') ? 'rgba' : 'yuv420p',
        holdsLast: true,
        source: await knownMedia.picture(file, attempt),
      };
      return knownMedia.part(file, `frame ${request.frame}`, attempt, () => this.pictureOf(text('run'), request));
    },
    photo: async (file, { number }) => {
      const [attempt, width] = [number('attempt'), sideIn(number('width'))];
      const source = await knownMedia.picture(file, attempt);
      return knownMedia.part(file, 'photo', attempt, () => photoAsPng(source, width));
    },
    end: async (_, { text }) => {
      this.end(text('end'));
      return '';
    },
    /** Samples of the channels "0,1" as 32-bit numbers, one channel after the other. */
    sound: async (file, { channels: channelsIn, number, whole }) => {
      const channels = channelsIn('sound');
      const sampleRate = PIECES_PER_SECOND * wholeIn(soundRateIn(number('rate')) / PIECES_PER_SECOND, 'rate', 1, Infinity);
      const [startSample, length] = [whole('start', 0, 2 ** 40), whole('length', 0, Math.floor(MOST_SAMPLES / channels.length))];
      return bytesOf(await this.sounds.read(await knownMedia.sound(file), { channels, sampleRate, startSample, length }));
    },
    /** The lowest and the highest sample in each of so many spans a second, of some channels together or apart. */
    waveform: async (file, { has, channels, whole }) => (
      bytesOf([(await generateWaveform(file, whole('waveform', 1, 1000), has('channels') ? channels('channels') : undefined, has('apart'))).peaks])),
  };

  constructor(private readonly files: MediaFiles) {}

  readonly serveDecoded: Route = async (_, url, reply) => {
    const file = url.search ? this.files.fileAt(url) : undefined;
    const question = new Question(url.searchParams);
    const asked = Object.keys(this.answers).find(question.has);
    if (file === undefined || asked === undefined) return false;
    try {
      const found = await this.answers[asked]!(file, question);
      answer(reply, 200, typeof found === 'string' ? 'application/json' : 'application/octet-stream', found);
    } catch (error) {
      answer(reply, isVerdict(error) ? 422 : 503, 'text/plain; charset=utf-8', error instanceof Error ? error.message : String(error));
    }
    return true;
  };

  private pictureOf(run: string, request: DecodeRequest): Promise<Uint8Array> {
    const { decoder, key: before, last } = this.runs.get(run) ?? { decoder: new FrameDecoder(), key: '', last: 0 };
    const key = decoder.key(request);
    // A run shows one size at a time.
    if (before !== key || isSoonerAnew(request.source.video, request.frame - last)) decoder.closeAll();
    this.runs.delete(run);
    this.runs.set(run, { decoder, key, last: request.frame });
    const [oldest] = this.runs.keys();
    if (this.runs.size > MOST_RUNS) this.end(oldest!);
    return decoder.decode(request);
  }

  private end(run: string): void {
    this.runs.get(run)?.decoder.closeAll();
    this.runs.delete(run);
  }
}
