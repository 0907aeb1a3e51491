import { markMessage } from '../../../../packages/app-core/i18n/translator';
import type { AmbienceSound, DialogueSound, MusicSound, SfxSound } from '../../core/state/sound';
import { defaultAmbienceSound, defaultDialogueSound, defaultMusicSound, defaultSfxSound } from './settings';

/** A room or a curve, and how much of it. */
type Share = readonly [preset: string, amount: number];

/** Controls that are on, with their amounts. All others of the panel's sections for repair, clarity and character are off. */
interface VoicePreset {
  name: string;
  reduceNoise?: number;
  reduceRumble?: number;
  deHum?: number;
  deEss?: number;
  dynamics?: number;
  eq?: Share;
  reverb?: Share;
}

export const dialoguePresets: readonly VoicePreset[] = [
  { name: markMessage('Balanced Male Voice'), reduceRumble: 3, dynamics: 4, eq: ['Podcast Voice', 5] },
  { name: markMessage('Balanced Female Voice'), reduceRumble: 5, deEss: 4, dynamics: 4, eq: ['Vocal Enhancer', 5] },
  { name: markMessage('Clean Up Noisy Dialogue'), reduceNoise: 4, reduceRumble: 5, deHum: 3.5 },
  { name: markMessage('Podcast Voice'), reduceRumble: 4, deEss: 3, dynamics: 6, eq: ['Podcast Voice', 8] },
  { name: markMessage('Clear and Smooth'), deEss: 5, dynamics: 3, eq: ['Vocal Presence', 4] },
  { name: markMessage('Dialogue in a Large Room'), reverb: ['Large Room', 30] },
  { name: markMessage('Dialogue in a Small Room'), reverb: ['Small Room', 30] },
  { name: markMessage('Lo-Fi Telephone'), reduceRumble: 10, dynamics: 10, eq: ['Reduce Boominess', 10] },
  { name: markMessage('Podcast Voice (Vintage)'), deEss: 6, dynamics: 8, eq: ['Boost Low End', 6], reverb: ['Plate', 8] },
];

/** `level`: dB. */
export const musicPresets: readonly { name: string; level?: number; isDucked?: boolean }[] = [
  { name: markMessage('Balanced Background Music'), level: -12 },
  { name: markMessage('Duck Music Under Dialogue'), isDucked: true },
  { name: markMessage('Music in a Large Room'), level: -9 },
  { name: markMessage('Music in a Small Room'), level: -6 },
];

export const sfxPresets: readonly { name: string; reverb: Share }[] = [
  { name: markMessage('Distant'), reverb: ['Outdoors', 75] },
  { name: markMessage('From Behind'), reverb: ['Small Room', 60] },
  { name: markMessage('In a Large Room'), reverb: ['Large Room', 40] },
  { name: markMessage('In a Small Room'), reverb: ['Small Room', 30] },
  { name: markMessage('Outdoors'), reverb: ['Outdoors', 25] },
  { name: markMessage('Underwater'), reverb: ['Cathedral', 95] },
];

/** `width`: percent. */
export const ambiencePresets: readonly { name: string; reverb: Share; width?: number }[] = [
  { name: markMessage('Distant'), reverb: ['Outdoors', 70], width: 60 },
  { name: markMessage('In a Large Room'), reverb: ['Large Room', 40] },
  { name: markMessage('In a Small Room'), reverb: ['Small Room', 35], width: 70 },
  { name: markMessage('Outdoors'), reverb: ['Outdoors', 25], width: 140 },
  { name: markMessage('Wide and Immersive'), reverb: ['Hall', 25], width: 180 },
];

const byName = <Preset extends { name: string }>(presets: readonly Preset[], name: string): Preset | undefined => presets.find((preset) => preset.name === name);

function turnOn(control: { enabled: boolean; amount: number; preset?: string }, setting: number | Share | undefined): void {
  if (setting === undefined) return;
  control.enabled = true;
  if (typeof setting === 'number') control.amount = setting;
  else [control.preset, control.amount] = setting;
}

/*
 * A preset sets the controls that give a sound its character, all of them, so that one follows another cleanly; no preset
 * turns them off. A clip's volume and muting stay as they are.
 */

export function withDialoguePreset(sound: DialogueSound, name: string): DialogueSound {
  const { repair, clarity, creative } = defaultDialogueSound();
  const preset = byName(dialoguePresets, name);
  for (const control of ['reduceNoise', 'reduceRumble', 'deHum', 'deEss'] as const) turnOn(repair[control], preset?.[control]);
  for (const control of ['dynamics', 'eq'] as const) turnOn(clarity[control], preset?.[control]);
  turnOn(creative.reverb, preset?.reverb);
  return { ...sound, preset: name, repair, clarity, creative };
}

/** A level that Auto-Match or a person has set stays where the preset has none; that of the preset before goes. */
export function withMusicPreset(sound: MusicSound, name: string): MusicSound {
  const { level, isDucked = false } = byName(musicPresets, name) ?? {};
  const isOwn = sound.volume.level !== byName(musicPresets, sound.preset ?? '')?.level;
  const volume = level !== undefined ? { enabled: true, level } : isOwn ? sound.volume : defaultMusicSound().volume;
  return { ...sound, preset: name, volume, ducking: { ...sound.ducking, enabled: isDucked } };
}

export function withSfxPreset(sound: SfxSound, name: string): SfxSound {
  const { creative } = defaultSfxSound();
  turnOn(creative.reverb, byName(sfxPresets, name)?.reverb);
  return { ...sound, preset: name, creative };
}

export function withAmbiencePreset(sound: AmbienceSound, name: string): AmbienceSound {
  const { creative, stereoWidth } = defaultAmbienceSound();
  const preset = byName(ambiencePresets, name);
  turnOn(creative.reverb, preset?.reverb);
  return { ...sound, preset: name, creative, stereoWidth: preset?.width === undefined ? stereoWidth : { enabled: true, width: preset.width } };
}
