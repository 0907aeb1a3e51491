import { isDamage } from './damage';
import { foreignInfo } from './foreignFacts';
import { ForeignFrames } from './foreignFrames';
import type { FilmFrames, Way } from './forwardFrames';
import { ForwardFrames } from './forwardFrames';
import type { MediaFile } from './mediaFile';

/**
 * A film's frames as the window decodes them. They are FFmpeg's from where its own reader can't go on: damaged broadcasts have spots
 * that it doesn't get past.
 */
export class HelpedFrames implements FilmFrames {
  private frames: FilmFrames;

  constructor(private readonly file: MediaFile) {
    this.frames = new ForwardFrames(file);
  }

  get position(): number | undefined {
    return this.frames.position;
  }

  async at(seconds: number, way?: Way): Promise<VideoFrame | undefined> {
    const { file, frames } = this;
    const isFinal = (error: unknown) => isDamage(error) || frames instanceof ForeignFrames;
    return frames.at(seconds, way).catch((error: unknown) => {
      if (isFinal(error)) throw error;
      // Another decoder closed the file, or another file was put in its place: it is opened anew.
      return frames.at(seconds, way);
    }).catch(async (error: unknown) => {
      const picture = isFinal(error) ? undefined : (await foreignInfo(file.url).catch(() => undefined))?.video;
      if (!picture) throw error;
      this.frames = new ForeignFrames(file.url, picture);
      return this.frames.at(seconds, way);
    });
  }

  close(): void {
    this.frames.close();
  }
}
