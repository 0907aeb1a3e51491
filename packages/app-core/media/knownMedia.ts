import { stat } from 'node:fs/promises';
import type { MediaInfo } from '../../../src/core/model/media';
import type { PictureSource } from './pictureSource';
import { pictureSource } from './pictureSource';
import { probeMedia } from './probe';
import type { SoundSource } from './soundDecoder';

interface Known {
  /** Changes with the file. */
  stamp: string;
  info: Promise<MediaInfo>;
  picture?: Promise<PictureSource>;
}

/** Whether a failure tells something about the file: not when FFmpeg itself could not start. */
const isVerdict = (error: unknown): boolean => !(error instanceof Error && 'code' in error);

/** What FFmpeg found in files. Each is looked into once until it changes, also one that can't be read. */
class KnownMedia {
  private readonly files = new Map<string, Known>();

  async info(file: string): Promise<MediaInfo> {
    return (await this.lookAt(file)).info;
  }

  async picture(file: string): Promise<PictureSource> {
    const known = await this.lookAt(file);
    const looking = known.picture ?? known.info.then((info) => pictureSource(info));
    known.picture = looking;
    looking.catch((error: unknown) => { if (!isVerdict(error)) known.picture = undefined; });
    return looking;
  }

  async sound(file: string): Promise<SoundSource> {
    const { audio, video } = await this.info(file);
    const { beginning, leadIn } = video ? await this.picture(file) : { beginning: 0, leadIn: 0 };
    return { path: file, audio, beginning, leadIn };
  }

  private async lookAt(file: string): Promise<Known> {
    const facts = await stat(file).catch(() => null);
    const stamp = [facts?.ino, facts?.size, facts?.mtimeMs, facts?.ctimeMs].join();
    const before = this.files.get(file);
    if (facts && before?.stamp === stamp) return before;
    const known: Known = { stamp, info: probeMedia(file) };
    this.files.set(file, known);
    known.info.catch((error: unknown) => { if (!isVerdict(error)) this.files.delete(file); });
    return known;
  }
}

export const knownMedia = new KnownMedia();
