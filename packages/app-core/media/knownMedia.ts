import { stat } from 'node:fs/promises';
import type { MediaInfo } from '../../../src/core/model/media';
import { askMediaDisk } from './mediaDisks';
import type { PictureSource } from './pictureSource';
import { lateStreams, pictureSource } from './pictureSource';
import { StreamEnd } from './pieceStream';
import { probeMedia } from './probe';
import type { SoundSource } from './soundDecoder';

interface Known {
  /** Changes with the file. */
  stamp: string;
  /** The number of the attempt at which it was looked into. */
  attempt: number;
  info: Promise<MediaInfo>;
  picture?: Promise<PictureSource>;
  sound?: Promise<SoundSource>;
  /** What couldn't be had of it, by name. */
  failures: Map<string, Error>;
}

/** Whether a failure tells something about the file: not when FFmpeg could not start, was killed or stood still. */
export const isVerdict = (error: unknown): boolean => !(error instanceof Error && 'code' in error);

/**
 * What FFmpeg found in files. Each is looked into once until it changes, also one that can't be read: nobody who draws again
 * and again starts FFmpeg for it. A higher `attempt` than before tries anew what failed.
 */
class KnownMedia {
  private readonly files = new Map<string, Known>();

  async info(file: string, attempt = 0): Promise<MediaInfo> {
    return (await this.lookAt(file, attempt)).info;
  }

  async picture(file: string, attempt = 0): Promise<PictureSource> {
    const known = await this.lookAt(file, attempt);
    const looking = known.picture ?? known.info.then((info) => pictureSource(info));
    known.picture = looking;
    looking.catch((error: unknown) => {
      if (isVerdict(error)) known.failures.set('picture', error as Error);
      else known.picture = undefined;
    });
    return looking;
  }

  async sound(file: string): Promise<SoundSource> {
    const known = await this.lookAt(file, 0);
    const looking = known.sound ?? this.lookForSound(file, known);
    known.sound = looking;
    looking.catch(() => { known.sound = undefined; });
    return looking;
  }

  /** Decodes a part of a file, or fails at once where FFmpeg came to its end before. */
  async part<Result>(file: string, name: string, attempt: number, decode: () => Promise<Result>): Promise<Result> {
    const { failures } = await this.lookAt(file, attempt);
    const failure = failures.get(name);
    if (failure) throw failure;
    return decode().catch((error: unknown) => {
      if (error instanceof StreamEnd) failures.set(name, error);
      throw error;
    });
  }

  private async lookForSound(file: string, { info }: Known): Promise<SoundSource> {
    const found = await info;
    const [late, { beginning, leadIn }] = await Promise.all([
      lateStreams(found), found.video ? this.picture(file) : { beginning: 0, leadIn: 0 },
    ]);
    return { path: file, audio: found.audio.map((stream) => ({ ...stream, late: late.get(stream.index) ?? 0 })), beginning, leadIn };
  }

  private async lookAt(file: string, attempt: number): Promise<Known> {
    const facts = await askMediaDisk(file, () => stat(file)).catch(() => null);
    const stamp = [facts?.ino, facts?.size, facts?.mtimeMs, facts?.ctimeMs].join();
    const before = this.files.get(file);
    if (facts && before?.stamp === stamp && (before.failures.size === 0 || attempt <= before.attempt)) return before;
    const known: Known = { stamp, attempt, info: probeMedia(file), failures: new Map() };
    this.files.set(file, known);
    known.info.catch((error: unknown) => {
      if (isVerdict(error)) known.failures.set('info', error as Error);
      else this.files.delete(file);
    });
    return known;
  }
}

export const knownMedia = new KnownMedia();
