import type { Keyframe } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { evalNumberParam, isAnimatedParam, travelledShare } from '../../../src/core/model/keyframes';
import { sourceSpan } from './clipSpeed';

/** The built-in effect whose keyframed `speed`, in percent, bends a clip's time. */
export const TIME_REMAPPING = 'time-remapping';

/** A stretch of a speed ramp. */
export interface TimeRemapSegment {
  /** Source frames from the in-point. */
  sourceStart: number;
  sourceEnd: number;
  /** Factor, at least 0.01. */
  speed: number;
  /** Frames of the clip. */
  easeIn: number;
  easeOut: number;
}

/** Its speed keyframes by time; empty for a clip that runs at one speed. Counts even while the effect is disabled. */
function speedKeyframes(clip: Clip): Keyframe[] {
  const speed = clip.effects.find((effect) => effect.effectId === TIME_REMAPPING)?.params.speed;
  return isAnimatedParam(speed) && speed.animated ? [...speed.keyframes ?? []].sort((a, b) => a.time - b.time) : [];
}

export const hasSpeedRamp = (clip: Clip): boolean => speedKeyframes(clip).length > 0;

/** Source frames that the clip's ramp covers. */
export const rampSpan = (clip: Clip): number => clip.rampSpan ?? sourceSpan(clip);

/** The stretches of the speed ramp. Keyframe times after the first are source offsets. */
export function timeRemapSegments(clip: Clip): TimeRemapSegment[] {
  const span = rampSpan(clip);
  const keyframes = speedKeyframes(clip);
  if (!keyframes.length) return [{ sourceStart: 0, sourceEnd: span, speed: 1, easeIn: 0, easeOut: 0 }];
  const segments: TimeRemapSegment[] = [];
  let position = 0;
  for (const [i, key] of keyframes.entries()) {
    const next = keyframes[i + 1];
    const sourceEnd = next ? Math.max(position, Math.min(span, Math.round(next.time))) : span;
    const eased = key.interpolation === 'bezier';
    segments.push({
      sourceStart: position,
      sourceEnd,
      speed: Math.max(0.01, evalNumberParam(key.value, 0, 100) / 100),
      easeIn: eased ? Math.abs(key.inHandle?.[0] ?? 0) : 0,
      easeOut: eased ? Math.abs(key.outHandle?.[0] ?? 0) : 0,
    });
    position = sourceEnd;
    if (position >= span) break;
  }
  return segments;
}

/** Frames of the clip that a stretch lasts, with fractions. */
const playedFrames = (segment: TimeRemapSegment): number => (segment.sourceEnd - segment.sourceStart) / segment.speed;

/** Source frames from the in-point, with fractions, that the ramp has passed at a time from the clip's start. */
export function remapTime(clip: Clip, clipTime: number): number {
  const time = clipTime + (clip.rampStart ?? 0);
  const segments = timeRemapSegments(clip);
  let start = 0;
  let current = segments[0]!;
  for (const segment of segments) {
    current = segment;
    if (time < start + playedFrames(segment) || segment === segments.at(-1)) break;
    start += playedFrames(segment);
  }
  const length = playedFrames(current);
  if (length === 0) return current.sourceStart;
  const share = Math.max(0, Math.min(1, (time - start) / length));
  const way = travelledShare(share, current.easeIn / length, current.easeOut / length);
  return current.sourceStart + way * (current.sourceEnd - current.sourceStart);
}

/** The clip length that the ramp implies, from the clip's start on. */
export function remappedDuration(clip: Clip): number {
  const whole = timeRemapSegments(clip).reduce((sum, segment) => sum + playedFrames(segment), 0);
  return Math.max(1, Math.round(whole - (clip.rampStart ?? 0)));
}
