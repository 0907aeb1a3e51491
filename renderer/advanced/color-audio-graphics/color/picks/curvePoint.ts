import type { CurvePoints } from '../../../../../src/core/color/curves';
import { pointsOf } from '../../../../../src/core/color/curves';
import { clamp01 } from '../../../../../src/core/color/shaderMath';

/** Points that lie nearer to the new one go. */
const NEAR = 0.02;

/** The curve with everything from a brightness on white, or everything up to it black. */
export function pickCurvePoint(curve: CurvePoints, luma: number, end: 'white' | 'black'): number[] {
  const x = clamp01(luma);
  const isWhite = end === 'white';
  // A point that an earlier pick made white or black would hold what lies before this one there.
  const kept = pointsOf(curve).filter((point) => (isWhite ? point[0] < x - NEAR && point[1] < 1 : point[0] > x + NEAR && point[1] > 0));
  const picked = isWhite ? [...kept, [x, 1] as const] : [[x, 0] as const, ...kept];
  // Where the other end is picked already, one more point there would only bend the line between the two.
  if (isWhite && picked[0]![0] > 0 && picked[0]![1] > 0) picked.unshift([0, 0]);
  if (!isWhite && picked.at(-1)![0] < 1 && picked.at(-1)![1] < 1) picked.push([1, 1]);
  return picked.sort((a, b) => a[0] - b[0]).flat();
}
