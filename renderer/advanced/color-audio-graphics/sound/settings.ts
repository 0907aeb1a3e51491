import { markMessage } from '../../../../packages/app-core/i18n/translator';
import { defaultDucking } from '../../core/commands/ducking';
import type { AmbienceSound, AudioType, DialogueSound, EssentialSoundState, MusicSound, SfxSound } from '../../core/state/sound';

/** Stored in English, as all names of presets; translated where they are shown. */
export const eqPresetNames = [
  markMessage('Vocal Enhancer'), markMessage('Vocal Presence'), markMessage('Podcast Voice'), markMessage('Boost Low End'),
  markMessage('Reduce Boominess'), markMessage('Reduce Harshness'), markMessage('Reduce Rumble'),
];

export const reverbPresetNames = [
  markMessage('Small Room'), markMessage('Medium Room'), markMessage('Large Room'), markMessage('Hall'), markMessage('Plate'),
  markMessage('Cathedral'), markMessage('Outdoors'),
];

const off = () => ({ enabled: false, amount: 5 });
const noReverb = (preset: string) => ({ reverb: { enabled: false, preset, amount: 20 } });
const atItsLevel = () => ({ enabled: false, level: 0 });

export const defaultDialogueSound = (): DialogueSound => ({
  loudnessAutoMatch: false,
  repair: { reduceNoise: off(), reduceRumble: off(), deHum: { ...off(), frequency: 50 }, deEss: off(), reduceReverb: off() },
  clarity: { dynamics: off(), eq: { enabled: false, preset: 'Vocal Enhancer', amount: 5 }, enhanceSpeech: { enabled: false } },
  creative: noReverb('Medium Room'),
  clipVolume: atItsLevel(),
  mute: false,
});

export const defaultMusicSound = (): MusicSound => ({
  loudnessAutoMatch: false, duration: { enabled: false, method: 'stretch', targetSeconds: 30 }, volume: atItsLevel(), ducking: defaultDucking(),
});

export const defaultSfxSound = (): SfxSound => ({
  loudnessAutoMatch: false, creative: noReverb('Small Room'), pan: { enabled: false, position: 0 }, clipVolume: atItsLevel(),
});

export const defaultAmbienceSound = (): AmbienceSound => ({
  loudnessAutoMatch: false, creative: noReverb('Large Room'), stereoWidth: { enabled: false, width: 100 }, clipVolume: atItsLevel(),
  ducking: defaultDucking(),
});

/** What a clip of a type begins with. */
export function defaultSound(type: AudioType | null): EssentialSoundState {
  switch (type) {
    case 'dialogue': return { type, dialogue: defaultDialogueSound() };
    case 'music': return { type, music: defaultMusicSound() };
    case 'sfx': return { type, sfx: defaultSfxSound() };
    case 'ambience': return { type, ambience: defaultAmbienceSound() };
    // Nothing in particular, or what a damaged file says.
    default: return { type: null };
  }
}
