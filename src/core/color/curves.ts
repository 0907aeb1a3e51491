import { clamp01, mix } from './shaderMath';

/** Control points x0, y0, x1, y1, … in the unit square, ascending in x. */
export type CurvePoints = readonly number[];

/** A curve's control points as pairs. */
export const pointsOf = (curve: CurvePoints): (readonly [x: number, y: number])[] =>
  Array.from({ length: Math.floor(curve.length / 2) }, (_, index) => [curve[2 * index]!, curve[2 * index + 1]!]);

export const IDENTITY_CURVE: CurvePoints = [0, 0, 1, 1];
/** Hue, luma and saturation curves: 0.5 changes nothing. */
export const FLAT_HUE_CURVE: CurvePoints = [0, 0.5, 0.166, 0.5, 0.333, 0.5, 0.5, 0.5, 0.666, 0.5, 0.833, 0.5];

/** The rows of the curves table, top to bottom: the ids of the grade's curve parameters. */
export const CURVE_ROWS = [
  'rgbCurve', 'redCurve', 'greenCurve', 'blueCurve', 'hueVsHue', 'hueVsSat', 'hueVsLuma', 'lumaVsSat', 'satVsSat',
] as const;

export const CURVE_SAMPLES = 256;

export const defaultCurve = (id: string): CurvePoints => (/^(hue|luma|sat)/.test(id) ? FLAT_HUE_CURVE : IDENTITY_CURVE);

/**
 * The height at `x` of a cubic spline through the points, whose tangents are the secants through each point's
 * neighbours. Constant beyond the ends; fewer than two points change nothing.
 */
export function sampleCurve(points: CurvePoints, x: number): number {
  const last = Math.floor(points.length / 2) - 1;
  if (last < 1) return x;
  const px = (index: number) => points[2 * index] ?? 0;
  const py = (index: number) => points[2 * index + 1] ?? 0;
  if (x <= px(0)) return py(0);
  if (x >= px(last)) return py(last);

  let left = 0;
  while (left < last - 1 && px(left + 1) < x) left += 1;
  const right = left + 1;
  const width = px(right) - px(left);
  if (width <= 0) return py(right);
  const slope = (from: number, to: number) => (py(to) - py(from)) / (px(to) - px(from));
  const leftSlope = slope(Math.max(0, left - 1), right);
  const rightSlope = slope(left, Math.min(last, right + 1));

  const s = (x - px(left)) / width;
  const s2 = s * s;
  const s3 = s2 * s;
  const y = (2 * s3 - 3 * s2 + 1) * py(left) + (s3 - 2 * s2 + s) * width * leftSlope
    + (3 * s2 - 2 * s3) * py(right) + (s3 - s2) * width * rightSlope;
  return clamp01(y);
}

const placesOf = (points: CurvePoints): number[] => points.filter((_, index) => index % 2 === 0);

/** A curve on its way to one with other points: it has those of both, each at its height between the two. */
export function blendCurves(from: CurvePoints, to: CurvePoints, share: number): number[] {
  const places = new Set([...placesOf(from), ...placesOf(to)].sort((a, b) => a - b));
  return Array.from(places, (x) => [x, mix(sampleCurve(from, x), sampleCurve(to, x), share)]).flat();
}

/** The curve at `count` (2 or more) evenly spaced places from 0 to 1. */
export function curveSamples(points: CurvePoints, count = CURVE_SAMPLES): Float32Array {
  return Float32Array.from({ length: count }, (_, index) => sampleCurve(points, index / (count - 1)));
}

/** The height at `x`, 0 to 1, of a curve of which evenly spaced samples are known. */
export function sampledCurve(samples: Float32Array, x: number): number {
  const place = clamp01(x) * (samples.length - 1);
  const left = Math.floor(place);
  const height = samples[left] ?? 0;
  return height + ((samples[left + 1] ?? height) - height) * (place - left);
}

/** A function of 0 to 1 that takes long to reckon, as a table. It is exact for every byte's value. */
export function tabulated(height: (x: number) => number): (x: number) => number {
  const steps = 255 * 16;
  const samples = Float32Array.from({ length: steps + 1 }, (_, step) => height(step / steps));
  return (x) => sampledCurve(samples, x);
}

/** All curves of a grade, one row of samples each in the order of `CURVE_ROWS`; a missing curve changes nothing. */
export function buildCurvesLut(
  curves: Readonly<Record<string, CurvePoints | undefined>>, count = CURVE_SAMPLES,
): Float32Array {
  const table = new Float32Array(CURVE_ROWS.length * count);
  CURVE_ROWS.forEach((id, row) => table.set(curveSamples(curves[id] ?? defaultCurve(id), count), row * count));
  return table;
}
