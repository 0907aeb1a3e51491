import { t } from '../../../packages/app-core/i18n/translator';
import { effectById } from '../../../src/core/catalogue/effectRegistry';
import type { AnimatedParam, Interpolation } from '../../../src/core/model/animation';
import { staticParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { createEffectInstance } from '../../../src/core/model/effects';
import { isAnimatedParam, setKeyframe } from '../../../src/core/model/keyframes';
import { setSourceStart } from '../time/clipSpeed';
import { remappedSourceFrame } from '../time/sourceMoment';
import { hasSpeedRamp, playedSpan, remappedDuration, TIME_REMAPPING } from '../time/speedRamp';
import { shiftTrack, sortClips, trimToSource } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { clipEnd, placedClip } from './lookup';
import { trackEdit } from './plainTracks';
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

/** Lets the clip run at one speed, from the picture with which it begins. It ends early where its source does. */
export function clearTimeRemap(clip: Clip): void {
  if (!hasSpeedRamp(clip)) return;
  const { duration, start, speed: { rate, reverse } } = clip;
  const shown = remappedSourceFrame(clip, start);
  setSourceStart(clip, reverse ? shown + 1 - duration * rate : shown);
  Object.assign(speedParamOf(clip), { animated: false, keyframes: [] });
  delete clip.rampSpan;
  trimToSource(clip);
}

/** Gives the clip the length that its speed ramp implies. Later clips of its track follow unless `ripple` is off. */
export const applyTimeRemapDuration = trackEdit((
  { sequence }: EditContext,
  clipId: string,
  ripple = true,
): EditResult => {
  const placed = placedClip(sequence, clipId);
  if (placed && hasSpeedRamp(placed.clip)) {
    const { clip, track } = placed;
    const end = clipEnd(clip);
    const duration = remappedDuration(clip);
    // The ramp goes on covering this much source, whatever length the clip has now.
    clip.rampSpan = playedSpan(clip);
    keepTransitions([track], () => {
      if (ripple) shiftTrack(track, end, duration - clip.duration);
      clip.duration = duration;
      sortClips(track);
    });
  }
  return editResult(t('Time Remapping'));
});
