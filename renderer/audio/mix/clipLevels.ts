import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import type { Clip } from '../../../src/core/model/clip';
import { evalBoolParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import { levelAt } from '../../model/effects/soundLevel';
import { clipEnd, sequenceDuration } from '../../model/timeline/lookup';
import { transitionGains, transitionProgress } from '../../model/timeline/transitionProgress';
import { dbToGain } from '../kernels/levels';
import type { ClipEdge } from '../types';
import { goesOn } from './clipRuns';
import type { HeardClip, HeardTrack } from './crossfades';

/** One value for each frame from `start` to `end`, that of `end` included: the level moves from each to the next. */
function perFrame(start: number, end: number, valueAt: (frame: number) => number): Float32Array {
  return Float32Array.from({ length: end - start + 1 }, (_, i) => valueAt(start + i));
}

/** Frames. */
const INSTANT = 1e-9;

/** dB of all volume effects together. */
export function levelEnvelope(clip: Clip, start: number, end: number): Float32Array | undefined {
  const volumes = clip.effects.filter((effect) => effect.effectId === 'volume' && effect.enabled);
  if (volumes.length === 0) return undefined;
  const sumAt = (time: number) => volumes.reduce((sum, { params: { bypass, level } }) => sum + (evalBoolParam(bypass, time) ? 0 : levelAt(level, time)), 0);
  // The clip ends with what its level has come to. A jump at that very instant, as back from ducking, is never heard.
  return perFrame(start - clip.start, end - clip.start, (time) => sumAt(Math.min(time, clip.duration - INSTANT)));
}

/** Gain of the transitions by which a clip comes and leaves, in a part of it. */
export function transitionEnvelope(clip: HeardClip, start: number, end: number): Float32Array | undefined {
  const covers = (transition: Transition | undefined): transition is Transition =>
    !!transition && transition.start <= end && transition.start + transition.duration > start;
  const { comesBy, leavesBy } = clip;
  if (!covers(comesBy) && !covers(leavesBy)) return undefined;
  return perFrame(start, end, (frame) => {
    // Where the clip ends its last transition still decides: a fade has then arrived.
    const moment = frame === clipEnd(clip) ? frame - 1 : frame;
    const gainBy = (transition: Transition | undefined, comes: boolean) =>
      (transition && transition.start <= moment && moment < transition.start + transition.duration ? transitionGain(transition, comes, frame) : 1);
    return gainBy(comesBy, true) * gainBy(leavesBy, false);
  });
}

function transitionGain(transition: Transition, comes: boolean, frame: number): number {
  const curve = getTransition(transition.effectId)?.gainCurve ?? 'constant-power';
  const [first, second] = transitionGains(curve, transitionProgress(transition, frame));
  // Backwards it leads from the sound that comes to the one that leaves, while its progress falls.
  return comes === Boolean(transition.reverse) ? first : second;
}

/** The linear gain of a clip's volume and transitions where it begins or ends. */
function gainAt(clip: HeardClip, side: ClipEdge['side']): number {
  const from = side === 'start' ? clip.start : clipEnd(clip) - 1;
  const place = side === 'start' ? 0 : 1;
  const level = levelEnvelope(clip, from, from + 1)?.[place] ?? 0;
  return dbToGain(level) * (transitionEnvelope(clip, from, from + 1)?.[place] ?? 1);
}

/** The share by which gains may differ that are worked out for both sides of a cut. */
const ROUNDING = 1e-6;

/**
 * Whether a film begins with the sound that it ends with, as one does that was made to play in a loop. After the end of a file
 * comes its beginning: where it fills the film, that is heard as the file is.
 */
function isRound({ clips }: HeardTrack, sequence: Sequence): boolean {
  const [first, last] = [clips[0]!, clips.at(-1)!];
  const end = sequenceDuration(sequence);
  return first.start === 0 && clipEnd(last) === end
    && [0, last.sourceDuration ?? 0].some((passed) => goesOn(last, { ...first, start: end, inPoint: first.inPoint + passed }));
}

/**
 * Where a clip doesn't simply go on with the sound beside it, by frames of the sequence: it comes from silence and goes into
 * silence, or comes from the level that the same sound had before the cut.
 */
export function clipEdges(track: HeardTrack, place: number, sequence: Sequence): (Omit<ClipEdge, 'at'> & { frame: number })[] {
  const { clips } = track;
  const clip = clips[place]!;
  // Before the first comes the last.
  const [before, after] = [clips.at(place - 1)!, clips[place + 1]];
  const own = gainAt(clip, 'start');
  const comesFrom = place ? goesOn(before, clip) : isRound(track, sequence);
  const rise = comesFrom ? gainAt(before, 'end') * dbToGain((before.gainDb ?? 0) - (clip.gainDb ?? 0)) : 0;
  return [
    ...Math.abs(rise - own) > ROUNDING * own ? [{ side: 'start', frame: clip.start, gain: rise } as const] : [],
    ...(after ? goesOn(clip, after) : isRound(track, sequence)) ? [] : [{ side: 'end', frame: clipEnd(clip), gain: 0 } as const],
  ];
}
