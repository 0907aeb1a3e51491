import type { ServerResponse } from 'node:http';
import { FrameDecoder } from '../../../../packages/app-core/media/frameDecoder';
import { knownMedia } from '../../../../packages/app-core/media/knownMedia';
import { generateWaveform } from '../../../../packages/app-core/media/sound';
import { PIECES_PER_SECOND, SoundDecoder } from '../../../../packages/app-core/media/soundDecoder';
import type { MediaFiles } from '../../../../packages/app-core/pages/media';
import type { Route } from '../../../../packages/desktop-shell/privateOrigin';
import { rational } from '../../../core/time/rational';

/** Pixels along a side, frames a second, and streams at once, far above what a window asks for. */
const LONGEST_SIDE = 16_384;
const FASTEST = 1000;
const MOST_RUNS = 64;
/** Of sound in one answer. */
const MOST_SAMPLES = 2 ** 26;
const FASTEST_SOUND = 384_000;

/** A whole number that a question names, within limits. */
function wholeIn(question: URLSearchParams, name: string, least: number, most: number): number {
  const value = Number(question.get(name));
  if (!Number.isInteger(value) || value < least || value > most) throw new Error(`no such ${name}`);
  return value;
}

function rateIn(question: URLSearchParams) {
  const rate = rational(wholeIn(question, 'num', 1, 1e9), wholeIn(question, 'den', 1, 1e9));
  if (rate.num / rate.den > FASTEST) throw new Error('no such rate');
  return rate;
}

const bytesOf = (arrays: readonly Float32Array[]): Buffer =>
  Buffer.concat(arrays.map(({ buffer, byteOffset, byteLength }) => Buffer.from(buffer, byteOffset, byteLength)));

function answer(reply: ServerResponse, type: string, body: string | Uint8Array, status = 200): void {
  reply.writeHead(status, {
    'Content-Type': type, 'Content-Length': Buffer.byteLength(body), 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'no-store',
  }).end(body);
}

/**
 * What FFmpeg reads in media files, for whatever the window can't decode: the address of a file with a question behind it.
 * `?facts` answers what it holds, `?frame=…` one picture, `?sound=…` samples as 32-bit numbers, one channel after the other,
 * and `?waveform` the lowest and the highest of them in each span. Pictures with the same `run` come out of one stream, which
 * `?end=…` closes.
 */
export class DecodedMedia {
  /** Least recently used first. */
  private readonly runs = new Map<string, { decoder: FrameDecoder; key: string }>();

  private readonly sound = new SoundDecoder();

  constructor(private readonly files: MediaFiles) {}

  readonly serveDecoded: Route = async (_, url, reply) => {
    const file = url.search ? this.files.fileAt(url) : undefined;
    if (file === undefined) return false;
    const question = url.searchParams;
    try {
      if (question.has('facts')) answer(reply, 'application/json', JSON.stringify(await knownMedia.info(file)));
      else if (question.has('frame')) answer(reply, 'application/octet-stream', await this.pictureOf(file, question));
      else if (question.has('sound')) answer(reply, 'application/octet-stream', await this.soundOf(file, question));
      else if (question.has('waveform')) {
        answer(reply, 'application/octet-stream', bytesOf([(await generateWaveform(file, wholeIn(question, 'waveform', 1, 1000))).peaks]));
      } else if (question.has('end')) {
        this.end(question.get('end')!);
        answer(reply, 'text/plain', '');
      } else return false;
    } catch (error) {
      answer(reply, 'text/plain; charset=utf-8', error instanceof Error ? error.message : String(error), 422);
    }
    return true;
  };

  private async pictureOf(file: string, question: URLSearchParams): Promise<Buffer> {
    const request = {
      frame: wholeIn(question, 'frame', 0, 1e9),
      width: wholeIn(question, 'width', 1, LONGEST_SIDE),
      height: wholeIn(question, 'height', 1, LONGEST_SIDE),
      frameRate: rateIn(question),
      pixels: question.has('alpha') ? 'rgba' : 'yuv420p',
      holdsLast: true,
      source: await knownMedia.picture(file),
    } as const;
    const name = question.get('run') ?? '';
    const { decoder, key: before } = this.runs.get(name) ?? { decoder: new FrameDecoder(), key: '' };
    const key = decoder.key(request);
    // A run shows one size at a time.
    if (before !== key) decoder.closeAll();
    this.runs.delete(name);
    this.runs.set(name, { decoder, key });
    const [oldest] = this.runs.keys();
    if (this.runs.size > MOST_RUNS) this.end(oldest!);
    return decoder.decode(request);
  }

  /** `sound`: the wanted channels, as "0,1". */
  private async soundOf(file: string, question: URLSearchParams): Promise<Buffer> {
    const channels = question.get('sound')!.split(',').map(Number);
    const sampleRate = wholeIn(question, 'rate', 1, FASTEST_SOUND);
    if (!channels.every(Number.isInteger) || sampleRate % PIECES_PER_SECOND !== 0) throw new Error('no such sound');
    const startSample = wholeIn(question, 'start', 0, 2 ** 40);
    const length = wholeIn(question, 'length', 0, Math.floor(MOST_SAMPLES / channels.length));
    return bytesOf(await this.sound.read(await knownMedia.sound(file), { channels, sampleRate, startSample, length }));
  }

  private end(run: string): void {
    this.runs.get(run)?.decoder.closeAll();
    this.runs.delete(run);
  }
}
