import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { evalPointParam, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import { findEffect, paramNumber } from '../effects/effects';
import { frameShape } from '../frameGraph/frameShape';
import { clipFrameSource } from '../frameGraph/frameSource';
import { getCrop } from './crop';
import { seqOf } from './lanes';

/** In fractions of the frame. */
type Place = readonly [x: number, y: number];

/** Where three corners of a whole picture lie in the frame, and by how many degrees it is turned. */
interface Lying {
  corners: readonly [first: Place, across: Place, down: Place];
  turn: number;
}

const drawnMasks = ({ masks = [] }: EffectInstance): Mask[] => masks.filter(({ kind }) => kind !== 'matte');

/** Where a motion brings a place. `aspect`: the frame's width over its height, as seen. */
function movedPlace(motion: EffectInstance, [x, y]: Place, aspect: number): Place {
  const scale = paramNumber(motion, 'scale', 100) / 100;
  const turn = paramNumber(motion, 'rotation', 0) * Math.PI / 180;
  const [cos, sin] = [scale * Math.cos(turn), scale * Math.sin(turn)];
  const [left, top] = evalPointParam(motion.params.position, 0, [0.5, 0.5]) as [number, number];
  return [left + cos * (x - 0.5) - sin * (y - 0.5) / aspect, top + sin * (x - 0.5) * aspect + cos * (y - 0.5)];
}

/** How a clip's picture lies under an effect. Nothing where that isn't known, or where the picture moves. */
function lyingUnder(project: Project, clip: Clip, effect: EffectInstance): Lying | undefined {
  const sequence = seqOf(project);
  const { frameWidth, frameHeight } = sequence.settings;
  const { width, height } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  const motions = clip.effects.slice(0, clip.effects.findIndex(({ id }) => id === effect.id)).filter(({ effectId }) => effectId === 'motion');
  const isStill = (motion: EffectInstance) => !Object.values(motion.params).some((value) => isAnimatedParam(value) && value.animated);
  if (!width || !height || !motions.every(isStill)) return undefined;

  const { left, right, top, bottom } = getCrop(clip);
  const [keptWidth, keptHeight] = [1 - (left + right) / 100, 1 - (top + bottom) / 100];
  const shape = width * keptWidth / (height * keptHeight) / (frameWidth / frameHeight);
  const reach = clip.frameScaling === 'fill-frame' ? Math.max : Math.min;
  const size = clip.frameScaling === 'none'
    ? [width * keptWidth / frameWidth, height * keptHeight / frameHeight] as const : [reach(1, shape), reach(1, 1 / shape)] as const;
  const ends = (axis: 0 | 1, kept: number, before: number, flip: string): Place => {
    const length = size[axis] / kept;
    const start = 0.5 - size[axis] / 2 - length * before / 100;
    return findEffect(clip, flip) ? [1 - start, 1 - start - length] : [start, start + length];
  };
  const [x, y] = [ends(0, keptWidth, left, 'horizontal-flip'), ends(1, keptHeight, top, 'vertical-flip')];
  const place = (corner: Place) => motions.reduce((at, motion) => movedPlace(motion, at, frameShape(sequence.settings)), corner);
  return {
    corners: [place([x[0], y[0]]), place([x[1], y[0]]), place([x[0], y[1]])],
    turn: motions.reduce((turn, motion) => turn + paramNumber(motion, 'rotation', 0), 0),
  };
}

const minus = ([x, y]: Place, [left, top]: Place): Place => [x - left, y - top];

/** Moves a mask with the picture that it lies on. */
function carryMask(mask: Mask, { corners: [first, ...others] }: Lying, { corners: [firstNow, ...othersNow] }: Lying): void {
  const [across, down] = others.map((corner) => minus(corner, first)) as [Place, Place];
  const [acrossNow, downNow] = othersNow.map((corner) => minus(corner, firstNow)) as [Place, Place];
  const area = across[0] * down[1] - across[1] * down[0];
  const carried = ([x, y]: Place): [number, number] => {
    const [u, v] = [(x * down[1] - y * down[0]) / area, (y * across[0] - x * across[1]) / area];
    return [u * acrossNow[0] + v * downNow[0], u * acrossNow[1] + v * downNow[1]];
  };
  mask.points = mask.points.map((point) => {
    const [x, y] = carried(minus(point, first));
    return [firstNow[0] + x, firstNow[1] + y];
  });
  for (const key of mask.keyframes?.offset ?? []) key.value = carried([key.value[0] ?? 0, key.value[1] ?? 0]);
}

/** Whether a mask can go along: its sides stay upright, so it can't with a picture that is turned by less than a quarter. */
const isCarried = (before: Lying, now: Lying): boolean => (now.turn - before.turn) % 90 === 0
  && now.corners.some((corner, i) => corner.some((place, axis) => place !== before.corners[i]![axis]));

/** Runs a change of how pictures lie in the frame. What a mask hides or shows of them stays hidden or shown. */
export function underMasks<Result>(project: Project, clips: readonly Clip[], change: () => Result): Result {
  const masked = clips.flatMap((clip) => clip.effects.filter((effect) => drawnMasks(effect).length > 0)
    .map((effect) => ({ clip, id: effect.id, before: lyingUnder(project, clip, effect) })));
  const result = change();
  for (const { clip, id, before } of masked) {
    const effect = clip.effects.find((present) => present.id === id);
    const now = before && effect && lyingUnder(project, clip, effect);
    if (now && isCarried(before, now)) for (const mask of drawnMasks(effect)) carryMask(mask, before, now);
  }
  return result;
}
