import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { evalParam } from '../../../../src/core/model/keyframes';
import { CLEANING } from '../../../model/simple/cleanup';
import { applyEdit } from '../../../model/store/edit';
import { isSame } from '../../../model/store/isSame';
import { duckingOf } from '../../core/commands/ducking';
import type { AudioType, DialogueSound, DuckingSettings, EssentialSoundState } from '../../core/state/sound';
import type { Params } from './chain';
import { AMOUNT_EFFECTS, buildEssentialSoundChain, eqPresetParams, isDescribed, PRESET_FILTERS, reverbPresetParams } from './chain';
import { defaultSound, eqPresetNames, reverbPresetNames } from './settings';

const ROUNDING = 1e-6;
const isEqual = (a: Params, b: Params): boolean => Object.keys(a).every((id) => (
  typeof a[id] === 'number' && typeof b[id] === 'number' ? Math.abs(a[id] - b[id]) < ROUNDING : a[id] === b[id]));

/** The amount from 0 to `most` that parameters were made with. They follow it on straight lines, so any one that moves tells. */
function amountOf(made: Params, make: (amount: number) => Params, most: number): number {
  const [none, full] = [make(0), make(most)];
  const id = Object.keys(full).find((key) => full[key] !== none[key])!;
  const [value, from, to] = [made[id], none[id], full[id]].map(Number) as [number, number, number];
  return Number(((value - from) / (to - from) * most).toFixed(3));
}

/** The preset and the amount that parameters were made with; nothing when somebody has changed them since. */
function presetOf(made: Params, make: (preset: string, amount: number) => Params, presets: readonly string[], most: number) {
  const found = presets
    .map((preset) => ({ preset, amount: amountOf(made, (amount) => make(preset, amount), most) }))
    .filter(({ preset, amount }) => isEqual(make(preset, amount), made));
  // Nothing of one preset can be the same as something of another.
  return found.find(({ amount }) => amount > 0) ?? found[0];
}

type DescribedClip = Pick<Clip, 'effects'>;

/** The plain values of the effect of a kind that a description made; nothing while it is off. */
type Made = (effectId: string) => Params | undefined;

function madeOf({ effects }: DescribedClip, type: AudioType | null): Made {
  const described = effects.filter((effect) => effect.enabled && isDescribed(effect, type));
  return (effectId) => {
    const found = described.find((effect) => effect.effectId === effectId);
    return found && Object.fromEntries(Object.entries(found.params).map(([id, stored]) => [id, evalParam(stored) as Params[string]]));
  };
}

/** Turns a control on with what was found, or off: its settings then wait for the next time. */
const turn = <Control extends { enabled: boolean }>(control: Control | undefined, found: Partial<Control> | undefined): void => {
  if (control) Object.assign(control, found, { enabled: found !== undefined });
};

/** The level of a sound, whatever its type. */
export const volumeOf = ({ dialogue, music, sfx, ambience }: EssentialSoundState) => (dialogue ?? sfx ?? ambience)?.clipVolume ?? music?.volume;

/** A preset with filters of its own is chosen for as long as they are there. */
function readPreset(type: AudioType, sound: { preset?: string }, made: Made): void {
  const filters = PRESET_FILTERS[type] ?? {};
  const found = Object.keys(filters).find((name) => filters[name]!.every(([effectId, params]) => isEqual(params, made(effectId) ?? {})));
  if (found || filters[sound.preset ?? '']) sound.preset = found;
}

function readDialogue(sound: DialogueSound, made: Made): void {
  const { repair, clarity } = sound;
  const isCleaned = made('vocal-enhancer') !== undefined;
  clarity.enhanceSpeech.enabled = isCleaned;
  const controls = { ...repair, dynamics: clarity.dynamics };
  for (const name of Object.keys(AMOUNT_EFFECTS) as (keyof typeof AMOUNT_EFFECTS)[]) {
    const make = (amount: number) => AMOUNT_EFFECTS[name](amount)[1];
    const params = made(AMOUNT_EFFECTS[name](0)[0]);
    const byCleaning = isCleaned && name !== 'reduceReverb' && params && isEqual(CLEANING[name][1], params);
    turn(controls[name], params && !byCleaning ? { amount: amountOf(params, make, 10) } : undefined);
  }
  const frequency = made('dehummer')?.frequency;
  if (repair.deHum.enabled && (frequency === 50 || frequency === 60)) repair.deHum.frequency = frequency;
  const equaliser = made('parametric-eq');
  turn(clarity.eq, equaliser && { ...presetOf(equaliser, eqPresetParams, eqPresetNames, 10) });
  sound.mute = made('mute-audio') !== undefined;
}

/**
 * The settings of a type as the effects that a clip has from a description say them: after a project was opened, or a clip
 * was split or pasted, nothing else remembers. `known`: what was said before, for what effects can't tell.
 */
export function readSound(type: AudioType | null, clip: DescribedClip, known = defaultSound(type)): EssentialSoundState {
  const made = madeOf(clip, type);
  return applyEdit(known, (sound) => {
    const { dialogue, music, sfx, ambience } = sound;
    const spatial = dialogue ?? sfx ?? ambience;
    const level = made('amplify')?.left;
    turn(volumeOf(sound), typeof level === 'number' ? { level } : undefined);
    const room = made('studio-reverb');
    turn(spatial?.creative.reverb, room && { ...presetOf(room, reverbPresetParams, reverbPresetNames, 100) });
    const position = made('balance')?.balance;
    turn(sfx?.pan, typeof position === 'number' ? { position } : undefined);
    const expansion = made('stereo-expander')?.stereoExpand;
    turn(ambience?.stereoWidth, typeof expansion === 'number' ? { width: expansion + 100 } : undefined);
    if (type && (dialogue ?? sfx)) readPreset(type, (dialogue ?? sfx)!, made);
    if (dialogue) readDialogue(dialogue, made);
    const ducked = music ?? ambience;
    if (ducked) ducked.ducking = duckingOf(clip) ?? { ...ducked.ducking, enabled: false };
  })!;
}

const written = (effects: readonly EffectInstance[]): string => JSON.stringify(effects.map(({ effectId, enabled, params }) => [effectId, enabled, params]));

/** Whether a clip makes room for others as these settings say, or for none. */
export const isDuckedSo = (clip: Pick<Clip, 'effects'>, ducking: DuckingSettings): boolean => isSame(ducking, duckingOf(clip) ?? { ...ducking, enabled: false });

/**
 * How a clip's sound is described. `said` counts as far as it still holds: steps may have been undone, and effects changed
 * elsewhere. Without it, as after a split, the effects tell.
 */
export function currentSound(clip: Pick<Clip, 'effects' | 'movriSound'>, said?: EssentialSoundState): EssentialSoundState {
  const { movriSound: type = null } = clip;
  if (said?.type !== type) return readSound(type, clip);
  const isHeard = written(clip.effects.filter((effect) => isDescribed(effect, type))) === written(buildEssentialSoundChain(said));
  const ducking = (said.music ?? said.ambience)?.ducking;
  return isHeard && (!ducking || isDuckedSo(clip, ducking)) ? said : readSound(type, clip, said);
}
