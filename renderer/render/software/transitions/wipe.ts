/*
 * Uncovers the incoming picture along moving edges or block by block. Entries made with `edged`
 * return a distance that is negative where the incoming picture shows, and `edged` adds softness
 * and border to it. Entries made with `hard` answer yes or no per pixel and have neither.
 * Distances are mostly a place's own value from 0 to 1 minus the progress, so a place changes once
 * the progress passes its value.
 */
import { CLOCK } from '../../../../src/core/catalogue/transitions/wipe';
import { clamp01, fraction } from '../../../../src/core/color/shaderMath';
import { hash11, hash12 } from '../noise';
import type { Distance } from './edge';
import { edged } from './edge';
import type { Joint, Transitions } from './joint';
import { count, fromCenter, hard } from './joint';

type Place = readonly [number, number];

/** The share of its turn that a clock's hand has made when it points at a place. */
function sweepIn(joint: Joint): Distance {
  const from = fromCenter(joint);
  const along = ([x, y]: Place, [across, down]: Place) => across * x + down * y;
  return (u, v) => {
    const place = from(u, v);
    // `atan2` is negative for half of the turn, and `fraction` brings that half behind the other:
    // -0.25 becomes 0.75.
    return fraction(Math.atan2(along(CLOCK.quarter, place), along(CLOCK.start, place)) / (2 * Math.PI));
  };
}

/** Takes a place's `u` under one menu entry of the orientation, else its `v`. */
const alongIn = ({ number }: Joint, entry: number) => {
  // The caller names the entry because the menus differ: for `venetian-blinds` it is 1, for
  // `band-wipe` and `barn-doors` 0.
  const isLevel = number('orientation') === entry;
  return (u: number, v: number) => (isLevel ? u : v);
};

/**
 * Rounds down first, so 3.7 is odd. Meant for values from 0 up: the remainder of a negative odd
 * number is -1, which doesn't match.
 */
const isOdd = (value: number) => Math.floor(value) % 2 === 1;

/** Where a place lies in a grid. */
const cellsIn = ({ number }: Joint, across: string, down: string) => {
  const [columns, rows] = [count(number(across)), count(number(down))];
  return { columns, rows, column: (u: number) => Math.floor(u * columns), row: (v: number) => Math.floor(v * rows) };
};

export const WIPES = {
  wipe: edged(({ number, progress }) => {
    const angle = number('angle') * Math.PI / 180;
    const [x, y] = [Math.sin(angle), -Math.cos(angle)];
    // The frame's extent along the direction, 1 for a level wipe and about 1.41 at 45°. Scaling by
    // it lets the edge start at one corner and arrive at the opposite one at progress 1.
    const reach = Math.abs(x) + Math.abs(y);
    return (u, v) => (u - 0.5) * x + (v - 0.5) * y + (0.5 - progress) * reach;
  }),
  'band-wipe': edged((joint) => {
    const bands = count(joint.number('bands'));
    const along = alongIn(joint, 0);
    // With its arguments swapped, `along` gives the place across the bands, which tells the band.
    // Odd bands are measured from the other end and so run the opposite way.
    return (u, v) => (isOdd(along(v, u) * bands) ? 1 - along(u, v) : along(u, v)) - joint.progress;
  }),
  'barn-doors': edged((joint) => {
    const along = alongIn(joint, 0);
    // Opens from the middle to both sides: at progress 0.2, the places from 0.4 to 0.6 are taken.
    return (u, v) => Math.abs(along(u, v) - 0.5) - joint.progress / 2;
  }),
  'checker-wipe': edged((joint) => {
    const { columns, rows } = cellsIn(joint, 'columns', 'rows');
    return (u, v) => u + (isOdd(v * rows) ? 0.5 / columns : 0) - joint.progress;
  }),
  checkerboard: (joint) => {
    const { columns, rows, column, row } = cellsIn(joint, 'columns', 'rows');
    // A square grows from the top left corner of each cell, in even cells during the first half
    // and in odd ones during the second. At progress 0.25, even cells are open to 0.5 of their
    // width and odd ones have yet to start.
    return hard((u, v) => Math.max(fraction(u * columns), fraction(v * rows))
      <= clamp01(2 * joint.progress - (isOdd(column(u) + row(v)) ? 1 : 0)));
  },
  'clock-wipe': edged((joint) => {
    const sweep = sweepIn(joint);
    return (u, v) => sweep(u, v) - joint.progress;
  }),
  inset: edged(({ number, progress }) => {
    const corner = number('corner');
    // Odd corners measure from the right, those above 1 from the bottom. The larger of the two
    // values decides, so a rectangle grows out of the corner.
    return (u, v) => Math.max(corner % 2 === 1 ? 1 - u : u, corner > 1 ? 1 - v : v) - progress;
  }),
  'paint-splatter': ({ number, progress, aspect }) => {
    // The blobs needn't cover the whole frame, so the last places are handed over here.
    if (progress >= 0.98) return hard(() => true);
    // The limit of 48 bounds the work, since a pixel may be tested against all blobs.
    const blobs = Array.from({ length: Math.min(48, count(number('blobs'))) }, (_, index) => {
      const seed = index + number('seed');
      // The first hash delays a blob: 0.5 starts it at progress 0.425, and it is full grown about
      // 0.45 later. The second one sets its full radius, from 0.08 to 0.2 picture heights.
      const radius = clamp01(2.2 * (progress - 0.85 * hash11(5.1 * seed + 13))) * (0.08 + 0.12 * hash11(7.7 * seed));
      return { seed, radius, x: hash11(1.7 * seed), y: hash11(3.3 * seed + 7) };
    }).filter(({ radius }) => radius > 0);
    // The sine gives a blob five bulges of up to 30 percent, turned by its seed.
    return hard((u, v) => blobs.some(({ seed, radius, x, y }) =>
      Math.hypot((u - x) * aspect, v - y) <= radius * (1 + 0.3 * Math.sin(5 * Math.atan2(v - y, u - x) + seed))));
  },
  pinwheel: edged((joint) => {
    const sweep = sweepIn(joint);
    const wedges = count(joint.number('wedges'));
    // A sweep of 0.6 with 4 wedges is 2.4, so the place lies 0.4 into its wedge. The wedges open
    // at the same time.
    return (u, v) => fraction(sweep(u, v) * wedges) - joint.progress;
  }),
  'radial-wipe': edged((joint) => {
    const sweep = sweepIn(joint);
    const start = joint.number('startAngle') / 360;
    // Clockwise, counterclockwise, both ways.
    const way = joint.number('wipe');
    return (u, v) => {
      const turned = fraction(sweep(u, v) - start);
      // In the last case the hand runs both ways from the start: turns of 0.25 and 0.75 both give
      // 0.5.
      return (way === 0 ? turned : way === 1 ? 1 - turned : 1 - Math.abs(2 * turned - 1)) - joint.progress;
    };
  }),
  'random-blocks': (joint) => {
    const { column, row } = cellsIn(joint, 'width', 'height');
    return hard((u, v) => hash12(column(u), row(v)) < joint.progress);
  },
  'random-wipe': (joint) => {
    const { column, row } = cellsIn(joint, 'blockSize', 'blockSize');
    // Down, up, to the right, to the left.
    const way = joint.number('direction');
    const along = (u: number, v: number) => (way < 2 ? v : u);
    // The place along the way counts 0.65 and chance 0.35, together at most 1. At the middle,
    // blocks change between progress 0.325 and 0.675.
    return hard((u, v) => 0.65 * (way % 2 === 1 ? 1 - along(u, v) : along(u, v)) + 0.35 * hash12(column(u), row(v)) < joint.progress);
  },
  'spiral-boxes': (joint) => {
    const { columns, rows, column, row } = cellsIn(joint, 'horizontal', 'vertical');
    // Exceeds the highest value below: 5 by 5 cells give 20, while the outermost ring 2 ends at
    // 17.
    const all = 4 * Math.max(columns, rows);
    return hard((u, v) => {
      const [x, y] = [column(u) - (columns - 1) / 2, row(v) - (rows - 1) / 2];
      const ring = Math.max(Math.abs(x), Math.abs(y));
      // Rings follow each other from the centre outwards, 8 apart. The angle adds 0 to 1, which
      // orders the cells within a ring without reaching the next one.
      return 8 * ring + Math.atan2(y, x) / (2 * Math.PI) + 0.5 < joint.progress * all;
    });
  },
  'venetian-blinds': edged((joint) => {
    const bands = count(joint.number('bands'));
    const along = alongIn(joint, 1);
    return (u, v) => fraction(along(u, v) * bands) - joint.progress;
  }),
  'wedge-wipe': edged((joint) => {
    const from = fromCenter(joint);
    // `from` gives x before y, so the angle is measured from straight down instead of from the
    // right. Without its sign, the wedge opens to both sides and closes at the top.
    return (u, v) => Math.abs(Math.atan2(...from(u, v))) / Math.PI - joint.progress;
  }),
  'zig-zag-blocks': (joint) => {
    const { columns, rows, column, row } = cellsIn(joint, 'horizontal', 'vertical');
    return hard((u, v) => {
      // Odd rows count backwards. With 4 columns and 2 rows, the first cell of the second row is
      // number 7 and changes after progress 7/8.
      const along = isOdd(row(v)) ? columns - 1 - column(u) : column(u);
      return (row(v) * columns + along) / (columns * rows) < joint.progress;
    });
  },
} satisfies Transitions;
