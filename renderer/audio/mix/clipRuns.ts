import type { Clip } from '../../../src/core/model/clip';
import { curveOf } from '../../model/time/curve';
import { SLACK } from '../../model/time/moment';
import { hasSpeedRamp } from '../../model/time/speedRamp';
import { clipEnd } from '../../model/timeline/lookup';
import { cameraParts } from '../../model/timeline/multicamSound';
import { chainAt, clipEffects } from './effectChain';

/** All that decides how a clip's source sounds, apart from where in it the clip is. Without effects a gain only makes it louder. */
function manner(clip: Clip, time: number): string {
  const { nestedSequenceId, gainDb = 0, channelMap, speed: { rate, reverse, maintainAudioPitch } } = clip;
  const chain = chainAt(clipEffects(clip), time);
  return JSON.stringify([nestedSequenceId, chain.length > 0 && gainDb, channelMap, rate, reverse, maintainAudioPitch, hasSpeedRamp(clip), chain]);
}

function isOneSound(left: Clip, right: Clip): boolean {
  const cut = right.start;
  return clipEnd(left) === cut && left.enabled && right.enabled && left.itemId === right.itemId
    && Math.abs(curveOf(left).at(cut) - curveOf(right).at(cut)) < SLACK
    && cameraParts(left).at(-1)!.camera === cameraParts(right)[0]!.camera && manner(left, left.duration) === manner(right, 0);
}

/** What was found for frozen clips, which don't change: by the left one, the right one that goes on with its sound or doesn't. */
const known = new WeakMap<Clip, { right: Clip; answer: boolean }>();

/** Whether a clip goes on with the sound of the one before it as if they had never been cut. Their volumes and gains may differ. */
export function goesOn(left: Clip, right: Clip): boolean {
  const found = known.get(left);
  if (found?.right === right) return found.answer;
  const answer = isOneSound(left, right);
  if (Object.isFrozen(left) && Object.isFrozen(right)) known.set(left, { right, answer });
  return answer;
}

/** The clips that together are one sound with the one at a place in the list, from the first to the last. */
export function runAround(clips: readonly Clip[], at: number): Clip[] {
  let [first, last] = [at, at];
  while (first > 0 && goesOn(clips[first - 1]!, clips[first]!)) first--;
  while (last + 1 < clips.length && goesOn(clips[last]!, clips[last + 1]!)) last++;
  return clips.slice(first, last + 1);
}
