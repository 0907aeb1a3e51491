import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalBoolParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { dropEffects } from '../effects/effects';
import type { OwnValue } from '../effects/fades';
import { fadeableOf, getFades, ownVolume, SILENCE, withFades, withoutFades } from '../effects/fades';
import { linked } from './clips';

/** The sounds that a setting of the clip acts on: itself, or a picture's own sound. */
export const audioOf = (sequence: Sequence, clip: Clip): Clip[] =>
  (clip.kind === 'audio' ? [clip] : linked(sequence, clip).filter(({ kind }) => kind === 'audio'));

const decibels = (percent: number): number => (percent > 0 ? Math.max(SILENCE, 20 * Math.log10(percent / 100)) : SILENCE);

/** The level without the fades over it. */
const levelOf = (clip: Clip): OwnValue => withoutFades(ownVolume(clip)?.params.level, getFades(clip), fadeableOf(clip));

/** A level where it is loudest: an animated one may begin in silence, as a fade does that was made by hand or cut through. */
const loudest = (own: OwnValue): number => (typeof own === 'number' ? own : Math.max(...own.keyframes.map(({ value }) => value)));

/** A clip's level where it is loudest, in dB and without the fades over it. */
export const loudestLevel = (clip: Clip): number => loudest(levelOf(clip));

/** A sound's volume in percent, 100 being unchanged. Of an animated one that where it is loudest. */
export function getVolume(clip: Clip): number {
  const level = loudestLevel(clip);
  return level <= SILENCE ? 0 : Math.round(10 ** (level / 20) * 100);
}

/** Changes a level as a whole: one that was animated keeps its ups and downs, also in silence. */
function movedLevel(own: OwnValue, level: number): OwnValue {
  if (typeof own === 'number') return level;
  const distance = level - loudest(own);
  const moved = (value: number) => value + distance;
  return { ...own, value: moved(own.value), keyframes: own.keyframes.map((each) => ({ ...each, value: moved(each.value) })) };
}

/** Sets the volume of the clip's sound in percent. 0 is silence. */
export function setVolume(sequence: Sequence, clip: Clip, percent: number): void {
  for (const sound of audioOf(sequence, clip)) {
    const fadeable = fadeableOf(sound);
    const level = movedLevel(levelOf(sound), decibels(percent));
    const { params } = fadeable.make(sound);
    params.level = withFades(sequence, level, sound.duration, getFades(sound), fadeable);
    params.movriPercent = percent;
  }
}

/** Whether an effect silences a sound, as the advanced editor mutes voices. */
const isMuting = ({ effectId, enabled, params }: EffectInstance): boolean => effectId === 'mute-audio' && enabled && evalBoolParam(params.mute, 0, true);

/** The sounds of a clip that its file has. The others are off, or the first one would be heard in place of each. */
function soundsThere(sequence: Sequence, clip: Clip): Clip[] {
  const sounds = audioOf(sequence, clip);
  const there = sounds.filter(({ lacksSound }) => !lacksSound);
  return there.length > 0 ? there : sounds;
}

export function setMuted(sequence: Sequence, clip: Clip, muted: boolean): void {
  for (const sound of soundsThere(sequence, clip)) {
    sound.enabled = !muted;
    if (!muted) dropEffects(sound, isMuting);
  }
}

export const isMuted = (sequence: Sequence, clip: Clip): boolean => soundsThere(sequence, clip).some(({ enabled, effects }) => !enabled || effects.some(isMuting));

/** Whether anything of a sound is heard, as far as its own settings go. */
export const isHeard = (sound: Clip): boolean => sound.enabled && !sound.effects.some(isMuting) && getVolume(sound) > 0;

/** Lets a picture and its sound go their own ways. The sound then counts as speech where it lies on a voice lane. */
export function detachAudio(sequence: Sequence, clip: Clip): void {
  for (const each of [clip, ...linked(sequence, clip)]) delete each.linkId;
}
