import type { Motion, MotionMethod } from './motion';
import type { MotionFrame } from './pictures';
import { meanAbsDiff, valueBetween } from './pictures';

const PASSES = 8;
/** Pixels; smaller improvements are not worth another pass. */
const ENOUGH = 0.002;
/** Pixels by which a motion may become better. What is farther off was led astray. */
const FARTHEST = 4;

/** Solves equations given as rows of factors, each with its result at the end. Nothing when they don't tell enough. */
function solved(rows: number[][]): number[] | undefined {
  const count = rows.length;
  for (let column = 0; column < count; column++) {
    const pivot = rows[column]!;
    // Their diagonal is a sum of squares, and shrinks as far as other rows tell the same.
    if (!(pivot[column]! > 1e-3)) return undefined;
    for (const row of rows) {
      if (row === pivot) continue;
      const share = row[column]! / pivot[column]!;
      for (let i = column; i <= count; i++) row[i]! -= share * pivot[i]!;
    }
  }
  return rows.map((row, i) => row[count]! / row[i]!);
}

/**
 * Brings a known motion to fractions of a pixel by the slopes of the picture, looking at every `step`-th pixel. What
 * moves differently from the rest counts little, and light that changed for all pixels not at all. Nothing when the slopes lead astray.
 */
export function refinedMotion(
  a: MotionFrame, b: MotionFrame, motion: Motion, method: MotionMethod, step: number,
): Motion | undefined {
  const count = method === 'position' ? 3 : 5;
  const [middleX, middleY] = [(a.width - 1) / 2, (a.height - 1) / 2];
  // Turn and growth are counted in pixels at the edge, so that all four weigh alike.
  const edge = a.width / 2;
  const turned = edge * motion.scale * Math.sin(motion.rotation);
  const grown = edge * (motion.scale * Math.cos(motion.rotation) - 1);
  // Ahead of them stands by how much the light changed.
  const start = [0, motion.dx, motion.dy, turned, grown];
  const now = [...start];
  const usual = 1 + 2 * meanAbsDiff(a, b, Math.round(motion.dx), Math.round(motion.dy), step, 1);
  const slopes = [1, 0, 0, 0, 0];
  for (let pass = 0; pass < PASSES; pass++) {
    const rows = Array.from({ length: count }, () => Array.from({ length: count + 1 }, () => 0));
    for (let y = 1; y < a.height - 1; y += step) {
      for (let x = 1; x < a.width - 1; x += step) {
        const [fromX, fromY] = [(x - middleX) / edge, (y - middleY) / edge];
        const toX = x + now[1]! + now[4]! * fromX - now[3]! * fromY;
        const found = valueBetween(b, toX, y + now[2]! + now[3]! * fromX + now[4]! * fromY);
        if (found === undefined) continue;
        const at = y * a.width + x;
        const error = a.data[at]! - found - now[0]!;
        const across = slopes[1] = (a.data[at + 1]! - a.data[at - 1]!) / 2;
        const down = slopes[2] = (a.data[at + a.width]! - a.data[at - a.width]!) / 2;
        slopes[3] = down * fromX - across * fromY;
        slopes[4] = across * fromX + down * fromY;
        const weight = 1 / (1 + (error / usual) ** 2);
        for (let i = 0; i < count; i++) {
          const row = rows[i]!;
          for (let j = 0; j < count; j++) row[j]! += weight * slopes[i]! * slopes[j]!;
          row[count]! += weight * slopes[i]! * error;
        }
      }
    }
    const better = solved(rows);
    if (!better) return undefined;
    for (const [i, change] of better.entries()) now[i]! += change;
    if (better.every((change) => Math.abs(change) < ENOUGH)) break;
  }
  if (now.some((value, i) => i > 0 && !(Math.abs(value - start[i]!) < FARTHEST))) return undefined;
  const [, dx, dy, turn, growth] = now as [number, number, number, number, number];
  return { dx, dy, rotation: Math.atan2(turn, edge + growth), scale: Math.hypot(turn, edge + growth) / edge };
}
