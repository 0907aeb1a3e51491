import type { Shift } from './blockShift';
import { findShift } from './blockShift';
import type { Motion, MotionMethod } from './motion';
import { STILL, together } from './motion';
import type { MotionFrame } from './pictures';
import { cropFloat } from './pictures';
import { refinedMotion } from './refinedMotion';

const QUADRANT_STEP = 6;
const REFINED_STEP = 4;
/** Quadrants with shorter sides show too little. */
const LEAST_SIDE = 8;

/** Turn and growth from how the four quarters of a picture moved against each other. */
export function rotationScaleBetween(a: MotionFrame, b: MotionFrame, shift: Shift): Pick<Motion, 'rotation' | 'scale'> {
  const [halfWidth, halfHeight] = [Math.floor(a.width / 2), Math.floor(a.height / 2)];
  if (halfWidth < LEAST_SIDE || halfHeight < LEAST_SIDE) return { rotation: 0, scale: 1 };
  const [dx, dy] = [Math.round(shift.dx), Math.round(shift.dy)];
  const quarters = [0, halfWidth].flatMap((x) => [0, halfHeight].flatMap((y) => {
    const before = cropFloat(a, x, y, halfWidth, halfHeight);
    const local = findShift(before, cropFloat(b, x + dx, y + dy, halfWidth, halfHeight), QUADRANT_STEP);
    return local ? { x, y, ...local } : [];
  }));
  // An empty sky tells nothing. What is left turns and grows about its own middle.
  const mean = (key: 'x' | 'y' | 'dx' | 'dy') =>
    quarters.reduce((sum, quarter) => sum + quarter[key], 0) / quarters.length;
  const middle = { x: mean('x'), y: mean('y'), dx: mean('dx'), dy: mean('dy') };
  let [turn, growth, distance] = [0, 0, 0];
  for (const quarter of quarters) {
    const [x, y] = [quarter.x - middle.x, quarter.y - middle.y];
    const [moveX, moveY] = [quarter.dx - middle.dx, quarter.dy - middle.dy];
    turn += x * moveY - y * moveX;
    growth += x * moveX + y * moveY;
    distance += x * x + y * y;
  }
  return distance > 0 ? { rotation: turn / distance, scale: 1 + growth / distance } : { rotation: 0, scale: 1 };
}

/** What the camera did between two pictures; nothing between two that show different things. */
export function motionBetween(previous: MotionFrame, current: MotionFrame, method: MotionMethod): Motion {
  const shift = findShift(previous, current);
  if (!shift || method === 'position') return { ...STILL, ...shift };
  const rough = { ...shift, ...rotationScaleBetween(previous, current, shift) };
  return refinedMotion(previous, current, rough, method, REFINED_STEP) ?? { ...STILL, ...shift };
}

/** The motion into each picture, none into the first. Only neighbours are held, so pictures may come one by one. */
export function frameMotions(frames: Iterable<MotionFrame>, method: MotionMethod): Motion[] {
  const motions: Motion[] = [];
  let previous: MotionFrame | undefined;
  for (const frame of frames) {
    motions.push(previous ? motionBetween(previous, frame, method) : { ...STILL });
    previous = frame;
  }
  return motions;
}

/** Where the camera's path has led by each picture, from the first one's place. */
export function accumulateMotion(motions: readonly Motion[]): Motion[] {
  let place: Motion = STILL;
  return motions.map((motion, i) => (place = i ? together(place, motion) : { ...STILL }));
}
