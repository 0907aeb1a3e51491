import type { LumaFrame } from './pictures';

/** Changes and edges below these, of 255, are noise. */
const LEAST_CHANGE = 12;
const LEAST_EDGE = 24;
const CHANGE_WEIGHT = 3;

/** Where in a picture most is going on, 0 at its left edge to 1: where things move and, less, where there is detail. */
export function actionCentre({ width, height, data }: LumaFrame, previous: LumaFrame): number {
  let [total, moment] = [0, 0];
  for (let x = 1; x < width - 1; x++) {
    let activity = 0;
    for (let y = 1; y < height - 1; y += 2) {
      const at = y * width + x;
      const change = Math.abs(data[at]! - previous.data[at]!);
      if (change > LEAST_CHANGE) activity += CHANGE_WEIGHT * change;
      const edge = Math.abs(data[at + 1]! - data[at - 1]!) + Math.abs(data[at + width]! - data[at - width]!);
      if (edge > LEAST_EDGE) activity += edge;
    }
    // Drawn a little to the middle.
    activity *= 0.85 + 0.15 * Math.sin(Math.PI * x / width);
    total += activity;
    moment += activity * x;
  }
  return total > 0 ? moment / total / width : 0.5;
}

/** The same for a run of pictures, which may come one by one. */
export function actionCentres(frames: Iterable<LumaFrame>): number[] {
  let previous: LumaFrame | undefined;
  return Array.from(frames, (frame) => {
    const centre = actionCentre(frame, previous ?? frame);
    previous = frame;
    return centre;
  });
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
  const wanted = centres.map((_, k) => {
    const near = centres.slice(Math.max(0, k - half), k + half + 1);
    return within(near.reduce((sum, centre) => sum + centre, 0) / near.length);
  });
  let place = wanted[0] ?? 0.5;
  let velocity = 0;
  return wanted.map((centre) => {
    const way = centre - place;
    const free = FREE * visible;
    const pull = Math.abs(way) > free ? (way - Math.sign(way) * free) * PULL : 0;
    velocity = velocity * STEADINESS + pull * (1 - STEADINESS);
    place = within(place + velocity);
    return place;
  });
}
