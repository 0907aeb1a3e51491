import type { Keyframe } from '../../../src/core/model/animation';
import type { Clip, RampPart } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalNumberParam, isAnimatedParam, keysOf, stretchedKey } from '../../../src/core/model/keyframes';
import { pieceStart, setSourceStart, sourceSpan, sourceStart } from './clipSpeed';
import { SLACK } from './moment';

/** The built-in effect whose keyframed `speed`, in percent, bends a clip's time. */
export const TIME_REMAPPING = 'time-remapping';

/** A stretch of a speed ramp. */
export interface TimeRemapSegment {
  /** Source frames from where the clip begins, in the order in which they are played. */
  sourceStart: number;
  sourceEnd: number;
  /** Factor, at least 0.01. */
  speed: number;
  /** Frames of the clip. */
  easeIn: number;
  easeOut: number;
}

const isRemapping = ({ effectId }: EffectInstance): boolean => effectId === TIME_REMAPPING;

/** Its speed keyframes by time; empty for a clip that runs at one speed. Counts even while the effect is disabled. */
function speedKeyframes(clip: Clip): Keyframe[] {
  return [...keysOf(clip.effects.find(isRemapping)?.params.speed)].sort((a, b) => a.time - b.time);
}

export const hasSpeedRamp = (clip: Clip): boolean => speedKeyframes(clip).length > 0;

/** What the clip plays of its ramp: all of it, over the source that its speed takes, until it is cut. */
function partOf(clip: Clip): RampPart {
  const span = sourceSpan(clip);
  return clip.rampPart ?? { from: 0, to: span, end: span };
}

/** Source frames that the clip plays, with fractions where it is a part of a ramp. */
export const playedSpan = (clip: Clip): number => (hasSpeedRamp(clip) ? partOf(clip).end : sourceSpan(clip));

/** The same with the fraction that an even speed leaves. */
export const playedExactly = (clip: Clip): number => (hasSpeedRamp(clip) ? partOf(clip).end : clip.duration * clip.speed.rate);

/** The whole ramp, of which a cut clip plays a part. Keyframe times after the first are source offsets. */
function stretchesOf(clip: Clip): TimeRemapSegment[] {
  const { from, to } = partOf(clip);
  const keyframes = speedKeyframes(clip);
  if (!keyframes.length) return [{ sourceStart: from, sourceEnd: to, speed: 1, easeIn: 0, easeOut: 0 }];
  let sourceEnd = from;
  return keyframes.map((key, i) => {
    const sourceStart = sourceEnd;
    sourceEnd = Math.max(sourceStart, keyframes[i + 1]?.time ?? to);
    const eased = key.interpolation === 'bezier';
    return {
      sourceStart,
      sourceEnd,
      speed: Math.max(0.01, evalNumberParam(key.value, 0, 100) / 100),
      easeIn: eased ? Math.abs(key.inHandle?.[0] ?? 0) : 0,
      easeOut: eased ? Math.abs(key.outHandle?.[0] ?? 0) : 0,
    };
  });
}

/** The stretches of its speed ramp that the clip plays. */
export function timeRemapSegments(clip: Clip): TimeRemapSegment[] {
  const span = playedSpan(clip);
  return stretchesOf(clip).filter(({ sourceStart, sourceEnd }) => sourceStart < span && sourceEnd > 0).map((stretch) =>
    ({ ...stretch, sourceStart: Math.max(0, stretch.sourceStart), sourceEnd: Math.min(span, stretch.sourceEnd) }));
}

/** Frames of the clip that a stretch lasts, with fractions. */
const playedFrames = ({ sourceStart, sourceEnd, speed }: TimeRemapSegment): number => (sourceEnd - sourceStart) / speed;

/** A while in which the speed stays or changes evenly. Times in frames from the ramp's start, positions in source frames. */
interface Course {
  time: number;
  position: number;
  length: number;
  speed: number;
  endSpeed: number;
}

/**
 * The ramp's course: one speed after the other. An eased keyframe lets them glide into each other, as long before it as after
 * it: so much source passes as without, and the ramp keeps its length.
 */
function courseOf(ramp: readonly TimeRemapSegment[]): Course[] {
  const course: Course[] = [];
  let time = 0;
  let eased = 0;
  ramp.forEach((stretch, i) => {
    const { sourceStart, speed } = stretch;
    const next = ramp[i + 1];
    const length = playedFrames(stretch);
    const glide = next ? Math.min(next.easeIn, next.easeOut, length / 2, playedFrames(next) / 2) : 0;
    course.push({ time: time + eased, position: sourceStart + eased * speed, length: length - eased - glide, speed, endSpeed: speed });
    time += length;
    eased = glide;
    if (next && glide > 0) {
      course.push({ time: time - glide, position: next.sourceStart - glide * speed, length: 2 * glide, speed, endSpeed: next.speed });
    }
  });
  return course;
}

/** The part of the course in which a time or a position lies. The first and the last go on beyond the ramp's ends. */
const partAt = (ramp: readonly TimeRemapSegment[], by: 'time' | 'position', value: number): Course => {
  const course = courseOf(ramp);
  return course.findLast((part) => part[by] <= value) ?? course[0]!;
};

/** Frames that the ramp takes to a source position. */
function timeAt(ramp: readonly TimeRemapSegment[], position: number): number {
  const { time, position: from, length, speed, endSpeed } = partAt(ramp, 'position', position);
  const way = position - from;
  // Also without an end, as in photos.
  if (endSpeed === speed) return time + way / speed;
  const gain = (endSpeed - speed) / length;
  return time + (2 * way) / (speed + Math.sqrt(speed ** 2 + 2 * gain * way));
}

/** The source position that the ramp reaches after so many frames: the inverse of {@link timeAt}. */
function positionAt(ramp: readonly TimeRemapSegment[], time: number): number {
  const { time: from, position, length, speed, endSpeed } = partAt(ramp, 'time', time);
  const passed = time - from;
  if (endSpeed === speed) return position + passed * speed;
  const gain = (endSpeed - speed) / length;
  return position + passed * (speed + (gain * passed) / 2);
}

/** Frames from the clip's start to the end of its ramp, with fractions. */
function rampLength(clip: Clip): number {
  const ramp = stretchesOf(clip);
  return timeAt(ramp, playedSpan(clip)) - timeAt(ramp, 0);
}

/** The clip length that the ramp implies. */
export const remappedDuration = (clip: Clip): number => Math.max(1, Math.round(rampLength(clip)));

/** Source frames that its file has beyond both ends of the clip's ramp, in the order in which they are played. None where that isn't known. */
function sourceBeyond(clip: Clip): [head: number, tail: number] {
  const { sourceDuration, speed } = clip;
  if (sourceDuration == null) return [0, 0];
  const [before, after] = [sourceStart(clip), sourceDuration - sourceStart(clip) - playedSpan(clip)].map((frames) => Math.max(0, frames)) as [number, number];
  return speed.reverse ? [after, before] : [before, after];
}

/**
 * Source frames, with fractions, that the clip has passed at a time from its start. Beyond its ramp's ends it goes on at the same speeds,
 * as far as its file does.
 */
export function remapTime(clip: Clip, clipTime: number): number {
  const [head, tail] = sourceBeyond(clip);
  return Math.min(playedSpan(clip) + tail, Math.max(-head, rampPosition(clip, clipTime)));
}

/** Frames at the end of a clip with a ramp for which its last picture stands, since its file is over. With fractions; below 0 while there is more. */
export const standingFrames = (clip: Clip): number => clip.duration - rampTime(clip, playedSpan(clip) + sourceBeyond(clip)[1]);

/** The source frames that the ramp has passed after so many frames from the clip's start. Unlike {@link remapTime} it goes on beyond both ends of the file. */
export function rampPosition(clip: Clip, frames: number): number {
  if (!hasSpeedRamp(clip)) return frames * clip.speed.rate;
  const ramp = stretchesOf(clip);
  return positionAt(ramp, timeAt(ramp, 0) + frames);
}

/** The inverse of {@link rampPosition}: the frame, with fractions, at which a picture is seen. */
export function rampTime(clip: Clip, position: number): number {
  if (!hasSpeedRamp(clip)) return position / clip.speed.rate;
  const ramp = stretchesOf(clip);
  return timeAt(ramp, position) - timeAt(ramp, 0);
}

/**
 * Speed keyframes lie at source frames. Each is seen where one speed would follow the other at once: in the middle of its glide,
 * so that it stays at the playhead when it is eased.
 */
const sudden = (ramp: readonly TimeRemapSegment[]): TimeRemapSegment[] => ramp.map((stretch) => ({ ...stretch, easeIn: 0, easeOut: 0 }));

/** The frame from the clip's start, with fractions, at which a speed keyframe is seen. */
export function speedKeyFrame(clip: Clip, position: number): number {
  const ramp = stretchesOf(clip);
  return timeAt(sudden(ramp), position) - timeAt(ramp, 0);
}

/** The inverse of {@link speedKeyFrame}. */
export function speedKeyPosition(clip: Clip, frame: number): number {
  if (!hasSpeedRamp(clip)) return frame * clip.speed.rate;
  const ramp = stretchesOf(clip);
  return positionAt(sudden(ramp), timeAt(ramp, 0) + frame);
}

/**
 * When a clip, turned round, will show what it shows at a time from its start. Its ramp isn't turned: the same speeds follow each
 * other over other pictures.
 */
export const turnedTime = (clip: Clip, time: number): number =>
  (hasSpeedRamp(clip) ? rampTime(clip, playedSpan(clip) - rampPosition(clip, time)) : clip.duration - time);

/** Whether the clip is longer than its ramp, so that it plays on behind that. */
const outlastsRamp = (clip: Clip): boolean => clip.duration + SLACK >= rampLength(clip) + 1;

/**
 * How much earlier a clip with a ramp could begin and how much later it could end, in frames with fractions, when there
 * are so many source frames before and after those that it plays.
 */
export function rampHandles(clip: Clip, before: number, after: number): [head: number, tail: number] {
  const ramp = stretchesOf(clip);
  const start = timeAt(ramp, 0);
  const tail = timeAt(ramp, playedSpan(clip) + after) - start - clip.duration;
  // A last picture that stands already can go on doing so.
  return [start - timeAt(ramp, -before), tail <= SLACK - 1 ? Infinity : tail];
}

/** Lets a clip with a ramp play what the ramp shows between two times from its start. Both may lie outside. */
export function trimRamp(clip: Clip, start: number, end: number): void {
  const { from, to, end: span } = partOf(clip);
  const ramp = stretchesOf(clip);
  const at = (time: number) => positionAt(ramp, timeAt(ramp, 0) + time);
  const first = start === 0 ? 0 : at(start);
  const keepsEnd = end === clip.duration || (end > clip.duration && outlastsRamp(clip));
  const last = keepsEnd ? span : end < clip.duration ? Math.min(span, at(end)) : at(end);
  changeSpeedKeyframes(clip, (key) => ({ ...key, time: key.time - first }));
  setSourceStart(clip, sourceStart(clip) + (clip.speed.reverse ? span - last : first));
  clip.rampPart = { from: from - first, to: to - first, end: last - first };
}

/** Lets a clip run `factor` times as fast through the same part of its ramp. To be called before its speed changes. */
export function quickenRamp(clip: Clip, factor: number): void {
  clip.rampPart = partOf(clip);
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
  clip.rampPart = partOf(clip);
  clip.duration = duration;
}

/** The clip at one speed from its ramp's first picture to the last, for whatever knows no ramps. */
export function atEvenSpeed(clip: Clip): Clip {
  if (!hasSpeedRamp(clip)) return clip;
  const passed = remapTime(clip, clip.duration);
  const effects = clip.effects.filter((effect) => !isRemapping(effect));
  const even = { ...clip, effects, rampPart: undefined, speed: { ...clip.speed, rate: passed / clip.duration } };
  if (clip.speed.reverse) setSourceStart(even, sourceStart(clip) + playedSpan(clip) - passed);
  return even;
}

/**
 * Where the clip's source would stand at a frame if no hold and no ramp had ever bent its time, with fractions. Linked clips
 * are in step while that is at the same distance.
 */
export function evenPosition(clip: Clip, frame: number): number {
  const { start, speed: { rate, reverse } } = clip;
  if (!hasSpeedRamp(clip)) return pieceStart(clip, frame - start, 0);
  const ramp = stretchesOf(clip);
  const { from, end } = partOf(clip);
  const passed = (frame - start) * rate + from + (timeAt(ramp, 0) - timeAt(ramp, from)) * rate;
  return reverse ? sourceStart(clip) + end - passed : sourceStart(clip) + passed;
}

/** Replaces the speed keyframes, since what is inside a clip is shared while it is edited. */
function changeSpeedKeyframes(clip: Clip, change: (key: Keyframe) => Keyframe): void {
  clip.effects = clip.effects.map((effect) => {
    const { speed } = effect.params;
    if (!isRemapping(effect) || !isAnimatedParam(speed)) return effect;
    return { ...effect, params: { ...effect.params, speed: { ...speed, keyframes: (speed.keyframes ?? []).map(change) } } };
  });
}
