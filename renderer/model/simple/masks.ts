import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { evalPointParam, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import { findEffect, paramNumber } from '../effects/effects';
import { clipFrameSource } from '../frameGraph/frameSource';
import { getCrop } from './crop';
import { seqOf } from './lanes';

/** Where a whole picture begins in the frame and how long it is there, in fractions of the frame. Mirrored, it is of negative length. */
interface Stretch {
  start: number;
  length: number;
}

type Lying = readonly [across: Stretch, down: Stretch];

const drawnMasks = ({ masks = [] }: EffectInstance): Mask[] => masks.filter(({ kind }) => kind !== 'matte');

/** How a clip's picture lies under an effect. Nothing where that isn't known, or where the picture moves or is turned. */
function lyingUnder(project: Project, clip: Clip, effect: EffectInstance): Lying | undefined {
  const sequence = seqOf(project);
  const { frameWidth, frameHeight } = sequence.settings;
  const { width, height } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  const motions = clip.effects.slice(0, clip.effects.findIndex(({ id }) => id === effect.id)).filter(({ effectId }) => effectId === 'motion');
  const isStill = (motion: EffectInstance) =>
    paramNumber(motion, 'rotation', 0) === 0 && !Object.values(motion.params).some((value) => isAnimatedParam(value) && value.animated);
  if (!width || !height || !motions.every(isStill)) return undefined;

  const { left, right, top, bottom } = getCrop(clip);
  const [keptWidth, keptHeight] = [1 - (left + right) / 100, 1 - (top + bottom) / 100];
  const shape = width * keptWidth / (height * keptHeight) / (frameWidth / frameHeight);
  const reach = clip.frameScaling === 'fill-frame' ? Math.max : Math.min;
  const size = clip.frameScaling === 'none'
    ? [width * keptWidth / frameWidth, height * keptHeight / frameHeight] as const : [reach(1, shape), reach(1, 1 / shape)] as const;
  const along = (axis: 0 | 1, kept: number, before: number, flip: string): Stretch => {
    const length = size[axis] / kept;
    const start = 0.5 - size[axis] / 2 - length * before / 100;
    return motions.reduce((lies, motion) => {
      const scale = paramNumber(motion, 'scale', 100) / 100;
      return { start: evalPointParam(motion.params.position, 0, [0.5, 0.5])[axis]! + scale * (lies.start - 0.5), length: scale * lies.length };
    }, findEffect(clip, flip) ? { start: 1 - start, length: -length } : { start, length });
  };
  return [along(0, keptWidth, left, 'horizontal-flip'), along(1, keptHeight, top, 'vertical-flip')];
}

/** Moves a mask with the picture that it lies on. */
function carryMask(mask: Mask, before: Lying, now: Lying): void {
  const scaled = (way: number, axis: 0 | 1) => way * now[axis].length / before[axis].length;
  const carried = (place: number, axis: 0 | 1) => now[axis].start + scaled(place - before[axis].start, axis);
  mask.points = mask.points.map(([x, y]) => [carried(x, 0), carried(y, 1)]);
  for (const key of mask.keyframes?.offset ?? []) key.value = [scaled(key.value[0] ?? 0, 0), scaled(key.value[1] ?? 0, 1)];
}

/** Runs a change of how pictures lie in the frame. What a mask hides or shows of them stays hidden or shown. */
export function underMasks<Result>(project: Project, clips: readonly Clip[], change: () => Result): Result {
  const masked = clips.flatMap((clip) => clip.effects.filter((effect) => drawnMasks(effect).length > 0)
    .map((effect) => ({ clip, id: effect.id, before: lyingUnder(project, clip, effect) })));
  const result = change();
  for (const { clip, id, before } of masked) {
    const effect = clip.effects.find((present) => present.id === id);
    const now = before && effect && lyingUnder(project, clip, effect);
    if (!now || [0, 1].every((axis) => now[axis]!.start === before[axis]!.start && now[axis]!.length === before[axis]!.length)) continue;
    for (const mask of drawnMasks(effect)) carryMask(mask, before, now);
  }
  return result;
}
