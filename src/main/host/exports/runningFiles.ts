import type { ChildProcess } from 'node:child_process';
import path from 'node:path';
import { pictureBytes } from '../../../../packages/app-core/media/decodeArgs';
import { decodePictures } from '../../../../packages/app-core/media/frameDecoder';
import { knownMedia } from '../../../../packages/app-core/media/knownMedia';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { FilePicture } from '../../../core/export/exportJob';
import type { FilePictures } from '../../../core/host/renderRequest';
import type { DrawnFilm } from './exportHooks';

/** More than any film has. */
const ALL_FRAMES = 1_000_000;

/** A file whose pictures are decoded, one right behind the other, whether anybody wants them yet or not. */
class RunningFile {
  private readonly pieces: AsyncIterator<Buffer>;
  private rest: Buffer | undefined;
  private taken = 0;
  /** What ended it, if that was a signal. */
  private readonly ended: Promise<NodeJS.Signals | null>;

  /** `end`: the place behind the last picture that somebody wants. */
  constructor(readonly path: string, private readonly start: number, public end: number, private readonly size: number, private readonly decoder: ChildProcess) {
    this.pieces = decoder.stdout![Symbol.asyncIterator]() as AsyncIterator<Buffer>;
    this.ended = new Promise((resolve, reject) => { decoder.once('error', reject).once('exit', (_code, signal) => resolve(signal)); });
    this.ended.catch(() => undefined);
  }

  get isWanted(): boolean {
    return this.start + this.taken / this.size < this.end;
  }

  /** The next bytes, no more than `most`. Fails where the pictures end. */
  async take(most: number): Promise<Buffer> {
    const piece = this.rest ?? (await this.pieces.next()).value as Buffer | undefined;
    if (!piece) {
      // Systems that run out of memory end programs, which tells nothing about the file.
      if (await this.ended) throw new Error(t('{program} ended unexpectedly', { program: 'FFmpeg' }));
      throw new Error(t('{file} gives no picture. Replace it, or take it out of the film.', { file: path.basename(this.path) }));
    }
    this.rest = piece.length > most ? piece.subarray(most) : undefined;
    const bytes = piece.subarray(0, most);
    this.taken += bytes.length;
    return bytes;
  }

  close(): void {
    this.decoder.kill('SIGKILL');
  }
}

/** Some pictures of a file that is decoded already. */
export interface WantedPictures {
  /** All of them, in pieces as they come. */
  pieces(): AsyncIterable<Buffer>;
  /** Puts the next one into memory. */
  fill(picture: Uint8Array): Promise<void>;
  /** Fails if the file is gone: where a disk was pulled out, FFmpeg repeats the last picture that it could read. */
  check(): Promise<void>;
}

/** Files that an export takes pictures from. Where one part of the film goes on in a file that another has left, so does its decoder. */
export class RunningFiles {
  private running: RunningFile[] = [];
  private isClosed = false;
  /** The one that was opened before anybody wanted a picture. */
  private first: (FilePicture & { opening: Promise<RunningFile> }) | undefined;

  constructor(private readonly film: DrawnFilm) {
    const { begins } = film;
    if (!begins) return;
    this.first = { ...begins, opening: this.open(begins.path, begins.frame) };
    // Whoever wants it is told why it can't be read.
    this.first.opening.catch(() => undefined);
  }

  /** So many pictures of a file, which is opened now. */
  async want({ path: file, start }: FilePictures, count: number): Promise<WantedPictures> {
    const size = pictureBytes(this.film);
    const known = this.running.find((other) => other.path === file && other.end === start);
    const found = known ?? await (this.takeFirst(file, start) ?? this.open(file, start));
    found.end = start + count;
    return {
      async* pieces() {
        for (let left = count * size; left > 0;) {
          const piece = await found.take(left);
          left -= piece.length;
          yield piece;
        }
      },
      async fill(picture) {
        for (let filled = 0; filled < size;) filled += (await found.take(size - filled)).copy(picture, filled);
      },
      check: async () => { await knownMedia.info(file); },
    };
  }

  /** Ends the decoders from which nobody wants any more. */
  closeUnwanted(): void {
    this.takeFirst();
    for (const file of this.running) if (!file.isWanted) file.close();
    this.running = this.running.filter(({ isWanted }) => isWanted);
  }

  close(): void {
    this.isClosed = true;
    for (const file of this.running) file.close();
  }

  /** The first one, if it is that. It waits for nobody else. */
  private takeFirst(file?: string, start?: number): Promise<RunningFile> | undefined {
    const { first } = this;
    this.first = undefined;
    if (first && first.path === file && first.frame === start) return first.opening;
    first?.opening.then((opened) => { opened.end = 0; }, () => undefined);
    return undefined;
  }

  private async open(file: string, start: number): Promise<RunningFile> {
    const { timebase: frameRate, ...picture } = this.film;
    const source = await knownMedia.picture(file);
    const decoder = await decodePictures({ ...picture, frameRate, holdsLast: true, source }, start, ALL_FRAMES);
    const opened = new RunningFile(file, start, Infinity, pictureBytes(this.film), decoder);
    if (this.isClosed) opened.close();
    this.running.push(opened);
    return opened;
  }
}
