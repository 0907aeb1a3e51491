import type { AutomationMode, Submix } from '../../src/core/model/sequence';
import type { StoredParam } from '../../src/core/model/animation';

/** The unit that every stage of sound passes on: channels of one length, samples with full scale at ±1. */
export interface ChannelBuffer {
  channels: Float32Array[];
  /** Hz. */
  sampleRate: number;
}

export interface EffectChainEntry {
  /** The processing kind of the effect's definition. */
  dsp: string;
  params: Record<string, StoredParam>;
}

/** The part of one clip that sounds in a range. */
export interface MixSource {
  clipId: string;
  itemId?: string;
  trackId: string;
  /** Absent for items without media. */
  path?: string;
  /** Where the part begins in the range. */
  offsetSamples: number;
  /** Where the part's sound begins in the media file. */
  sourceStartSeconds: number;
  durationSamples: number;
  speed: number;
  reverse: boolean;
  maintainPitch: boolean;
  gainDb: number;
  channelMap?: number[];
  /** dB, one value per frame of the part: all enabled volume effects together. */
  levelEnvelope?: Float32Array;
  /** Linear gain, one value per frame of the part. */
  transitionEnvelope?: Float32Array;
  effects: EffectChainEntry[];
}

export interface MixSend {
  submixId: string;
  /** dB. */
  level: number;
  pan: number;
  prefader: boolean;
}

export interface MixStrip {
  trackId: string;
  name: string;
  volumeDb: number;
  /** -100 to 100. */
  pan: number;
  muted: boolean;
  solo: boolean;
  automationMode: AutomationMode;
  inserts: EffectChainEntry[];
  sends: MixSend[];
  /** A submix; absent: the master. */
  outputId?: string;
  /** One value per frame of the range. */
  volumeEnvelope?: Float32Array;
  panEnvelope?: Float32Array;
  muteEnvelope?: Float32Array;
}

/** What sounds in a range of frames. */
export interface MixGraph {
  sampleRate: number;
  startSample: number;
  lengthSamples: number;
  sources: MixSource[];
  strips: MixStrip[];
  submixes: Submix[];
  master: { volumeDb: number; inserts: EffectChainEntry[] };
}

/** Loudness of a programme. What could not be measured, for want of sound or length, is minus infinity. */
export interface LoudnessReading {
  /** LUFS, quiet passages left out. */
  integrated: number;
  /** LUFS of the loudest 400 ms. */
  momentaryMax: number;
  /** LUFS of the loudest 3 s. */
  shortTermMax: number;
  /** LU between the quiet and the loud passages. */
  range: number;
  /** dBTP. */
  truePeak: number;
  /** LUFS every 100 ms, over the 400 ms that begin there. */
  momentary: number[];
  /** LUFS every 100 ms, over the 3 s that begin there. */
  shortTerm: number[];
}

/** What the meters show, by channel. Levels in dBFS. */
export interface MeterReading {
  peaks: number[];
  rms: number[];
  clipped: boolean[];
  valleys: number[];
  /** Of the last range that was measured. */
  loudness?: LoudnessReading;
}

export type LoudnessUnit = 'LUFS' | 'LKFS' | 'LU';

export interface LoudnessRadarSettings {
  /** LUFS. */
  targetLoudness: number;
  /** dBTP. */
  maxTruePeak: number;
  scale: 'ebu-9' | 'ebu-18';
  unit: LoudnessUnit;
  applyTo: string;
}
