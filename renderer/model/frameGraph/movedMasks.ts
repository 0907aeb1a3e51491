import { freeze } from 'immer';
import { nodeDefaults, nodeParamKey } from '../../../src/core/catalogue/gradeParams';
import type { Keyframe } from '../../../src/core/model/animation';
import { deepCopy } from '../../../src/core/model/copy';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { evalNumberParam, interpolateKeyframes, keysOf } from '../../../src/core/model/keyframes';
import { blurAsBefore } from '../effects/blurring';
import { animated, drawnMasks } from '../effects/effects';
import { windowNodes } from '../effects/stages';
import type { FrameShape, Placement } from './placement';
import { aspectOf, placeInFrame, placeInPicture } from './placement';

/** In fractions of the frame. */
type Place = readonly [x: number, y: number];

/** The times between which values run straight. */
export const straightTimes = (keyframes: readonly Keyframe[]): number[] => keyframes.flatMap(({ time, interpolation }, i) => {
  const next = keyframes[i + 1];
  const isStraight = !next || (interpolation === 'linear' && next.interpolation === 'linear');
  return isStraight ? [time] : Array.from({ length: Math.max(1, Math.ceil(next.time - time)) }, (_, frame) => time + frame);
});

/** Where a place of the frame is, once the picture that it lies on lies in another way. */
export type Passage = (place: Place) => [x: number, y: number];

export const passage = (from: Placement, to: Placement): Passage => (place) => placeInFrame(to, placeInPicture(from, place));

const minus = ([x, y]: Place, [left, top]: Place): [number, number] => [x - left, y - top];

const CORNERS: readonly Place[] = [[0, 0], [1, 0], [0, 1]];

export const isSamePassage = (one: Passage, other: Passage): boolean =>
  CORNERS.every((corner) => minus(one(corner), other(corner)).every((way) => Math.abs(way) < 1e-6));

/** How many times as large a picture is, by its area in frames. */
export function growth(bring: Passage): number {
  const first = bring([0, 0]);
  const [across, down] = [minus(bring([1, 0]), first), minus(bring([0, 1]), first)];
  return Math.abs(across[0] * down[1] - across[1] * down[0]);
}

/** Few enough to be taken one by one on the picture. */
const ELLIPSE_CORNERS = 12;

/** The corners of a shape whose sides needn't stay upright. Those of an ellipse lie around it. */
function outline({ kind, points }: Mask): Place[] {
  const [[left, top] = [0, 0], [right, bottom] = [left, top]] = points;
  if (kind === 'rectangle') return [[left, top], [right, top], [right, bottom], [left, bottom]];
  const reach = 0.5 / Math.cos(Math.PI / ELLIPSE_CORNERS);
  return Array.from({ length: ELLIPSE_CORNERS }, (_, i) => {
    const angle = 2 * Math.PI * i / ELLIPSE_CORNERS;
    return [(left + right) / 2 + reach * (right - left) * Math.cos(angle), (top + bottom) / 2 + reach * (bottom - top) * Math.sin(angle)];
  });
}

/** How a picture comes to lie in another way. */
export interface Move {
  /** The passage of the time at which masks have to cover most: they have one size. */
  bring: Passage;
  /** The times between which a picture that moves by itself runs straight; none for one that stands. */
  times: number[];
  bringAt(time: number): Passage;
}

/** Moves a mask's shape, and the way that it goes by itself. */
function carryShape(mask: Mask, { bring, times, bringAt }: Move): void {
  const offset = freeze(deepCopy(mask.keyframes?.offset ?? []), true);
  const middle = [0, 1].map((axis) => mask.points.reduce((sum, point) => sum + point[axis]!, 0) / mask.points.length) as [number, number];
  const middleNow = bring(middle);
  const isUpright = minus(bring([1, 0]), bring([0, 0])).some((way) => Math.abs(way) < 1e-6);
  if (!isUpright && mask.kind !== 'bezier') Object.assign(mask, { kind: 'bezier', points: outline(mask) });
  mask.points = mask.points.map(bring);
  const carried = (time: number, [x = 0, y = 0]: readonly number[] = []) => minus(bringAt(time)([middle[0] + x, middle[1] + y]), middleNow);
  if (times.length > 0) {
    const all = [...new Set([...times, ...straightTimes(offset)])].sort((a, b) => a - b);
    mask.keyframes = { offset: all.map((time) => ({ time, value: carried(time, interpolateKeyframes(offset, time)), interpolation: 'linear' })) };
  } else if (offset.length > 0) mask.keyframes = { offset: offset.map((key) => ({ ...key, value: carried(key.time, key.value) })) };
}

/** Moves the window of a node, which is told by its middle, two radii and an angle. `shape`, `shapeNow`: how wide the frames are seen. */
function carryWindow({ params }: EffectInstance, node: string, { times, bringAt }: Move, shape: number, shapeNow: number): void {
  const usual = nodeDefaults(node);
  const keys = (['wX', 'wY', 'wRx', 'wRy', 'wAngle'] as const).map((id) => nodeParamKey(node, id));
  const placeAt = (time: number) => {
    const [x, y, across, down, degrees] = keys.map((key) => evalNumberParam(params[key], time, usual[key])) as [number, number, number, number, number];
    const angle = degrees * Math.PI / 180;
    const middle = bringAt(time)([x, y]);
    const [right, below] = minus(bringAt(time)([x + down * Math.sin(angle) / shape, y + down * Math.cos(angle)]), middle);
    const downNow = Math.hypot(right * shapeNow, below);
    return [...middle, across * shape / shapeNow * downNow / down, downNow, Math.atan2(right * shapeNow, below) * 180 / Math.PI];
  };
  const own = keys.flatMap((key) => straightTimes(keysOf(params[key])));
  const places = [...new Set([...times, ...own])].sort((a, b) => a - b).map((time) => [time, placeAt(time)] as const);
  const standing = placeAt(0);
  for (const [i, key] of keys.entries()) {
    params[key] = places.length > 0 ? animated(...places.map(([time, place]): [number, number] => [time, place[i]!])) : standing[i]!;
  }
}

/** Moves masks of an effect, and windows of its nodes, with the picture that they lie on from one frame to another. They hide and show as much of it. */
export function moveMasks(
  effect: EffectInstance, move: Move, from: FrameShape, to: FrameShape, masks = drawnMasks(effect), nodes = windowNodes(effect),
): void {
  const pixels = ({ width, height }: FrameShape) => width * height;
  const enlarged = Math.sqrt(growth(move.bring) * pixels(to) / pixels(from));
  if (move.times.length === 0 && isSamePassage(move.bring, ([x, y]) => [x, y]) && Math.abs(enlarged - 1) < 1e-6) return;
  blurAsBefore(effect, enlarged, to.width / from.width, to.height / from.height);
  for (const node of nodes) carryWindow(effect, node, move, aspectOf(from), aspectOf(to));
  for (const mask of masks) {
    carryShape(mask, move);
    mask.feather *= enlarged;
    mask.expansion *= enlarged;
  }
}
