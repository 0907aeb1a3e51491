import type { AnimatedParam, Keyframe } from '../../../../../src/core/model/animation';
import type { Clip } from '../../../../../src/core/model/clip';
import { isAnimatedParam, setKeyframe } from '../../../../../src/core/model/keyframes';
import type { Sequence, Track } from '../../../../../src/core/model/sequence';
import { fixedEffectOf, removeSeenKeyframe } from '../../../../model/attributes/clipEffects';
import { effectDefinition } from '../../../../model/effects/effects';
import { findClip, trackById } from '../../../../model/timeline/lookup';
import type { KeyLane } from './lanes';
import { CLIP_PARAMS } from './lanes';

/** A keyframe by its place, in frames from where its lane begins. */
export interface KeyPoint {
  time: number;
  value: number;
}

const byTime = (a: Keyframe, b: Keyframe) => a.time - b.time;

/** The clip's parameter, ready for keyframes. The effect that it belongs to is made where there is none. */
function paramOf(clip: Clip, view: string): AnimatedParam {
  const { effectId, param, resting } = CLIP_PARAMS[view]!;
  let effect = fixedEffectOf(clip, effectId);
  if (!effect) {
    clip.effects.push({ id: `${clip.id}-${effectId}`, effectId, name: effectDefinition(effectId).name, enabled: true, fixed: true, params: {} });
    effect = clip.effects.at(-1)!;
  }
  const stored = effect.params[param];
  if (!isAnimatedParam(stored)) effect.params[param] = { animated: false, value: typeof stored === 'number' ? stored : resting, keyframes: [] };
  return effect.params[param] as AnimatedParam;
}

/** The list of a track's automation, which is made where there is none. */
function keysOf(track: Track, view: string): Keyframe[] {
  track.keyframes ??= {};
  return track.keyframes[view] ??= [];
}

type LanePlace = Pick<KeyLane, 'view'> & { trackId: string; clipId?: string };

export const placeOfLane = ({ track, clip, view }: KeyLane): LanePlace => ({ view, trackId: track.id, clipId: clip?.id });

/** Changes a clip's parameter or a track's list of keyframes. False when it is gone. */
function change(
  sequence: Sequence | null, { view, trackId, clipId }: LanePlace, ofClip: (param: AnimatedParam, clip: Clip) => unknown, ofTrack: (keys: Keyframe[]) => unknown,
): boolean {
  const clip = sequence && clipId !== undefined ? findClip(sequence, clipId) : undefined;
  const track = sequence && clipId === undefined ? trackById(sequence, trackId) : undefined;
  if (clip) ofClip(paramOf(clip, view), clip);
  if (track) ofTrack(keysOf(track, view));
  return (clip ?? track) !== undefined;
}

export function addKey(sequence: Sequence | null, lane: LanePlace, { time, value }: KeyPoint): boolean {
  return change(sequence, lane, (param) => setKeyframe(param, time, value), (keys) => {
    const present = keys.find((key) => key.time === time);
    if (present) present.value = value;
    else keys.push({ time, value, interpolation: 'linear' });
    keys.sort(byTime);
  });
}

const removeFirst = (keys: Keyframe[], time: number): Keyframe | undefined => {
  const at = keys.findIndex((key) => key.time === time);
  return at < 0 ? undefined : keys.splice(at, 1)[0];
};

/** False when it has gone already. */
export function removeKey(sequence: Sequence | null, lane: LanePlace, time: number): boolean {
  let isThere = false;
  change(sequence, lane, (param, clip) => {
    isThere = param.keyframes.some((key) => key.time === time);
    removeSeenKeyframe(clip, param, time);
  }, (keys) => { isThere = removeFirst(keys, time) !== undefined; });
  return isThere;
}

/**
 * Moves a keyframe, which keeps its shape, from where it was. One that lies at the new place is replaced on a clip, and stays
 * beside it on a track.
 */
export function moveKey(sequence: Sequence | null, lane: LanePlace, from: number, { time, value }: KeyPoint): boolean {
  return change(sequence, lane, (param) => {
    const moved = param.keyframes.find((key) => key.time === from);
    if (!moved) return;
    param.keyframes = [...param.keyframes.filter((key) => key !== moved && key.time !== time), { ...moved, time, value }].sort(byTime);
  }, (keys) => {
    const moved = removeFirst(keys, from);
    if (moved) keys.push({ ...moved, time, value });
    keys.sort(byTime);
  });
}
