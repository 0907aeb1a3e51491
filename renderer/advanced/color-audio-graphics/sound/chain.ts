import type { EffectInstance } from '../../../../src/core/model/effects';
import { newId } from '../../../../src/core/model/ids';
import { isDescription } from '../../../model/effects/effects';
import { NAMES } from '../../../model/effects/placeEffect';
import { CLEANING } from '../../../model/simple/cleanup';
import type { AmbienceSound, AudioType, DialogueSound, EssentialSoundState, MusicSound, SfxSound } from '../../core/state/sound';

/** Plain values by parameter. Those that are missing are as the effect's definition has them. */
export type Params = Readonly<Record<string, number | boolean | string>>;
type Link = readonly [effectId: string, params: Params];

/** Controls with an amount from 0 to 10. Every parameter follows the amount on a straight line. */
export const AMOUNT_EFFECTS = {
  reduceRumble: (amount: number): Link => ['highpass', { cutoff: 60 + amount * 8, q: 0.707, mode: 'highpass' }],
  deHum: (amount: number, frequency = 50): Link => ['dehummer', { frequency, reduction: amount * 10, harmonics: 4, q: 20 }],
  reduceNoise: (amount: number): Link => ['denoise', { amount: amount * 10, reduction: amount * 10, fftSize: 2048 }],
  reduceReverb: (amount: number): Link => ['dereverb', { amount: amount * 10, reduction: 50, fftSize: 2048 }],
  deEss: (amount: number): Link =>
    ['deesser', { mode: 'broadband', centerFrequency: 6500, bandwidth: 2500, threshold: -24, gain: amount * 10 }],
  dynamics: (amount: number): Link =>
    ['single-band-compressor', { threshold: -24 + amount * 0.5, ratio: 1.5 + amount * 0.35, attack: 8, release: 120, makeup: amount * 0.3, knee: 6 }],
};

/** What "Clean up dialogue" does where the control for it is off. */
const CLEAN_UP = {
  ...CLEANING, reduceRumble: ['highpass', { ...CLEANING.reduceRumble[1], mode: 'highpass' }],
} as const satisfies Record<string, Link>;

const FLAT_EQ = {
  hpEnabled: false, hpFreq: 80, lpEnabled: false, lpFreq: 16_000,
  band1Freq: 100, band1Gain: 0, band1Q: 1, band2Freq: 300, band2Gain: 0, band2Q: 1, band3Freq: 1000, band3Gain: 0, band3Q: 1,
  band4Freq: 3500, band4Gain: 0, band4Q: 1, band5Freq: 9000, band5Gain: 0, band5Q: 1, output: 0,
};

const within = (value: number, most: number): number => Math.min(most, Math.max(0, value));

/** `share`: how much of the preset is wanted, 0 to 1. */
const EQ_PRESETS: Readonly<Record<string, (share: number) => Partial<typeof FLAT_EQ>>> = {
  'Vocal Enhancer': (share) => ({ hpEnabled: true, hpFreq: 90, band2Gain: -2 * share, band3Gain: 2 * share, band4Gain: 3.5 * share }),
  'Vocal Presence': (share) => ({ band4Freq: 4000, band4Gain: 4 * share, band5Gain: 2 * share }),
  'Podcast Voice': (share) => ({ hpEnabled: true, hpFreq: 100, band1Gain: 2 * share, band2Gain: -3 * share, band4Gain: 3 * share }),
  'Boost Low End': (share) => ({ band1Freq: 90, band1Gain: 5 * share }),
  'Reduce Boominess': (share) => ({ band2Freq: 220, band2Gain: -6 * share, band2Q: 1.4 }),
  'Reduce Harshness': (share) => ({ band4Freq: 3200, band4Gain: -5 * share, band4Q: 1.6 }),
  'Reduce Rumble': (share) => ({ hpEnabled: true, hpFreq: 60 + 60 * share }),
};

/** `amount`: 0 to 10. */
export const eqPresetParams = (name: string, amount: number): Params => ({ ...FLAT_EQ, ...EQ_PRESETS[name]?.(within(amount, 10) / 10) });

/** `preDelay`: ms. */
const ROOMS: Readonly<Record<string, { size: number; decay: number; preDelay: number }>> = {
  'Small Room': { size: 25, decay: 25, preDelay: 8 },
  'Medium Room': { size: 45, decay: 40, preDelay: 14 },
  'Large Room': { size: 65, decay: 55, preDelay: 22 },
  Hall: { size: 80, decay: 70, preDelay: 35 },
  Plate: { size: 55, decay: 60, preDelay: 5 },
  Cathedral: { size: 95, decay: 85, preDelay: 45 },
  Outdoors: { size: 70, decay: 20, preDelay: 60 },
};

/** `amount`: percent of the sound that comes from the room. */
export function reverbPresetParams(name: string, amount: number): Params {
  const wet = within(amount, 100);
  return { ...(ROOMS[name] ?? ROOMS['Medium Room']), earlyReflections: 20, width: 100, highDamping: 50, lowDamping: 20, dry: 100 - wet, wet };
}

/** What makes the sound of presets that no control describes. */
export const PRESET_FILTERS: Readonly<Partial<Record<AudioType, Readonly<Record<string, readonly Link[]>>>>> = {
  dialogue: { 'Lo-Fi Telephone': [['bandpass', { center: 1000, q: 0.5, mode: 'bandpass' }], ['lowpass', { cutoff: 3400, q: 0.707 }]] },
  sfx: { Underwater: [['lowpass', { cutoff: 500, q: 0.707 }]] },
};
const presetFilters = (type: AudioType, preset = ''): readonly Link[] => PRESET_FILTERS[type]?.[preset] ?? [];

/** Links of the chain, or nothing while a control is off. */
const when = (enabled: boolean, ...links: Link[]): Link[] => (enabled ? links : []);

const reverb = ({ enabled, preset, amount }: DialogueSound['creative']['reverb']): Link[] =>
  when(enabled, ['studio-reverb', reverbPresetParams(preset, amount)]);
const volume = ({ enabled, level }: DialogueSound['clipVolume']): Link[] => when(enabled, ['amplify', { left: level, right: level, link: true }]);

function dialogueChain({ preset, repair, clarity, creative, clipVolume, mute }: DialogueSound): Link[] {
  const { reduceRumble, deHum, reduceNoise, reduceReverb, deEss } = repair;
  const { dynamics, eq, enhanceSpeech } = clarity;
  return [
    ...when(reduceRumble.enabled, AMOUNT_EFFECTS.reduceRumble(reduceRumble.amount)),
    ...when(deHum.enabled, AMOUNT_EFFECTS.deHum(deHum.amount, deHum.frequency)),
    ...when(reduceNoise.enabled, AMOUNT_EFFECTS.reduceNoise(reduceNoise.amount)),
    ...when(reduceReverb.enabled, AMOUNT_EFFECTS.reduceReverb(reduceReverb.amount)),
    ...when(deEss.enabled, AMOUNT_EFFECTS.deEss(deEss.amount)),
    ...when(
      enhanceSpeech.enabled,
      ...when(!reduceRumble.enabled, CLEAN_UP.reduceRumble), ...when(!deHum.enabled, CLEAN_UP.deHum), ...when(!reduceNoise.enabled, CLEAN_UP.reduceNoise),
      CLEAN_UP.enhance, ...when(!deEss.enabled, CLEAN_UP.deEss), ...when(!dynamics.enabled, CLEAN_UP.dynamics),
    ),
    ...when(eq.enabled, ['parametric-eq', eqPresetParams(eq.preset, eq.amount)]),
    ...presetFilters('dialogue', preset),
    ...when(dynamics.enabled, AMOUNT_EFFECTS.dynamics(dynamics.amount)),
    ...reverb(creative.reverb),
    ...volume(clipVolume),
    ...when(mute, ['mute-audio', { mute: true }]),
  ];
}

const musicChain = (sound: MusicSound): Link[] => volume(sound.volume);

const sfxChain = ({ preset, creative, pan, clipVolume }: SfxSound): Link[] => [
  ...presetFilters('sfx', preset), ...reverb(creative.reverb), ...when(pan.enabled, ['balance', { balance: pan.position }]), ...volume(clipVolume),
];

/** 100 % is the width that the sound has: the effect counts from there. */
const ambienceChain = ({ creative, stereoWidth: { enabled, width }, clipVolume }: AmbienceSound): Link[] =>
  [...when(enabled, ['stereo-expander', { centerChannel: 0, stereoExpand: width - 100 }]), ...reverb(creative.reverb), ...volume(clipVolume)];

function linksOf({ type, dialogue, music, sfx, ambience }: EssentialSoundState): Link[] {
  if (type === 'dialogue' && dialogue) return dialogueChain(dialogue);
  if (type === 'music' && music) return musicChain(music);
  if (type === 'sfx' && sfx) return sfxChain(sfx);
  return type === 'ambience' && ambience ? ambienceChain(ambience) : [];
}

/** The effects that make a clip sound as it was described. */
export const buildEssentialSoundChain = (state: EssentialSoundState): EffectInstance[] =>
  linksOf(state).map(([effectId, params]) => ({ id: newId('fx'), effectId, name: effectId, enabled: true, params: { ...params } }));

/** Whether an effect belongs to a description of this type. That of a voice takes over what the simple editor's cleaning made. */
export const isDescribed = (effect: EffectInstance, type: AudioType | null): boolean =>
  isDescription(effect) || (type === 'dialogue' && effect.name === NAMES.cleanup);
