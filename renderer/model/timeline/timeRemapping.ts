import { t } from '../../../packages/app-core/i18n/translator';
import { effectById } from '../../../src/core/catalogue/effectRegistry';
import type { AnimatedParam, Interpolation } from '../../../src/core/model/animation';
import { staticParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { createEffectInstance } from '../../../src/core/model/effects';
import { isAnimatedParam, setKeyframe } from '../../../src/core/model/keyframes';
import { setSourceStart } from '../time/clipSpeed';
import { evenPosition, hasSpeedRamp, remappedDuration, takeRampLength, TIME_REMAPPING } from '../time/speedRamp';
import { trimToSource } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { allTracks, clipEnd, clipNeighbours, placedClip } from './lookup';
import { trackEdit } from './plainTracks';
import { gapStays, rippleTracks } from './ripple';
import { keepTransitions } from './transitionUpkeep';

const existingEffect = (clip: Clip): EffectInstance | undefined =>
  clip.effects.find((effect) => effect.effectId === TIME_REMAPPING);

/** The clip's time-remapping effect, made when missing. */
export function timeRemapEffect(clip: Clip): EffectInstance {
  const existing = existingEffect(clip);
  if (existing) return existing;
  const definition = effectById(TIME_REMAPPING)!;
  clip.effects.push(createEffectInstance(definition, { fixed: true, params: { speed: staticParam(100) } }));
  return clip.effects.at(-1)!;
}

/** The keyframed speed, in percent. */
export function speedParamOf(clip: Clip): AnimatedParam {
  const { params } = timeRemapEffect(clip);
  const stored = params.speed;
  if (isAnimatedParam(stored)) return stored;
  params.speed = staticParam(stored ?? 100);
  return params.speed as AnimatedParam;
}

export function setSpeedKeyframe(clip: Clip, time: number, percent: number, interpolation: Interpolation = 'hold') {
  setKeyframe(speedParamOf(clip), time, percent, interpolation);
}

/** Eases the speed over so many frames around its keyframe at exactly that time. */
export function smoothSpeedKeyframe(clip: Clip, time: number, frames: number): void {
  const key = existingEffect(clip) && speedParamOf(clip).keyframes.find((other) => other.time === time);
  if (!key) return;
  const half = Math.max(1, Math.round(frames / 2));
  Object.assign(key, { interpolation: 'bezier', inHandle: [-half, 0], outHandle: [half, 0] });
}

/** Lets the clip run at one speed, in step with its sound. It ends early where its source does. */
export function clearTimeRemap(clip: Clip): void {
  if (!hasSpeedRamp(clip)) return;
  const { duration, start, speed: { rate, reverse } } = clip;
  const first = evenPosition(clip, start);
  Object.assign(speedParamOf(clip), { animated: false, keyframes: [] });
  delete clip.rampPart;
  setSourceStart(clip, reverse ? first - duration * rate : first);
  trimToSource(clip);
}

/**
 * Gives the clip the length that its speed ramp implies, as far as there is room. Unless `ripple` is off, later clips of its
 * track follow, with all that is linked to them.
 */
export const applyTimeRemapDuration = trackEdit((
  { sequence }: EditContext,
  clipId: string,
  ripple = true,
): EditResult => {
  const result = editResult(t('Time Remapping'));
  const placed = placedClip(sequence, clipId);
  if (placed && hasSpeedRamp(placed.clip)) {
    const { clip, track } = placed;
    const change = remappedDuration(clip) - clip.duration;
    const follow = { track, frame: clipEnd(clip), fixed: true };
    keepTransitions(ripple ? allTracks(sequence) : [track], () => {
      if (ripple && change > 0) rippleTracks(sequence, [follow], change);
      takeRampLength(clip);
      if (ripple && change < 0 && rippleTracks(sequence, [follow], change) !== change) result.warnings = [gapStays()];
      const { next } = clipNeighbours(track, clip);
      clip.duration = Math.min(clip.duration, (next?.start ?? Infinity) - clip.start);
    });
  }
  return result;
});
