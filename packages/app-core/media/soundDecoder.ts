import type { ChildProcess } from 'node:child_process';
import type { AudioStreamInfo } from '../../../src/core/model/media';
import { openAt } from './decodeArgs';
import type { FilmClock } from './pictureSource';
import { PieceStream } from './pieceStream';
import { handOn, startProgram } from './programs';
import { steadySound } from './steadySound';
import { DEFAULT_TOOLS } from './tools';

export interface SoundStream extends AudioStreamInfo {
  /** Seconds after the file's beginning at which FFmpeg's clock begins when it reads this stream alone: 0 for most files. */
  late: number;
}

export interface SoundSource extends FilmClock {
  audio: readonly SoundStream[];
}

export interface SoundRange {
  /** Counted through all the file's streams of sound. One that the file lacks is its first. */
  channels: readonly number[];
  /** A multiple of {@link PIECES_PER_SECOND}. */
  sampleRate: number;
  startSample: number;
  length: number;
}

/**
 * Sound is decoded in pieces that begin with a whole sample, at the file's rate and at the wanted one: so they join without
 * a click, whichever of them were decoded together.
 */
export const PIECES_PER_SECOND = 5;
/** Pieces that a run remembers: ranges overlap a little. */
const REMEMBERED = 3;
/** Pieces ahead up to which a run is read forward. */
const REACH = 50;
const MOST_RUNS = 8;
/** Milliseconds for which a run waits for another question, and for which a piece may take. */
const IDLE_MS = 10_000;
const PATIENCE_MS = 30_000;

/** Starts an FFmpeg that writes raw samples. `begin`: the filters that cut off what isn't wanted, `place`: those that put the rest at its time. */
function startReading(opened: readonly string[], stream: SoundStream, begin: string, place: string): ChildProcess {
  const { input, names, filters, start } = steadySound(opened, [stream], begin);
  const writer = start?.();
  const reader = startProgram(DEFAULT_TOOLS.ffmpeg, [
    '-hide_banner', '-loglevel', 'error', ...input, '-map', names[0]!, '-af', [...filters, place].join(), '-ac', String(stream.channels), '-f', 'f32le', 'pipe:1',
  ], [writer ? 'pipe' : 'ignore', 'pipe', 'ignore']);
  if (writer) handOn(writer, reader);
  return reader;
}

/** The sound of one stream from some place on, with silence after its end. */
class SoundRun {
  isBusy = false;
  private readonly pieces: PieceStream;
  private readonly recent = new Map<number, Float32Array>();
  private idle: ReturnType<typeof setTimeout> | undefined;

  /** `key` names what it decodes. The source is another one once the file was written anew. */
  constructor(readonly key: string, readonly source: SoundSource, stream: SoundStream, sampleRate: number, first: number) {
    // Many codecs begin with wrong sound, which ends within a piece.
    const begin = Math.max(0, first - 1);
    const { input, start } = openAt(source, begin / PIECES_PER_SECOND, stream.late);
    this.pieces = new PieceStream(() => startReading(
      input, stream, `atrim=start=${start},asetpts=PTS-${start}/TB`, `aresample=${sampleRate}:async=1:first_pts=0,apad`,
    ), 4 * stream.channels * sampleRate / PIECES_PER_SECOND, begin);
  }

  get hasCrashed(): boolean {
    return this.pieces.hasCrashed;
  }

  comesBy(piece: number): boolean {
    const { isClosed, next } = this.pieces;
    return !isClosed && piece >= next - this.recent.size && piece <= next + REACH;
  }

  /** Samples of all channels, moment by moment. */
  async piece(number: number): Promise<Float32Array> {
    const known = this.recent.get(number);
    if (known) return known;
    // Only the last ones in a row are of use.
    if (number > this.pieces.next) this.recent.clear();
    const { buffer } = await this.pieces.ask(number, PATIENCE_MS, 'decoding the sound took too long');
    const samples = new Float32Array(buffer);
    this.recent.set(number, samples);
    if (this.recent.size > REMEMBERED) this.recent.delete(this.recent.keys().next().value!);
    return samples;
  }

  begin(): void {
    clearTimeout(this.idle);
    this.isBusy = true;
  }

  rest(): void {
    this.isBusy = false;
    this.idle = setTimeout(() => this.end(), IDLE_MS).unref();
  }

  end(): void {
    clearTimeout(this.idle);
    this.pieces.end();
  }
}

/** Sound that the window can't decode, by FFmpeg. Ranges that follow each other come out of one run. */
export class SoundDecoder {
  /** Least recently used first. */
  private runs: SoundRun[] = [];

  /** One array for each wanted channel, with silence where the file has no sound. */
  async read(source: SoundSource, range: SoundRange): Promise<Float32Array[]> {
    const places = source.audio.flatMap((stream) => Array.from({ length: stream.channels }, (_, channel) => ({ stream, channel })));
    const wanted = range.channels.flatMap((channel) => places[channel] ?? places[0] ?? [])
      .map((place) => ({ ...place, samples: new Float32Array(range.length) }));
    await Promise.all([...new Set(wanted.map(({ stream }) => stream))].map((stream) =>
      this.readStream(source, stream, range, wanted.filter((place) => place.stream === stream))));
    return wanted.map(({ samples }) => samples);
  }

  closeAll(): void {
    for (const run of this.runs.splice(0)) run.end();
  }

  private async readStream(
    source: SoundSource, stream: SoundStream, range: SoundRange,
    wanted: readonly { channel: number; samples: Float32Array }[], isSecondTry = false,
  ): Promise<void> {
    const { sampleRate, startSample, length } = range;
    const size = sampleRate / PIECES_PER_SECOND;
    const first = Math.floor(startSample / size);
    const run = this.runFor(source, stream, sampleRate, first);
    run.begin();
    try {
      for (let number = first; number * size < startSample + length; number++) {
        const piece = await run.piece(number);
        const start = number * size - startSample;
        for (const { channel, samples } of wanted) {
          for (let at = Math.max(0, start); at < Math.min(length, start + size); at++) samples[at] = piece[(at - start) * stream.channels + channel]!;
        }
      }
    } catch (error) {
      if (isSecondTry || !run.hasCrashed) throw error;
      await this.readStream(source, stream, range, wanted, true);
    } finally {
      run.rest();
    }
  }

  private runFor(source: SoundSource, stream: SoundStream, sampleRate: number, piece: number): SoundRun {
    const key = [source.path, stream.index, sampleRate].join();
    const run = this.runs.find((known) => known.key === key && known.source === source && !known.isBusy && known.comesBy(piece))
      ?? new SoundRun(key, source, stream, sampleRate, piece);
    const others = this.runs.filter((known) => known !== run);
    const spare = others.filter(({ isBusy }) => !isBusy).slice(0, Math.max(0, others.length + 1 - MOST_RUNS));
    for (const old of spare) old.end();
    this.runs = [...others.filter((other) => !spare.includes(other)), run];
    return run;
  }
}
