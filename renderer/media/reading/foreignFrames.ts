import type { VideoStreamInfo } from '../../../src/core/model/media';
import { framesToSeconds, secondsToFrames } from '../../../src/core/time/rational';
import { askForeign, shownSize, Undecided } from './foreignFacts';
import type { Detail, FilmFrames, Way } from './forwardFrames';

/** Pictures come in eighths of their size: else a new stream would begin for every pixel that a monitor grows. */
const STEPS = 8;
/** The share of a frame or a pixel that is lost in floating point. */
const SLACK = 1e-6;

const FILM_COLORS: VideoColorSpaceInit = { matrix: 'bt709', primaries: 'bt709', transfer: 'bt709', fullRange: false };

/** The size of a film's picture that covers what it is for. */
export function sizeFor(video: VideoStreamInfo, detail: Detail | undefined): Detail {
  const { width, height } = shownSize(video);
  const share = detail ? Math.max(detail.width / width, detail.height / height) : 1;
  const steps = Math.max(1, Math.ceil(share * STEPS - SLACK));
  if (steps >= STEPS) return { width, height };
  const even = (length: number) => Math.max(2, 2 * Math.round(length * steps / STEPS / 2));
  return { width: even(width), height: even(height) };
}

/** The frames of a film that the window can't decode, out of one stream of FFmpeg's. */
export class ForeignFrames implements FilmFrames {
  /** Names the stream. */
  private readonly run = crypto.randomUUID();
  private frame: number | undefined;

  constructor(private readonly url: string, private readonly video: VideoStreamInfo) {}

  get position(): number | undefined {
    return this.frame === undefined ? undefined : framesToSeconds(this.frame, this.video.frameRate);
  }

  async at(seconds: number, { isWanted, detail }: Way = {}): Promise<VideoFrame | undefined> {
    if (isWanted?.() === false) return undefined;
    const { durationSeconds, frameRate: { num, den }, hasAlpha } = this.video;
    const last = secondsToFrames(durationSeconds, { num, den }) - 1;
    const frame = Math.max(0, Math.min(last, Math.floor(seconds * num / den + SLACK)));
    const { width, height } = sizeFor(this.video, detail);
    this.frame = frame;
    // Planes whose last colours belong to half a pair of pixels get a coloured edge.
    const isRgb = hasAlpha || width % 2 > 0 || height % 2 > 0;
    const question = { frame, num, den, width, height, run: this.run, ...isRgb && { alpha: '' } };
    const answer = await askForeign(this.url, question).catch((error: unknown) => this.explain(error));
    const data = await answer.arrayBuffer();
    // The types don't know yet that a frame can take over its bytes.
    const init: VideoFrameBufferInit & { transfer: ArrayBuffer[] } = {
      codedWidth: width, codedHeight: height, timestamp: 0, transfer: [data],
      ...isRgb ? { format: 'RGBA' } : { format: 'I420', colorSpace: FILM_COLORS },
    };
    return new VideoFrame(data, init);
  }

  /** Fails as decoders do where the file is there: then this frame of it is damaged. */
  private async explain(error: unknown): Promise<never> {
    if (error instanceof Undecided) throw error;
    const { ok } = await fetch(this.url, { method: 'HEAD' });
    throw ok ? new DOMException(error instanceof Error ? error.message : String(error), 'EncodingError') : error;
  }

  close(): void {
    // A stream that isn't told ends by itself after a while.
    if (this.frame !== undefined) void askForeign(this.url, { end: this.run }).catch(() => undefined);
    this.frame = undefined;
  }
}
