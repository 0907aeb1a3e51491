/*
 * Defines transitions that uncover the incoming picture in place, without moving either one. Most
 * bodies reduce the pixel to a signed `d`, negative where progress `p` has already passed, and
 * leave the drawing of the border to the shared `EDGE`. Those that work in whole cells or blobs
 * compare with `p` themselves and return `a` or `b`. The fragments `SWEEP` and `CELLS` and the
 * helper `count` are spliced into the strings while the module loads, so they have to be declared
 * above the table. Enum options arrive in the shader as indices, which ties their order to the
 * GLSL.
 */
import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { ParamDef } from '../../model/params';
import { angleParam, enumParam, numberParam } from '../../model/params';
import type { TransitionDef } from '../../model/transitions';
import { centerParam, defineVideoTransition, EDGE, FROM_CENTER } from './common';

/**
 * Puts every entry into the one category. The `glsl` passed in is finished text, since the
 * caller's template has already filled in the shared fragments; only the `@` parameters are still
 * open in it.
 */
const wipe = (id: string, name: string, params: ParamDef[], glsl: string): TransitionDef =>
  defineVideoTransition({ id, name, category: markMessage('Wipe'), params, glsl });

/**
 * The minimum of 1 matters because shaders multiply and divide by these values. The number may
 * still carry a fraction, so the GLSL side passes it through `count`, which makes 6.7 into 6.
 * Callers raise or lower `max` where 64 does not suit.
 */
const countParam = (id: string, name: string, value: number, max = 64): ParamDef =>
  numberParam(id, name, value, 1, max);

/** GLSL: a count as people set it, whole and at least 1. */
const count = (param: string) => `max(1.0, floor(${param}))`;

/**
 * A function, so that each parameter listing this choice gets an object of its own.
 */
const horizontal = () => ({ value: 'horizontal', label: t('Horizontal') });
const vertical = () => ({ value: 'vertical', label: t('Vertical') });
/**
 * Horizontal is index 0 here. Barn Doors lists the same choices the other way round, so the test
 * for 0 in its shader means vertical; swapping it to this helper would exchange its two directions
 * as well as its default.
 */
const orientationParam = () => enumParam('orientation', t('Orientation'), 'horizontal', [horizontal(), vertical()]);

/** Where a clock's hand points at first and after a quarter of its turn, y downwards. Shaders and the processor go by it. */
export const CLOCK = { start: [0, -1], quarter: [1, 0] } as const;

/** `sweep`: the share of its turn that a clock's hand has made when it points at this pixel. */
const SWEEP = `${FROM_CENTER}
      float sweep = fract(safeAtan(dot(q, vec2(${CLOCK.quarter.join()})), dot(q, vec2(${CLOCK.start.join()}))) / 6.28318);`;

/** `cell`: this pixel's place in a grid of `cells`. */
const CELLS = `vec2 cells = vec2(${count('@horizontal')}, ${count('@vertical')});
      vec2 cell = floor(uv * cells);`;

/**
 * Thresholds are scaled so that `p` 1 covers the picture. `wipe` multiplies by `reach`, 1 at 90
 * degrees and about 1.41 at 45, so a slanted edge runs from corner to corner. Zig-zag numbers its
 * cells: with 8 by 6, the first cell of the second row is (8 + 7) / 48, about 0.31, as odd rows
 * run backwards. In Spiral Boxes the ring weighs 8 and the angle at most 1, so inner rings fill
 * first. Paint Splatter returns `b` from 0.98 on because its blobs need not cover everything.
 */
export const WIPE_TRANSITIONS: readonly TransitionDef[] = [
  wipe('wipe', t('Wipe'), [angleParam('angle', t('Wipe Angle'), 90)], `
      float angle = radians(@angle);
      vec2 way = vec2(sin(angle), -cos(angle));
      float reach = abs(way.x) + abs(way.y);
      float d = dot(uv - 0.5, way) + (0.5 - p) * reach;
      ${EDGE}
    `),
  wipe('band-wipe', t('Band Wipe'), [countParam('bands', t('Number of Bands'), 6), orientationParam()], `
      vec2 place = int(@orientation) == 0 ? uv : uv.yx;
      bool forward = mod(floor(place.y * ${count('@bands')}), 2.0) < 0.5;
      float d = (forward ? place.x : 1.0 - place.x) - p;
      ${EDGE}
    `),
  wipe('barn-doors', t('Barn Doors'), [
    enumParam('orientation', t('Orientation'), 'vertical', [vertical(), horizontal()]),
  ], `
      float d = abs((int(@orientation) == 0 ? uv.x : uv.y) - 0.5) - p * 0.5;
      ${EDGE}
    `),
  wipe('checker-wipe', t('Checker Wipe'), [countParam('columns', t('Columns'), 8), countParam('rows', t('Rows'), 8)], `
      // Odd rows lag half a cell behind.
      float d = uv.x + mod(floor(uv.y * ${count('@rows')}), 2.0) * 0.5 / ${count('@columns')} - p;
      ${EDGE}
    `),
  wipe('checkerboard', t('CheckerBoard'), [countParam('columns', t('Columns'), 8), countParam('rows', t('Rows'), 8)], `
      // The cells of one colour fill during the first half, the others during the second.
      vec2 place = uv * vec2(${count('@columns')}, ${count('@rows')});
      vec2 cell = floor(place), inside = fract(place);
      return max(inside.x, inside.y) <= clamp(2.0 * p - mod(cell.x + cell.y, 2.0), 0.0, 1.0) ? b : a;
    `),
  wipe('clock-wipe', t('Clock Wipe'), [centerParam()], `
      ${SWEEP}
      float d = sweep - p;
      ${EDGE}
    `),
  wipe('inset', t('Inset'), [
    enumParam('corner', t('Corner'), 'upper-left', [
      { value: 'upper-left', label: t('Upper Left') }, { value: 'upper-right', label: t('Upper Right') },
      { value: 'lower-left', label: t('Lower Left') }, { value: 'lower-right', label: t('Lower Right') },
    ]),
  ], `
      int corner = int(@corner);
      vec2 q = vec2(corner % 2 == 1 ? 1.0 - uv.x : uv.x, corner > 1 ? 1.0 - uv.y : uv.y);
      float d = max(q.x, q.y) - p;
      ${EDGE}
    `),
  wipe('paint-splatter', t('Paint Splatter'), [
    countParam('blobs', t('Blob Count'), 24, 200), numberParam('seed', t('Random Seed'), 3, 0, 999),
  ], `
      if (p >= 0.98) return b;
      for (int i = 0; i < int(min(${count('@blobs')}, 48.0)); i++) {
        float n = float(i) + @seed;
        vec2 middle = vec2(hash11(1.7 * n), hash11(3.3 * n + 7.0));
        float born = 0.85 * hash11(5.1 * n + 13.0);
        float radius = clamp(2.2 * (p - born), 0.0, 1.0) * (0.08 + 0.12 * hash11(7.7 * n));
        vec2 q = uv - middle;
        float rim = 1.0 + 0.3 * sin(5.0 * safeAtan(q.y, q.x) + n);
        if (length(q * vec2(ASPECT, 1.0)) <= radius * rim && radius > 0.0) return b;
      }
      return a;
    `),
  wipe('pinwheel', t('Pinwheel'), [countParam('wedges', t('Number of Wedges'), 4, 32), centerParam()], `
      ${SWEEP}
      float d = fract(sweep * ${count('@wedges')}) - p;
      ${EDGE}
    `),
  wipe('radial-wipe', t('Radial Wipe'), [
    angleParam('startAngle', t('Start Angle')),
    centerParam(),
    enumParam('wipe', t('Wipe'), 'clockwise', [
      { value: 'clockwise', label: t('Clockwise') }, { value: 'counterclockwise', label: t('Counterclockwise') },
      { value: 'both', label: t('Both') },
    ]),
  ], `
      ${SWEEP}
      int way = int(@wipe);
      float turned = fract(sweep - @startAngle / 360.0);
      float d = (way == 0 ? turned : way == 1 ? 1.0 - turned : 1.0 - abs(2.0 * turned - 1.0)) - p;
      ${EDGE}
    `),
  wipe('random-blocks', t('Random Blocks'), [
    countParam('width', t('Width'), 16, 256), countParam('height', t('Height'), 16, 256),
  ], `
      vec2 cell = floor(uv * vec2(${count('@width')}, ${count('@height')}));
      return hash12(cell) < p ? b : a;
    `),
  wipe('random-wipe', t('Random Wipe'), [
    enumParam('direction', t('Direction'), 'north-south', [
      { value: 'north-south', label: t('North to South') }, { value: 'south-north', label: t('South to North') },
      { value: 'west-east', label: t('West to East') }, { value: 'east-west', label: t('East to West') },
    ]),
    countParam('blockSize', t('Block Size'), 24, 256),
  ], `
      int way = int(@direction);
      float along = way < 2 ? uv.y : uv.x;
      if (way % 2 == 1) along = 1.0 - along;
      return 0.65 * along + 0.35 * hash12(floor(uv * ${count('@blockSize')})) < p ? b : a;
    `),
  wipe('spiral-boxes', t('Spiral Boxes'), [
    countParam('horizontal', t('Horizontal'), 8), countParam('vertical', t('Vertical'), 6),
  ], `
      ${CELLS}
      vec2 q = cell - (cells - 1.0) * 0.5;
      float ring = max(abs(q.x), abs(q.y));
      float order = 8.0 * ring + (safeAtan(q.y, q.x) + 3.14159) / 6.28318;
      return order < p * 4.0 * max(cells.x, cells.y) ? b : a;
    `),
  wipe('venetian-blinds', t('Venetian Blinds'), [countParam('bands', t('Number of Bands'), 8), orientationParam()], `
      float d = fract((int(@orientation) == 0 ? uv.y : uv.x) * ${count('@bands')}) - p;
      ${EDGE}
    `),
  wipe('wedge-wipe', t('Wedge Wipe'), [centerParam()], `
      ${FROM_CENTER}
      float d = abs(safeAtan(q.x, q.y)) / 3.14159 - p;
      ${EDGE}
    `),
  wipe('zig-zag-blocks', t('Zig-Zag Blocks'), [
    countParam('horizontal', t('Horizontal'), 8), countParam('vertical', t('Vertical'), 6),
  ], `
      ${CELLS}
      float column = mod(cell.y, 2.0) < 0.5 ? cell.x : cells.x - 1.0 - cell.x;
      return (cell.y * cells.x + column) / (cells.x * cells.y) < p ? b : a;
    `),
];
