import { findShift } from './blockShift';
import type { MotionFrame } from './pictures';
import { valueBetween } from './pictures';

/** Parts of a picture, side by side, whose activity is told apart. */
const COLUMNS = 60;
/** Changes and edges below these, of 255, are noise. */
const LEAST_CHANGE = 12;
const LEAST_EDGE = 24;
/** Trees and houses have far more detail than whoever walks past them. */
const CHANGE_WEIGHT = 50;
/** Share of a picture's activity that is worth a step of one column. */
const STEP_COST = 0.04;

/** How much is going on in each column of a picture: where something moves otherwise than the camera and, much less, where there is detail. */
export function activityOf(frame: MotionFrame, previous: MotionFrame): Float32Array {
  const { width, height, data } = frame;
  const columns = new Float32Array(COLUMNS);
  // After a cut everything is new, and nothing moved.
  const camera = findShift(previous, frame);
  for (let x = 1; x < width - 1; x++) {
    let activity = 1;
    for (let y = 1; y < height - 1; y += 2) {
      const at = y * width + x;
      const before = camera && valueBetween(previous, x - camera.dx, y - camera.dy);
      const change = before === undefined ? 0 : Math.abs(data[at]! - before);
      if (change > LEAST_CHANGE) activity += CHANGE_WEIGHT * change;
      const edge = Math.abs(data[at + 1]! - data[at - 1]!) + Math.abs(data[at + width]! - data[at - width]!);
      if (edge > LEAST_EDGE) activity += edge;
    }
    // Drawn a little to the middle, where a plain picture is looked at.
    columns[Math.floor(x * COLUMNS / width)]! += activity * (0.85 + 0.15 * Math.sin(Math.PI * (x + 0.5) / width));
  }
  return columns;
}

const sumOf = (values: Float32Array): number => values.reduce((sum, value) => sum + value, 0);

/** The share of a picture's activity, or of what is `usual`, that is in sight from each place of a frame as many columns wide. */
function inSight(activity: Float32Array, columns: number, usual: number): Float32Array {
  const total = Math.max(usual, sumOf(activity));
  return Float32Array.from({ length: COLUMNS - columns + 1 }, (_, from) =>
    activity.subarray(from, from + columns).reduce((sum, value) => sum + value, 0) / total);
}

/** For each place, what can be had there at best by coming from another, and from which. A step costs. */
function bestWays(scores: Float32Array): { scores: Float32Array; from: Uint8Array } {
  const best = Float32Array.from(scores);
  const from = Uint8Array.from(scores, (_, place) => place);
  const come = (place: number, neighbour: number) => {
    if (!(best[neighbour]! - STEP_COST > best[place]!)) return;
    best[place] = best[neighbour]! - STEP_COST;
    from[place] = from[neighbour]!;
  };
  for (let place = 1; place < best.length; place++) come(place, place - 1);
  for (let place = best.length - 2; place >= 0; place--) come(place, place + 1);
  return { scores: best, from };
}

/** The middle of what is going on in some columns, 0 at the picture's left edge to 1. */
function centreOf(activity: Float32Array, from: number, columns: number): number {
  let [total, moment] = [0, 0];
  for (let column = from; column < from + columns; column++) {
    total += activity[column]!;
    moment += activity[column]! * (column + 0.5);
  }
  return moment / total / COLUMNS;
}

/**
 * The middle of the action in each picture, 0 at its left edge to 1, for a frame that shows a share of its width: along
 * the way that keeps most in sight without hurrying to and fro.
 */
export function actionCentres(activities: readonly Float32Array[], visible: number): number[] {
  const columns = Math.min(COLUMNS, Math.max(1, Math.round(visible * COLUMNS)));
  // While nothing moves, the frame waits where something will.
  const usual = activities.reduce((sum, activity) => sum + sumOf(activity), 0) / activities.length;
  let scores = new Float32Array(COLUMNS - columns + 1);
  const ways = activities.map((activity) => {
    const { scores: reached, from } = bestWays(scores);
    scores = inSight(activity, columns, usual).map((share, place) => share + reached[place]!);
    return from;
  });
  let place = scores.indexOf(Math.max(...scores));
  const centres: number[] = [];
  for (let k = activities.length - 1; k >= 0; k--) {
    centres.push(centreOf(activities[k]!, place, columns));
    place = ways[k]![place]!;
  }
  return centres.reverse();
}

/** Seconds before and after over which centres are averaged. */
const AVERAGED = 0.25;
/** Of the visible part: so far the action may leave the middle before the pan follows. */
const FREE = 0.18;
const PULL = 0.12;
const STEADINESS = 0.8;

/**
 * Leads the middle of a visible part calmly after the action, never beyond the picture's edges. All are shares of the
 * picture's width; `rate`: centres a second.
 */
export function smoothPan(centres: readonly number[], visible: number, rate = 30): number[] {
  const half = Math.max(1, Math.round(rate * AVERAGED));
  const within = (place: number) => Math.min(Math.max(place, visible / 2), 1 - visible / 2);
  const averaged = centres.map((_, k) => {
    const near = centres.slice(Math.max(0, k - half), k + half + 1);
    return near.reduce((sum, centre) => sum + centre, 0) / near.length;
  });
  let place = within(averaged[0] ?? 0.5);
  let velocity = 0;
  return averaged.map((centre) => {
    // Also where the frame can't get: what is at the picture's edge draws it all the way there.
    const way = centre - place;
    const free = FREE * visible;
    const pull = Math.abs(way) > free ? (way - Math.sign(way) * free) * PULL : 0;
    velocity = velocity * STEADINESS + pull * (1 - STEADINESS);
    place = within(place + velocity);
    return place;
  });
}
