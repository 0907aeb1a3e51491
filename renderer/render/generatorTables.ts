import type { Rgb } from '../../src/core/color/looks';

const grey = (value: number): Rgb => [value, value, value];

/** Colour bars: bands from the top down to a share of the height, each of seven patches. */
export const BARS: readonly { until: number; patches: readonly Rgb[] }[] = [
  {
    until: 0.667,
    patches: [grey(0.75), [0.75, 0.75, 0], [0, 0.75, 0.75], [0, 0.75, 0], [0.75, 0, 0.75], [0.75, 0, 0], [0, 0, 0.75]],
  },
  {
    until: 0.75,
    patches: [[0, 0, 0.75], grey(0.07), [0.75, 0, 0.75], grey(0.07), [0, 0.75, 0.75], grey(0.07), grey(0.75)],
  },
  { until: 1, patches: [0.04, 1, 0.02, 0.07, 0, 0.11, 0.07].map(grey) },
];

/** The lit segments of each digit: top, upper right, lower right, bottom, lower left, upper left, middle. */
export const SEVEN_SEGMENT_DIGITS: readonly (readonly number[])[] = [
  [1, 1, 1, 1, 1, 1, 0],
  [0, 1, 1, 0, 0, 0, 0],
  [1, 1, 0, 1, 1, 0, 1],
  [1, 1, 1, 1, 0, 0, 1],
  [0, 1, 1, 0, 0, 1, 1],
  [1, 0, 1, 1, 0, 1, 1],
  [1, 0, 1, 1, 1, 1, 1],
  [1, 1, 1, 0, 0, 0, 0],
  [1, 1, 1, 1, 1, 1, 1],
  [1, 1, 1, 1, 0, 1, 1],
];

/** How far the counting leader's cross reaches from the middle, in pixels. Those that lie 1.5 away would be in it or out by rounding. */
export const LEADER_CROSS = 1.49;
