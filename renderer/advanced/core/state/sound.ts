import type { AudioType } from '../../../../src/core/model/clip';

/** dB. The foot of a fader is as far down as that of its meter, so that both share one scale. */
export const [FADER_MIN, FADER_MAX] = [-60, 6];

export type { AudioType };

/** Lowers a sound under others. */
export interface DuckingSettings {
  enabled: boolean;
  duckAgainst: AudioType[];
  /** Tenths of a second that a gap between the other sounds may last, 0 to 10. */
  sensitivity: number;
  /** dB, -60 to 0. */
  duckAmount: number;
  fades: number;
  fadeDurationMs: number;
}

/** `amount`: 0 to 10. */
interface Amount {
  enabled: boolean;
  amount: number;
}

/** `amount`: percent. */
interface ReverbSettings extends Amount {
  preset: string;
}

/** dB. */
interface ClipVolume {
  enabled: boolean;
  level: number;
}

interface Described {
  loudnessAutoMatch: boolean;
  /** A preset's English name; empty or absent for none. */
  preset?: string;
}

export interface DialogueSound extends Described {
  repair: {
    reduceNoise: Amount;
    reduceRumble: Amount;
    /** Hz. */
    deHum: Amount & { frequency: 50 | 60 };
    deEss: Amount;
    reduceReverb: Amount;
  };
  clarity: { dynamics: Amount; eq: Amount & { preset: string }; enhanceSpeech: { enabled: boolean } };
  creative: { reverb: ReverbSettings };
  clipVolume: ClipVolume;
  mute: boolean;
}

export interface MusicSound extends Described {
  duration: { enabled: boolean; method: 'stretch' | 'remix'; targetSeconds: number };
  volume: ClipVolume;
  ducking: DuckingSettings;
}

export interface SfxSound extends Described {
  creative: { reverb: ReverbSettings };
  /** -100 is left. */
  pan: { enabled: boolean; position: number };
  clipVolume: ClipVolume;
}

export interface AmbienceSound extends Described {
  creative: { reverb: ReverbSettings };
  /** Percent. */
  stereoWidth: { enabled: boolean; width: number };
  clipVolume: ClipVolume;
  ducking: DuckingSettings;
}

/** What a person said of a clip's sound. The clip's type and the effects made of it are saved, this isn't. */
export interface EssentialSoundState {
  type: AudioType | null;
  dialogue?: DialogueSound;
  music?: MusicSound;
  sfx?: SfxSound;
  ambience?: AmbienceSound;
}
