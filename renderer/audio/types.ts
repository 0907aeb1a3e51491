import type { StoredParam } from '../../src/core/model/animation';
import type { AutomationMode, Submix } from '../../src/core/model/sequence';

/** The unit that every stage of sound passes on: channels of one length, samples with full scale at ±1. */
export interface ChannelBuffer {
  channels: Float32Array[];
  /** Hz. */
  sampleRate: number;
}

export interface EffectChainEntry {
  /** The processing kind of the effect's definition. */
  dsp: string;
  /** Every parameter of the definition, with its keyframes. */
  params: Record<string, StoredParam>;
}

/**
 * The whole sound behind a part: the clip, with those beside it that were cut from it and still go on as one. Effects run
 * over all of it, whatever part is asked for.
 */
export interface ClipSpan {
  /** Samples between the span's start and the part's. */
  offsetSamples: number;
  lengthSamples: number;
  /** Seconds in the source at the span's first sample. From there it runs by the clip's speed and direction. */
  sourceStartSeconds: number;
  /** With a speed ramp: seconds in the source at every frame from the span's start to its end. */
  ramp?: Float64Array;
  /** It begins and ends as it was cut. Otherwise its effects hear it come and go, so that no echo repeats a click. */
  hasHardEdges?: boolean;
}

/** Where a clip begins or ends beside another sound, or none. */
export interface ClipEdge {
  side: 'start' | 'end';
  /** Samples from the part's start. */
  at: number;
  /** The linear gain of the clip's source there, from which or to which it passes in a moment: 0 is silence. */
  gain: number;
  /** One camera's sound gives way to another's inside the clip. */
  isInside?: boolean;
}

/** Channels of a source that a clip plays, counted through all its streams of sound. */
export interface SourceChannels {
  wanted: number[];
  /** Effects turn the four channels of a sound field into two. */
  isField?: boolean;
  /** Those of a surround sound are folded into two: where each is heard, see `surround.ts`. */
  speakers?: string;
}

/** The part of one clip that sounds in a range. */
export interface MixSource {
  clipId: string;
  itemId?: string;
  trackId: string;
  /** Absent for items without media. */
  path?: string;
  /** Its editing copy, which is heard where the file isn't there. */
  copy?: string;
  /** The clip plays another sequence. Whoever mixes gives it a path under which its sound is answered. */
  nestedSequenceId?: string;
  /** The only one of its cameras that is heard. Absent: all. */
  camera?: number;
  /** Where the part begins in the range. */
  offsetSamples: number;
  durationSamples: number;
  /** How much faster than the source's own time the clip runs. */
  speed: number;
  reverse: boolean;
  maintainPitch: boolean;
  gainDb: number;
  channelMap?: number[];
  /** dB at every frame of the part and at its end: all enabled volume effects together. */
  levelEnvelope?: Float32Array;
  /** Linear gain at every frame of the part and at its end. */
  transitionEnvelope?: Float32Array;
  edges: ClipEdge[];
  effects: EffectChainEntry[];
  channels: SourceChannels;
  clip: ClipSpan;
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
  /** dB at every frame of the range and at its end. */
  volumeEnvelope?: Float32Array;
  panEnvelope?: Float32Array;
  /** 1 is muted. */
  muteEnvelope?: Float32Array;
}

/** A submix with its effects as the mixer runs them. */
export interface MixSubmix extends Pick<Submix, 'id' | 'volumeDb' | 'pan' | 'muted' | 'outputId'> {
  inserts: EffectChainEntry[];
}

/** What sounds in a range of frames. */
export interface MixGraph {
  sampleRate: number;
  /** With fractions: 1601.6 at 48 kHz and 29.97 frames per second. */
  samplesPerFrame: number;
  startFrame: number;
  startSample: number;
  lengthSamples: number;
  sources: MixSource[];
  strips: MixStrip[];
  submixes: MixSubmix[];
  /** `isMono`: all its channels play the same. */
  master: { volumeDb: number; inserts: EffectChainEntry[]; isMono: boolean };
}

/** Samples of a file, wanted at some rate. */
export interface SoundRequest {
  path: string;
  /** Distinct channels, counted through all the file's streams of sound. */
  channels: number[];
  sampleRate: number;
  /** Counted from the file's time 0 at that rate, never negative. */
  startSample: number;
  length: number;
}

/**
 * Answers with one array for each wanted channel, to be kept by the asker. They may be shorter where the sound ends. A
 * channel that the file lacks is its first; a file without sound gives an empty list. Rejects when the sound can't be
 * read or decoded.
 */
export type ReadSound = (request: SoundRequest) => Promise<Float32Array[]>;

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
