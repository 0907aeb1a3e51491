import { fft } from '../../audio/kernels/fft';
import { accumulateMotion, frameMotions } from './cameraMotion';
import type { Motion, MotionMethod } from './motion';
import { STILL, together } from './motion';
import type { MotionFrame, PictureSize } from './pictures';

export interface StabiliseOptions {
  /** 0 to 100. */
  smoothness: number;
  method: MotionMethod;
  /** Whether the picture may grow to hide the edges that its corrections uncover. */
  framing: 'stabilize-only' | 'stabilize-crop' | 'stabilize-crop-auto-scale';
  /** By how much it may grow. */
  maxScalePercent: number;
}

export const defaultStabiliseOptions: Readonly<StabiliseOptions> = {
  smoothness: 50, method: 'position-scale-rotation', framing: 'stabilize-crop-auto-scale', maxScalePercent: 10,
};

/** With the size of the pictures that the motion was measured on. */
export interface ShakeAnalysis extends PictureSize {
  /** How to move each picture so that the camera seems to follow a smooth path. */
  corrections: Motion[];
  /** Growth of all pictures on top of that. */
  autoScale: number;
  /** The longest correction in pixels. */
  maxShift: number;
}

/** Weights of the mean over a place and those up to `radius` places away, by distance. Near ones count most. */
function bell(radius: number): Float64Array {
  const sigma = Math.max(0.5, radius / 2);
  return Float64Array.from({ length: radius + 1 }, (_, away) => Math.exp(-(away ** 2) / (2 * sigma ** 2)));
}

/** How much the weights within a run of `length` places come to around each of them. */
function weightsAround(weights: Float64Array, length: number): Float64Array {
  // To one side, the place itself included.
  const sides = Float64Array.from(weights);
  for (let away = 1; away < sides.length; away++) sides[away]! += sides[away - 1]!;
  const side = (places: number) => sides[Math.min(places, sides.length - 1)]!;
  return Float64Array.from({ length }, (_, t) => side(t) + side(length - 1 - t) - weights[0]!);
}

/** Each place becomes the mean of those up to `radius` pictures away. Frequencies make that quick for an hour, too. */
function smoothed(path: readonly Motion[], radius: number): Motion[] {
  const { length } = path;
  const weights = bell(radius);
  const size = 2 ** Math.ceil(Math.log2(length + radius + 1));
  const [spectrum, nothing] = [new Float64Array(size), new Float64Array(size)];
  for (const [away, weight] of weights.entries()) spectrum[away] = spectrum[(size - away) % size] = weight;
  fft(spectrum, nothing);
  const totals = weightsAround(weights, length);
  /** Two values at a time. */
  const means = (...read: [(place: Motion) => number, (place: Motion) => number]) => {
    const [first, second] = read.map((value) => {
      const values = new Float64Array(size);
      for (const [i, place] of path.entries()) values[i] = value(place);
      return values;
    }) as [Float64Array, Float64Array];
    fft(first, second);
    for (let i = 0; i < size; i++) {
      first[i]! *= spectrum[i]!;
      second[i]! *= spectrum[i]!;
    }
    fft(first, second, true);
    return [first, second] as const;
  };
  const [dx, dy] = means((place) => place.dx, (place) => place.dy);
  const [rotation, zoom] = means((place) => place.rotation, ({ scale }) => Math.log(Math.max(1e-6, scale)));
  return path.map((_, t) => {
    const total = totals[t]!;
    const mean = (sums: Float64Array) => sums[t]! / total;
    return { dx: mean(dx), dy: mean(dy), rotation: mean(rotation), scale: Math.exp(mean(zoom)) };
  });
}

const smoothingRadius = (length: number, smoothness: number): number =>
  Math.max(1, Math.round(smoothness / 100 * Math.max(2, length / 4)));

/** A smooth camera path near the given one. `smoothness` from 0 to 100. */
export const smoothMotionPath = (path: readonly Motion[], smoothness: number): Motion[] =>
  smoothed(path, smoothingRadius(path.length, smoothness));

const difference = (wanted: Motion, actual: Motion): Motion => ({
  dx: wanted.dx - actual.dx,
  dy: wanted.dy - actual.dy,
  rotation: wanted.rotation - actual.rotation,
  scale: wanted.scale / Math.max(1e-6, actual.scale),
});

/** The growth at which a corrected picture still fills its frame. */
function coveringScale({ dx, dy, rotation, scale }: Motion, { width, height }: PictureSize): number {
  const [cos, sin] = [Math.abs(Math.cos(rotation)), Math.abs(Math.sin(rotation))];
  // The frame's corners, seen from the turned picture.
  const across = cos * width + sin * height + 2 * Math.abs(Math.cos(rotation) * dx + Math.sin(rotation) * dy);
  const down = sin * width + cos * height + 2 * Math.abs(Math.cos(rotation) * dy - Math.sin(rotation) * dx);
  return Math.max(across / width, down / height) / scale;
}

/** The correction, or as much of it as a picture allows that grows by `limit` and must fill its frame. */
function allowed(correction: Motion, size: PictureSize, limit: number): Motion {
  const needed = coveringScale(correction, size);
  if (needed <= limit) return correction;
  const share = (limit - 1) / (needed - 1);
  const { dx, dy, rotation, scale } = correction;
  return { dx: dx * share, dy: dy * share, rotation: rotation * share, scale: scale ** share };
}

/** Pictures over which a path that ran against its limits is still smoothed at last. */
const FINEST_RADIUS = 3;

/**
 * Corrections that never uncover an edge. Where the smooth path leads too far away from the camera's, as in a long pan,
 * it is drawn closer, and smoothed again over ever shorter stretches so that it stays smooth there.
 */
function keptCovered(
  path: readonly Motion[], wanted: readonly Motion[], radius: number, size: PictureSize, limit: number,
): Motion[] {
  let corrections = wanted.map((correction) => allowed(correction, size, limit));
  for (let reach = radius; reach >= FINEST_RADIUS; reach = Math.floor(reach / 2)) {
    const near = smoothed(path.map((place, i) => together(place, corrections[i]!)), reach);
    corrections = near.map((place, i) => allowed(difference(place, path[i]!), size, limit));
  }
  return corrections;
}

/** What steadies a run of pictures whose camera took this path. */
export function steadyPath(path: readonly Motion[], size: PictureSize, options: StabiliseOptions): ShakeAnalysis {
  const { method, framing, maxScalePercent, smoothness } = options;
  if (path.length < 2) return { corrections: [{ ...STILL }], autoScale: 1, maxShift: 0, ...size };
  const measured = method === 'position' ? path.map(({ dx, dy }) => ({ ...STILL, dx, dy })) : path;
  const smooth = smoothMotionPath(measured, smoothness);
  let corrections = smooth.map((place, i) => difference(place, measured[i]!));
  let autoScale = 1;
  if (framing === 'stabilize-crop-auto-scale') {
    const limit = 1 + Math.max(0, maxScalePercent) / 100;
    const needed = corrections.reduce((most, correction) => Math.max(most, coveringScale(correction, size)), 1);
    autoScale = Math.min(limit, needed);
    const radius = smoothingRadius(path.length, smoothness);
    if (needed > limit) corrections = keptCovered(measured, corrections, radius, size, limit);
  }
  const maxShift = corrections.reduce((most, { dx, dy }) => Math.max(most, Math.hypot(dx, dy)), 0);
  return { corrections, autoScale, maxShift, ...size };
}

/** Measures how the camera shook over some pictures, and what steadies them. */
export function analyseShake(
  frames: readonly MotionFrame[], options: StabiliseOptions = defaultStabiliseOptions,
): ShakeAnalysis {
  const { width, height } = frames[0] ?? { width: 1, height: 1 };
  return steadyPath(accumulateMotion(frameMotions(frames, options.method)), { width, height }, options);
}

/** Fractions of the picture's width and height, radians clockwise, and a factor. */
export interface FrameCorrection {
  offsetX: number;
  offsetY: number;
  rotation: number;
  scale: number;
}

/** The correction of one picture, counted from the first; the nearest one outside the run. */
export function correctionAt({ corrections, autoScale, width, height }: ShakeAnalysis, frame: number): FrameCorrection {
  const index = Math.max(0, Math.min(corrections.length - 1, Math.round(frame)));
  const { dx, dy, rotation, scale } = corrections[index] ?? STILL;
  return { offsetX: dx / Math.max(1, width), offsetY: dy / Math.max(1, height), rotation, scale: scale * autoScale };
}
