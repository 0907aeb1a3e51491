import { ForwardFrames } from '../reading/forwardFrames';
import { MediaFile } from '../reading/mediaFile';
import type { Motion } from './motion';
import { motionBetween } from './cameraMotion';
import { STILL, together } from './motion';
import { actionCentres, activityOf } from './followAction';
import type { LumaFrame, MotionFrame, PictureSize } from './pictures';
import { lumaFrame, motionFrame } from './pictures';
import type { ShakeAnalysis, StabiliseOptions } from './stabilise';
import { steadyPath } from './stabilise';
import { trackBeats } from './trackBeats';

/** Pictures of a file, drawn at a small size. */
export interface PicturesQuestion extends PictureSize {
  url: string;
  /** Seconds of the file, in any order. */
  times: Float64Array;
}

/** What can be measured away from the page's thread: what is asked, and what comes back. */
export interface Measures {
  /** What steadies the pictures, one correction for each time. */
  shake: { asked: PicturesQuestion & { options: StabiliseOptions }; found: ShakeAnalysis };
  /** The middle of the action in each picture, for a frame that shows a share of its width. Both as such shares. */
  action: { asked: PicturesQuestion & { visible: number }; found: number[] };
  /** The beats of a song in one channel, in seconds. */
  beats: { asked: { samples: Float32Array; sampleRate: number }; found: number[] };
}

type Report = (share: number) => void;

/**
 * Reads small pictures in the file's order, each one once, and measures each against the one before. Answers a value
 * for each time that was asked for. Holds two pictures.
 */
async function measurePictures<Frame, Value>(
  { url, times, width, height }: PicturesQuestion,
  frameOf: (rgba: Uint8ClampedArray, width: number, height: number) => Frame,
  measure: (frame: Frame, previous: Frame | undefined) => Value,
  report: Report,
): Promise<Value[]> {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('no canvas to read pictures from');
  context.imageSmoothingQuality = 'medium';
  const file = new ForwardFrames(new MediaFile(url));
  const values = new Map<number, Value>();
  const inOrder = Float64Array.from(new Set(times)).sort();
  let previous: Frame | undefined;
  try {
    for (const seconds of inOrder) {
      const picture = await file.at(seconds);
      if (!picture) return [];
      context.drawImage(picture, 0, 0, width, height);
      picture.close();
      const frame = frameOf(context.getImageData(0, 0, width, height).data, width, height);
      values.set(seconds, measure(frame, previous));
      previous = frame;
      report(values.size / inOrder.length);
    }
  } finally {
    file.close();
  }
  return Array.from(times, (seconds) => values.get(seconds)!);
}

type Measure<Kind extends keyof Measures> =
  (asked: Measures[Kind]['asked'], report: Report) => Promise<Measures[Kind]['found']> | Measures[Kind]['found'];

export const MEASURES: { [Kind in keyof Measures]: Measure<Kind> } = {
  async shake({ options, ...pictures }, report) {
    let at: Motion = STILL;
    const step = (frame: MotionFrame, previous?: MotionFrame) =>
      (at = previous ? together(at, motionBetween(previous, frame, options.method)) : at);
    const path = await measurePictures(pictures, motionFrame, step, report);
    return steadyPath(path, { width: pictures.width, height: pictures.height }, options);
  },
  async action({ visible, ...pictures }, report) {
    const step = (frame: LumaFrame, previous = frame) => activityOf(frame, previous);
    return actionCentres(await measurePictures(pictures, lumaFrame, step, report), visible);
  },
  beats: ({ samples, sampleRate }) => trackBeats(samples, sampleRate).beats,
};
