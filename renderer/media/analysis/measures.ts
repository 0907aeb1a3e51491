import type { FilmFrames } from '../reading/forwardFrames';
import { MediaReader } from '../reading/mediaReader';
import type { Onsets, SyncOffset } from './audioSyncOffset';
import { longOffset, onsetsOf } from './audioSyncOffset';
import type { Motion } from './motion';
import { motionBetween } from './cameraMotion';
import { STILL, together } from './motion';
import { actionCentres, activityOf } from './followAction';
import type { Brightness, LumaFrame, MotionFrame, PictureSize } from './pictures';
import { lumaFrame, motionFrame } from './pictures';
import { SmallBrightness } from './smallBrightness';
import type { ShakeAnalysis, StabiliseOptions } from './stabilise';
import { steadyPath } from './stabilise';
import { trackBeats } from './trackBeats';
import type { TrackedPoint, TrackedRectangle } from './trackTemplate';
import { LOST, TemplateTracker } from './trackTemplate';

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
  /** Where what a rectangle of the first picture shows is in each, in pixels of them. Ends where it is lost. */
  track: { asked: PicturesQuestion & { rectangle: TrackedRectangle }; found: TrackedPoint[] };
  /** The beats of a song in one channel, in seconds. */
  beats: { asked: { samples: Float32Array; sampleRate: number }; found: number[] };
  /** When sounds begin in a stretch of a recording. */
  onsets: { asked: { samples: Float32Array; sampleRate: number }; found: Onsets };
  /** How two recordings of the same events lie to each other, by the onsets of both: of one of them, those of so many seconds tell it. */
  offset: { asked: { first: Onsets; second: Onsets; sampleRate: number; seconds: number }; found: SyncOffset };
}

type Report = (share: number) => void;

type FrameOf<Frame> = (brightness: Brightness) => Frame;

/**
 * Reads small pictures in the file's order, each one once, with their times. It ends where nothing can be decoded, and fails
 * when that comes before it has `least` pictures.
 */
async function* smallPictures<Frame>(
  film: FilmFrames, { times, width, height }: PicturesQuestion, frameOf: FrameOf<Frame>, least = 2,
): AsyncGenerator<[seconds: number, Frame]> {
  const brightness = new SmallBrightness({ width, height });
  let count = 0;
  for (const seconds of Float64Array.from(new Set(times)).sort()) {
    const picture = await film.at(seconds, { detail: { width, height } }).catch((error: unknown) => {
      if (count < least) throw error;
      return undefined;
    });
    if (!picture) return;
    const small = await brightness.of(picture);
    picture.close();
    count++;
    yield [seconds, frameOf(small)];
  }
}

/** Lends a decoder of the file. */
async function withFilm<Result>(url: string, use: (film: FilmFrames) => Promise<Result>): Promise<Result> {
  const reader = await MediaReader.open(url);
  const film = reader.forwardFrames();
  try {
    return await use(film);
  } finally {
    film.close();
    reader.dispose();
  }
}

/**
 * Measures each picture against the one before in the file. Answers a value for each time that was asked for, up to the
 * first that can't be had. Holds two pictures.
 */
const measurePictures = <Frame, Value>(
  question: PicturesQuestion, frameOf: FrameOf<Frame>, measure: (frame: Frame, previous: Frame | undefined) => Value, report: Report,
): Promise<Value[]> => withFilm(question.url, async (film) => {
  const values = new Map<number, Value>();
  const { size } = new Set(question.times);
  let previous: Frame | undefined;
  for await (const [seconds, frame] of smallPictures(film, question, frameOf)) {
    values.set(seconds, measure(frame, previous));
    previous = frame;
    report(values.size / size);
  }
  const missing = question.times.findIndex((seconds) => !values.has(seconds));
  return Array.from(missing < 0 ? question.times : question.times.subarray(0, missing), (seconds) => values.get(seconds)!);
});

/** Pixels of small pictures that are held while a film is gone through from its end. */
const HELD_PIXELS = 2 ** 25;

/** Pictures in the order of their times. Where those run backwards, each stretch is read forwards and kept. */
async function* picturesInTurn(film: FilmFrames, question: PicturesQuestion): AsyncGenerator<LumaFrame> {
  const { times, width, height } = question;
  if (times.every((seconds, i) => i === 0 || seconds >= times[i - 1]!)) {
    let at = 0;
    for await (const [seconds, frame] of smallPictures(film, question, lumaFrame)) {
      for (; times[at] === seconds; at++) yield frame;
    }
    return;
  }
  const length = Math.max(2, Math.floor(HELD_PIXELS / (width * height)));
  for (let start = 0; start < times.length; start += length) {
    const stretch = times.subarray(start, start + length);
    const frames = new Map<number, LumaFrame>();
    for await (const [seconds, frame] of smallPictures(film, { ...question, times: stretch }, lumaFrame, start ? 0 : 2)) frames.set(seconds, frame);
    for (const seconds of stretch) {
      const frame = frames.get(seconds);
      if (!frame) return;
      yield frame;
    }
  }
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
    const step = (frame: MotionFrame, previous = frame) => activityOf(frame, previous);
    return actionCentres(await measurePictures(pictures, motionFrame, step, report), visible);
  },
  track: ({ rectangle, ...pictures }, report) => withFilm(pictures.url, async (film) => {
    const points: TrackedPoint[] = [];
    let tracker: TemplateTracker | undefined;
    for await (const frame of picturesInTurn(film, pictures)) {
      points.push(tracker?.next(frame) ?? { x: rectangle.x, y: rectangle.y, confidence: 1 });
      tracker ??= new TemplateTracker(frame, rectangle);
      report(points.length / pictures.times.length);
      if (points.at(-1)!.confidence < LOST) break;
    }
    return points;
  }),
  beats: ({ samples, sampleRate }) => trackBeats(samples, sampleRate).beats,
  onsets: ({ samples, sampleRate }) => onsetsOf(samples, sampleRate),
  offset: ({ first, second, sampleRate, seconds }) => longOffset(first, second, sampleRate, seconds),
};
