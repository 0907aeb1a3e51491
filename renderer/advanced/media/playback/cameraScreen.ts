import type { MediaInfo } from '../../../../src/core/model/media';
import type { FilmFrames } from '../../../media/reading/forwardFrames';
import type { MediaReader } from '../../../media/reading/mediaReader';
import { turnOf } from '../../../render/gpu/pictures';
import { readRgba } from '../../../render/readRgba';
import { projectFrames } from '../files';
import { smallFilmAt } from './cameraCopies';

/** Pixels across of a camera's picture. */
const MOST_PIXELS = 320;
/** Milliseconds after which a busy window draws a camera all the same. */
const PATIENCE_MS = 1000;

const idle = (): Promise<unknown> => new Promise((resolve) => { requestIdleCallback(resolve, { timeout: PATIENCE_MS }); });

/** Cameras that have no small copy yet are decoded one after another, so that the program comes first. */
let lastOriginal: Promise<unknown> = Promise.resolve();

/** What a camera shows. */
interface CameraWish {
  media: MediaInfo;
  seconds: number;
  /** While the film plays, a camera without a small copy shows the key frame before, which comes at once. */
  isPlaying: boolean;
}

const DETAIL = { width: MOST_PIXELS, height: MOST_PIXELS };

/** The picture from which a decoder starts on its way to a moment, or that of the moment where it is as near. */
async function keyFrameBefore(reader: MediaReader, seconds: number): Promise<VideoFrame | undefined> {
  const frames = reader.forwardFrames();
  let first: VideoFrame | undefined;
  const onPassed = (frame: VideoFrame) => {
    if (first) frame.close();
    else first = frame;
  };
  try {
    const exact = await frames.at(seconds, { detail: DETAIL, isWanted: () => !first, onPassed });
    if (exact) first?.close();
    return exact ?? first;
  } finally {
    frames.close();
  }
}

/** Shows one camera on a small canvas, as often as the decoders have time. */
export class CameraScreen {
  private wish: CameraWish | undefined;
  private isDrawing = false;
  private isClosed = false;
  /** A decoder that runs through the small film. */
  private running: { path: string; frames: FilmFrames } | undefined;

  constructor(private readonly canvas: HTMLCanvasElement) {}

  /** Of several wishes at once the newest is granted. A picture that can't be had leaves the last one. */
  show(wish: CameraWish): void {
    this.wish = wish;
    if (!this.isDrawing) void this.grantWishes();
  }

  dispose(): void {
    this.wish = undefined;
    this.isClosed = true;
    if (!this.isDrawing) this.closeDecoder();
  }

  /** Not while it is at work: nobody would close the frame that comes then. */
  private closeDecoder(): void {
    this.running?.frames.close();
    this.running = undefined;
  }

  private async grantWishes(): Promise<void> {
    this.isDrawing = true;
    while (this.wish) {
      // The program comes first.
      await idle();
      if (!this.wish) break;
      const { wish } = this;
      this.wish = undefined;
      const frame = await this.frameAt(wish).catch(() => undefined);
      if (frame) await this.draw(frame);
      frame?.close();
    }
    this.isDrawing = false;
    if (this.isClosed) this.closeDecoder();
  }

  private async frameAt({ media, seconds, isPlaying }: CameraWish): Promise<VideoFrame | undefined> {
    const small = smallFilmAt(media, seconds);
    if (!small) {
      const frame = lastOriginal.then(async () => {
        const reader = await projectFrames.reader(media.path);
        return isPlaying ? keyFrameBefore(reader, seconds) : reader.frameAt(seconds, DETAIL);
      });
      lastOriginal = frame.catch(() => undefined);
      return frame;
    }
    if (this.running?.path !== small.path) {
      this.closeDecoder();
      this.running = { path: small.path, frames: (await projectFrames.reader(small.path)).forwardFrames() };
    }
    return this.running.frames.at(seconds - small.start);
  }

  private async draw(frame: VideoFrame): Promise<void> {
    const { canvas } = this;
    const { displayWidth: width, displayHeight: height } = frame;
    const scale = Math.min(1, MOST_PIXELS / width);
    const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
    if (canvas.width !== size.width || canvas.height !== size.height) Object.assign(canvas, size);
    const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true });
    // Bytes know nothing of oblong pixels.
    if (scale < 1 || turnOf(frame) || frame.visibleRect?.width !== width) {
      context?.drawImage(frame, 0, 0, size.width, size.height);
      return;
    }
    // Small pictures take a third of the time by way of their bytes.
    const image = new ImageData(width, height);
    await readRgba(frame, image.data);
    context?.putImageData(image, 0, 0);
  }
}
