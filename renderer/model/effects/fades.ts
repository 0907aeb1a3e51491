import type { AnimatedParam, Keyframe, StoredParam } from '../../../src/core/model/animation';
import type { Clip, ClipFades } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalNumberParam, isAnimatedParam, keysOf } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { secondsToFrames } from '../../../src/core/time/rational';
import { isSame } from '../store/isSame';
import { linked } from '../timeline/links';
import { forReading } from '../timeline/reading';
import { findEffect, newEffect, setParams } from './effects';
import { effect, NAMES, placeEffect } from './placeEffect';

/** dB at which a sound counts as silent. */
export const SILENCE = -96;

/** What a clip fades: a picture its opacity in percent, a sound its level in dB. */
interface Fadeable {
  param: string;
  /** Its value where the clip is faded out, and of a clip that was never changed. */
  quiet: number;
  full: number;
  find(clip: Clip): EffectInstance | undefined;
  make(clip: Clip): EffectInstance;
}

/** The volume that a person sets; lowering music has one of its own. */
export const ownVolume = ({ effects }: Pick<Clip, 'effects'>): EffectInstance | undefined =>
  effects.find(({ effectId, name }) => effectId === 'volume' && name !== NAMES.ducking);

const OPACITY: Fadeable = {
  param: 'opacity', quiet: 0, full: 100,
  find: (clip) => findEffect(clip, 'opacity'),
  make: (clip) => effect(clip, 'opacity'),
};

const LEVEL: Fadeable = {
  param: 'level', quiet: SILENCE, full: 0,
  find: ownVolume,
  make: (clip) => ownVolume(clip) ?? placeEffect(clip, newEffect('volume')),
};

export const fadeableOf = (clip: Clip): Fadeable => (clip.kind === 'audio' ? LEVEL : OPACITY);

/** A parameter without its fades: one value, or what a person animated. */
export type OwnValue = number | AnimatedParam<number>;

const key = (time: number, value: number): Keyframe<number> => ({ time, value, interpolation: 'linear' });

/** `still`: what the value is by itself, should somebody take the keyframes away. */
const animated = (keyframes: Keyframe<number>[], still: number): AnimatedParam<number> => ({ value: still, animated: true, keyframes });

/** Takes off the fades that were laid over a value. */
export function withoutFades(stored: StoredParam | undefined, { fadeIn, fadeOut }: ClipFades, { quiet, full }: Fadeable): OwnValue {
  if (!isAnimatedParam(stored) || keysOf(stored).length === 0) return evalNumberParam(stored, 0, full);
  const keys = stored.keyframes.map((each) => ({ ...each }) as Keyframe<number>).sort((a, b) => a.time - b.time);
  const isFadedIn = fadeIn > 0 && keys.length > 1 && keys[0]!.time === 0 && keys[0]!.value === quiet;
  if (isFadedIn) keys.shift();
  if (fadeOut > 0 && keys.length > 1 && keys.at(-1)!.value === quiet) keys.pop();
  // Older films hold the silence that a fade-in begins with.
  const still = typeof stored.value === 'number' && !(isFadedIn && stored.value === quiet) ? stored.value : keys[0]!.value;
  return keys.every(({ value }) => value === still) ? still : animated(keys, still);
}

/** How many frames a fade takes: half of a short clip at most. */
export const fadeFrames = (sequence: Sequence, duration: number, seconds: number): number =>
  Math.min(secondsToFrames(seconds, sequence.settings.timebase), Math.floor(duration / 2));

/** Lays fades over a value. They end at what it is there. */
export function withFades(sequence: Sequence, own: OwnValue, duration: number, fades: ClipFades, { quiet }: Fadeable): StoredParam {
  const fadedIn = fadeFrames(sequence, duration, fades.fadeIn);
  const out = duration - fadeFrames(sequence, duration, fades.fadeOut);
  if (fadedIn <= 0 && out >= duration) return own;
  const at = (time: number) => key(time, evalNumberParam(own, time));
  const between = typeof own === 'number' ? [] : own.keyframes;
  return animated([
    ...fadedIn > 0 ? [key(0, quiet), at(fadedIn)] : between.length ? [] : [at(0)],
    ...between.filter(({ time }) => (fadedIn <= 0 || time > fadedIn) && (out >= duration || time < out)),
    ...out < duration ? [at(out), key(duration, quiet)] : [],
  ], typeof own === 'number' ? own : own.value);
}

const NONE: Readonly<ClipFades> = { fadeIn: 0, fadeOut: 0 };

/** Seconds. */
export const getFades = (clip: Clip): ClipFades => clip.movriFades ?? { ...NONE };

export const isFaded = ({ movriFades }: Clip): boolean => !!movriFades && (movriFades.fadeIn > 0 || movriFades.fadeOut > 0);

/** The keyframes of what fades in a clip. */
export function fadeKeyframes(clip: Clip): readonly Keyframe[] {
  const { find, param } = fadeableOf(clip);
  return keysOf(find(clip)?.params[param]);
}

/** Without those at the beginning that change nothing: a cut leaves them before its clip. */
const fromFirstChange = (keys: readonly Keyframe[]): readonly Keyframe[] =>
  keys.slice(Math.max(0, keys.findIndex(({ value }, i) => keys[i + 1]?.value !== value)));

/** Changes a clip while its fades are taken off, and lays them on again at its new length. */
export function underFades(sequence: Sequence, clip: Clip, change: () => void): void {
  const fadeable = fadeableOf(clip);
  const rewrite = (valueOf: (stored: StoredParam | undefined) => StoredParam) => {
    const instance = isFaded(clip) && fadeable.find(clip);
    if (instance) instance.params[fadeable.param] = valueOf(instance.params[fadeable.param]);
  };
  rewrite((stored) => withoutFades(stored, getFades(clip), fadeable));
  change();
  rewrite((own) => withFades(sequence, withoutFades(own, NONE, fadeable), clip.duration, getFades(clip), fadeable));
}

/** The fades that lie over a clip: others than it was given, or none, where somebody has changed their keyframes by hand since. */
export function presentFades(sequence: Sequence, clip: Clip): ClipFades {
  const fadeable = fadeableOf(clip);
  const stored = fadeable.find(clip)?.params[fadeable.param];
  const keys = keysOf(stored);
  const [first, last] = [keys[0], keys.at(-1)];
  const isLaid = (fades: ClipFades, duration: number) =>
    isSame(fromFirstChange(keys), fromFirstChange(keysOf(withFades(sequence, withoutFades(stored, fades, fadeable), duration, fades, fadeable))));
  const given = getFades(clip);
  if (isLaid(given, clip.duration)) return given;
  // The clip has become longer or shorter since. What a cut left of a fade goes on in the next clip, and stays as it is.
  if (last && isLaid(given, given.fadeOut > 0 ? last.time : Infinity)) {
    const isWhole = [given.fadeIn, given.fadeOut].every((seconds) => 2 * secondsToFrames(seconds, sequence.settings.timebase) <= clip.duration);
    return isWhole || (given.fadeIn > 0 && given.fadeOut > 0) ? given : { ...NONE };
  }
  const { num, den } = sequence.settings.timebase;
  const seen = {
    fadeIn: first?.time === 0 && first.value === fadeable.quiet ? (keys[1]?.time ?? 0) * den / num : 0,
    fadeOut: last?.time === clip.duration && last.value === fadeable.quiet ? (last.time - (keys.at(-2)?.time ?? last.time)) * den / num : 0,
  };
  return isLaid(seen, clip.duration) ? seen : { ...NONE };
}

/** Lets a clip have the fades that somebody gave it by hand. `now` is the clip as it reads, `clip` answers the one to change. */
export function keepFades(sequence: Sequence, now: Clip, clip: () => Clip): void {
  const fades = now.movriFades && presentFades(sequence, now);
  if (fades && !isSame(fades, now.movriFades)) clip().movriFades = fades;
}

/**
 * What a clip's faded parameter has to be at its present length. `before` are the fades that lie over it now. Nothing
 * when it is so already.
 */
function dueLevels(sequence: Sequence, clip: Clip, before: ClipFades): { value: StoredParam } | undefined {
  const fadeable = fadeableOf(clip);
  const instance = fadeable.find(clip);
  if (!instance && !isFaded(clip)) return undefined;
  const stored = instance?.params[fadeable.param];
  const value = withFades(sequence, withoutFades(stored, before, fadeable), clip.duration, getFades(clip), fadeable);
  return isSame(stored, value) ? undefined : { value };
}

function writeLevels(clip: Clip, due: { value: StoredParam } | undefined): void {
  const { make, param } = fadeableOf(clip);
  if (due) setParams(make(clip), { [param]: due.value });
}

/** Gives a clip other fades; those that it shares a link with keep theirs. */
export function setOwnFades(sequence: Sequence, clip: Clip, fades: ClipFades): void {
  const before = getFades(clip);
  clip.movriFades = { ...fades };
  writeLevels(clip, dueLevels(sequence, forReading(clip), before));
}

/** Which fades a cut left without being set: it went through them, or the whole takes more of its piece than one that is set may. */
function cutFades(clip: Clip): { isIn: boolean; isOut: boolean } {
  const keys = fadeKeyframes(clip);
  if (keys.length < 2) return { isIn: false, isOut: false };
  const { quiet } = fadeableOf(clip);
  const { fadeIn, fadeOut } = getFades(clip);
  const [first, last] = [keys[0]!, keys.at(-1)!];
  return {
    isIn: first.value === quiet && (first.time < 0 || (first.time === 0 && fadeIn === 0)),
    isOut: last.value === quiet && (last.time > clip.duration || (last.time === clip.duration && fadeOut === 0)),
  };
}

/** Takes off what a cut left of the fades that are set. */
function dropCutFades(clip: Clip, set: Partial<ClipFades>): void {
  const { find, param } = fadeableOf(clip);
  const instance = find(clip);
  const stored = instance?.params[param];
  const { isIn, isOut } = cutFades(clip);
  const [isCutIn, isCutOut] = [isIn && set.fadeIn !== undefined, isOut && set.fadeOut !== undefined];
  if (!instance || !isAnimatedParam(stored) || (!isCutIn && !isCutOut)) return;
  setParams(instance, { [param]: { ...stored, keyframes: stored.keyframes.slice(isCutIn ? 1 : 0, isCutOut ? -1 : undefined) } });
}

/**
 * Gives a clip that will reach from `start` to `end` in the film back the fades that a cut left and whose dark ends lie between: it would
 * be black beyond them. One that is whole goes along with its end. Whoever resizes the clip lays them on.
 */
export function regainFades(sequence: Sequence, clip: Clip, start: number, end: number): void {
  const { isIn, isOut } = cutFades(clip);
  if (!clip.movriFades || (!isIn && !isOut)) return;
  const keys = fadeKeyframes(clip);
  const { num, den } = sequence.settings.timebase;
  const isDue = (dark: Keyframe, bright: Keyframe, edge: number) => {
    // One that somebody eased would become even.
    if ([dark, bright].some(({ interpolation }) => interpolation !== 'linear')) return false;
    const isWhole = [dark, bright].every(({ time }) => time >= 0 && time <= clip.duration);
    const frame = clip.start + dark.time;
    return (frame > start && frame < end) || (isWhole && frame !== edge);
  };
  const regained = {
    ...isIn && isDue(keys[0]!, keys[1]!, start) && { fadeIn: (keys[1]!.time - keys[0]!.time) * den / num },
    ...isOut && isDue(keys.at(-1)!, keys.at(-2)!, end) && { fadeOut: (keys.at(-1)!.time - keys.at(-2)!.time) * den / num },
  };
  if (Object.keys(regained).length === 0) return;
  dropCutFades(clip, regained);
  clip.movriFades = { ...getFades(clip), ...regained };
}

/** Sets the fades of a clip and of those linked to it. Seconds. */
export function setFades(sequence: Sequence, clip: Clip, part: Partial<ClipFades>): void {
  const fades = { ...getFades(clip), ...part };
  for (const each of [clip, ...linked(sequence, clip)]) {
    dropCutFades(each, part);
    setOwnFades(sequence, each, fades);
  }
}

/** Fits a clip's fades to its present length. `now` is the clip as it reads, `clip` answers the one to change. */
export function fitFades(sequence: Sequence, now: Clip, clip: () => Clip): void {
  if (!isFaded(now)) return;
  const due = dueLevels(sequence, now, getFades(now));
  if (due) writeLevels(clip(), due);
}
