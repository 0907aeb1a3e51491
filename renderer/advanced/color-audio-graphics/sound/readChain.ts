import type { Clip } from '../../../../src/core/model/clip';
import { evalParam } from '../../../../src/core/model/keyframes';
import type { AudioType, EssentialSoundState } from '../../core/state/sound';
import type { Params } from './chain';
import { AMOUNT_EFFECTS, CLEAN_UP, eqPresetParams, isDescribed, reverbPresetParams } from './chain';
import { isDucked } from './ducking';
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
  return presets
    .map((preset) => ({ preset, amount: amountOf(made, (amount) => make(preset, amount), most) }))
    .find(({ preset, amount }) => isEqual(make(preset, amount), made));
}

/**
 * The settings of a type as the effects that a clip has from an earlier description say them: after a project was opened, or a
 * clip was split or pasted, nothing else remembers.
 */
export function readSound(type: AudioType | null, clip: Pick<Clip, 'effects'>): EssentialSoundState {
  const state = defaultSound(type);
  const { effects } = clip;
  const described = effects.filter((effect) => effect.enabled && isDescribed(effect));
  const made = (effectId: string): Params | undefined => {
    const found = described.find((effect) => effect.effectId === effectId);
    return found && Object.fromEntries(Object.entries(found.params).map(([id, stored]) => [id, evalParam(stored) as Params[string]]));
  };
  const { dialogue, sfx, ambience, music } = state;

  if (music) music.ducking.enabled = isDucked(clip);

  const level = made('amplify')?.left;
  const volume = (dialogue ?? sfx ?? ambience)?.clipVolume ?? music?.volume;
  if (volume && typeof level === 'number') Object.assign(volume, { enabled: true, level });

  const room = made('studio-reverb');
  const reverb = (dialogue ?? sfx ?? ambience)?.creative.reverb;
  if (room && reverb) Object.assign(reverb, presetOf(room, reverbPresetParams, reverbPresetNames, 100), { enabled: true });

  const position = made('balance')?.balance;
  if (sfx && typeof position === 'number') sfx.pan = { enabled: true, position };
  const expansion = made('stereo-expander')?.stereoExpand;
  if (ambience && typeof expansion === 'number') ambience.stereoWidth = { enabled: true, width: expansion + 100 };
  if (!dialogue) return state;

  const { repair, clarity } = dialogue;
  clarity.enhanceSpeech.enabled = made('vocal-enhancer') !== undefined;
  const controls = { ...repair, dynamics: clarity.dynamics };
  for (const [name, make] of Object.entries(AMOUNT_EFFECTS) as [keyof typeof controls, (amount: number) => readonly [string, Params]][]) {
    const params = made(make(0)[0]);
    const cleaned = clarity.enhanceSpeech.enabled && name in CLEAN_UP ? CLEAN_UP[name as keyof typeof CLEAN_UP][1] : undefined;
    if (!params || (cleaned && isEqual(cleaned, params))) continue;
    Object.assign(controls[name], { enabled: true, amount: amountOf(params, (amount) => make(amount)[1], 10) });
  }
  if (made('dehummer')?.frequency === 60) repair.deHum.frequency = 60;
  const equaliser = made('parametric-eq');
  if (equaliser) Object.assign(clarity.eq, presetOf(equaliser, eqPresetParams, eqPresetNames, 10), { enabled: true });
  dialogue.mute = made('mute-audio') !== undefined;
  return state;
}
