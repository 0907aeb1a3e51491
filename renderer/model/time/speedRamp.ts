import type { Keyframe } from '../../../src/core/model/animation';
import type { Clip, RampPart } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalNumberParam, isAnimatedParam, keysOf, stretchedKey } from '../../../src/core/model/keyframes';
import { SLACK } from './moment';

/** The built-in effect whose keyframed `speed`, in percent, bends a clip's time. */
export const TIME_REMAPPING = 'time-remapping';

export const isRemapping = ({ effectId }: EffectInstance): boolean => effectId === TIME_REMAPPING;

/** Its speed keyframes; none for a clip that runs at one speed. They count even while the effect is disabled. */
const speedKeyframes = (clip: Clip): readonly Keyframe[] => keysOf(clip.effects.find(isRemapping)?.params.speed);

export const hasSpeedRamp = (clip: Clip): boolean => speedKeyframes(clip).length > 0;

/** What the clip plays of its ramp: all of it, over the source that its speed takes, until it is cut. So does a clip at one speed. */
export function rampPartOf(clip: Clip): RampPart {
  const span = clip.duration * clip.speed.rate;
  return (hasSpeedRamp(clip) && clip.rampPart) || { from: 0, to: span, end: span };
}

/** A while in which the speed stays or changes evenly, up to the next one. The first and the last go on beyond the ramp's ends. */
interface Pace {
  /** Frames from the ramp's start. */
  time: number;
  /** Source frames from where the clip begins, in the order in which they are played. */
  position: number;
  /** Factor, at least 0.01. */
  speed: number;
  /** By how much the speed grows in a frame. */
  gain: number;
}

/**
 * The whole ramp, of which a cut clip plays a part: one speed after the other. An eased keyframe lets them glide into each other, as long
 * before it as after it: so much source passes as without, and the ramp keeps its length. Keyframe times after the first are source offsets.
 */
export function pacesOf(clip: Clip, isEased = true): Pace[] {
  const keyframes = speedKeyframes(clip).toSorted((a, b) => a.time - b.time);
  if (keyframes.length === 0) return [{ time: 0, position: 0, speed: clip.speed.rate, gain: 0 }];
  const { from, to } = rampPartOf(clip);
  const stretches = keyframes.map(({ time, value, interpolation, inHandle, outHandle }, i) => {
    const position = i === 0 ? from : Math.max(from, time);
    const speed = Math.max(0.01, evalNumberParam(value, 0, 100) / 100);
    const length = Math.max(0, (keyframes[i + 1]?.time ?? to) - position) / speed;
    const ease = isEased && interpolation === 'bezier' ? Math.min(Math.abs(inHandle?.[0] ?? 0), Math.abs(outHandle?.[0] ?? 0)) : 0;
    return { position, speed, length, ease };
  });
  let time = 0;
  return stretches.flatMap(({ position, speed, length, ease }, i) => {
    const before = stretches[i - 1];
    time += before?.length ?? 0;
    const glide = before ? Math.min(ease, before.length / 2, length / 2) : 0;
    const after = { time: time + glide, position: position + glide * speed, speed, gain: 0 };
    if (!before || glide === 0) return after;
    return [{ time: time - glide, position: position - glide * before.speed, speed: before.speed, gain: (speed - before.speed) / (2 * glide) }, after];
  });
}

/** Frames that the ramp takes to a source position. */
export function timeAt(ramp: readonly Pace[], position: number): number {
  const { time, position: from, speed, gain } = ramp.findLast((pace) => pace.position <= position) ?? ramp[0]!;
  const way = position - from;
  // Also without an end, as in photos.
  return time + (gain === 0 ? way / speed : (2 * way) / (speed + Math.sqrt(speed ** 2 + 2 * gain * way)));
}

/** The source position that the ramp reaches after so many frames: the inverse of {@link timeAt}. */
export function positionAt(ramp: readonly Pace[], time: number): number {
  const { time: from, position, speed, gain } = ramp.findLast((pace) => pace.time <= time) ?? ramp[0]!;
  const passed = time - from;
  return position + passed * (speed + (gain * passed) / 2);
}

/** Frames from the clip's start to the end of its ramp, with fractions. */
function rampLength(clip: Clip): number {
  const ramp = pacesOf(clip);
  return timeAt(ramp, rampPartOf(clip).end) - timeAt(ramp, 0);
}

/** The clip length that the ramp implies. */
export const remappedDuration = (clip: Clip): number => Math.max(1, Math.round(rampLength(clip)));

/**
 * The frame from the clip's start, with fractions, at which a speed keyframe is seen. It lies at a source frame, and is seen where one
 * speed would follow the other at once: in the middle of its glide, so that it stays at the playhead when it is eased.
 */
export const speedKeyFrame = (clip: Clip, position: number): number => timeAt(pacesOf(clip, false), position) - timeAt(pacesOf(clip), 0);

/** The inverse of {@link speedKeyFrame}. */
export const speedKeyPosition = (clip: Clip, frame: number): number => positionAt(pacesOf(clip, false), timeAt(pacesOf(clip), 0) + frame);

/** Replaces the speed keyframes, since what is inside a clip is shared while it is edited. */
function changeSpeedKeyframes(clip: Clip, change: (key: Keyframe) => Keyframe): void {
  clip.effects = clip.effects.map((effect) => {
    const { speed } = effect.params;
    if (!isRemapping(effect) || !isAnimatedParam(speed)) return effect;
    return { ...effect, params: { ...effect.params, speed: { ...speed, keyframes: (speed.keyframes ?? []).map(change) } } };
  });
}

/** Lets a clip play of its ramp, if it has one, what that shows between two times from its start. Both may lie outside. */
export function trimRamp(clip: Clip, start: number, end: number): void {
  if (!hasSpeedRamp(clip)) {
    delete clip.rampPart;
    return;
  }
  const { from, to, end: span } = rampPartOf(clip);
  const ramp = pacesOf(clip);
  const at = (time: number) => positionAt(ramp, timeAt(ramp, 0) + time);
  const first = start === 0 ? 0 : at(start);
  // A clip that is longer than its ramp plays on behind that.
  const keepsEnd = end === clip.duration || (end > clip.duration && clip.duration + SLACK >= rampLength(clip) + 1);
  const last = keepsEnd ? span : end < clip.duration ? Math.min(span, at(end)) : at(end);
  changeSpeedKeyframes(clip, (key) => ({ ...key, time: key.time - first }));
  clip.rampPart = { from: from - first, to: to - first, end: last - first };
}

/** Lets a clip run `factor` times as fast through the same part of its ramp. To be called before its speed changes. */
export function quickenRamp(clip: Clip, factor: number): void {
  clip.rampPart = rampPartOf(clip);
  const scaled = (handle: Keyframe['inHandle']): Keyframe['inHandle'] => handle && [handle[0] / factor, handle[1]];
  changeSpeedKeyframes(clip, (key) => ({
    ...key,
    value: evalNumberParam(key.value, 0, 100) * factor,
    ...key.interpolation === 'bezier' && { inHandle: scaled(key.inHandle), outHandle: scaled(key.outHandle) },
  }));
}

/** Lets a clip count its ramp in frames of which `factor` times as many pass in the same time. */
export function stretchRamp(clip: Clip, factor: number): void {
  const { rampPart } = clip;
  if (rampPart) clip.rampPart = { from: rampPart.from * factor, to: rampPart.to * factor, end: rampPart.end * factor };
  changeSpeedKeyframes(clip, (key) => stretchedKey(key, factor));
}

/** Gives the clip its ramp's length. The ramp goes on covering as much source, whatever length the clip has. */
export function takeRampLength(clip: Clip): void {
  const duration = remappedDuration(clip);
  clip.rampPart = rampPartOf(clip);
  clip.duration = duration;
}
