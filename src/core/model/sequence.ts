/*
 * Describes a sequence, its tracks and its mixer as plain data, and builds new ones with their
 * defaults. `createSequence` takes finished settings, usually from `defaultSequenceSettings`, and
 * has `createTrack` make the tracks of each kind by index. Tracks and submixes name where their
 * sound goes by id instead of holding the target, so the data has no cycles there, and whoever
 * removes a submix must look after the ids that point to it.
 */
import type { Rational } from '../time/rational';
import { rational } from '../time/rational';
import type { TimeDisplayFormat } from '../time/timecode';
import type { Keyframe } from './animation';
import type { CaptionTrack } from './captions';
import type { Clip, Marker } from './clip';
import type { EffectInstance } from './effects';
import { newId } from './ids';
import type { FieldOrder } from './media';
import type { Transition } from './transitions';

export type WorkingColorSpace = 'rec709' | 'rec2020' | 'rec601' | 'linear';
export type ChannelLayout = 'stereo' | 'mono' | '5.1' | 'adaptive';
export type AutomationMode = 'off' | 'read' | 'latch' | 'touch' | 'write';

export interface SequenceVrSettings {
  projection: string;
  layout: string;
  horizontalCaptured: number;
  verticalCaptured: number;
}

export interface SequenceSettings {
  editingMode: string;
  /** Frames per second. */
  timebase: Rational;
  frameWidth: number;
  frameHeight: number;
  pixelAspect: Rational;
  fieldOrder: FieldOrder;
  displayFormat: TimeDisplayFormat;
  audioSampleRate: number;
  audioDisplayFormat: TimeDisplayFormat;
  previewFileFormat: string;
  previewCodec: string;
  previewWidth?: number;
  previewHeight?: number;
  maxBitDepth: boolean;
  maxRenderQuality: boolean;
  compositeInLinearColor: boolean;
  workingColorSpace: WorkingColorSpace;
  vr?: SequenceVrSettings;
}

export interface TrackSend {
  id: string;
  submixId: string;
  /** dB. */
  level: number;
  pan: number;
  prefader: boolean;
  enabled: boolean;
}

/** Automation keyframes by mixer parameter, at frames of the sequence. */
export type AutomationLanes = Record<string, Keyframe[]>;

/**
 * One type serves both kinds. `createTrack` gives the sound members to audio tracks only, so code
 * that handles either kind must expect them to be absent.
 */
export interface Track {
  id: string;
  kind: 'video' | 'audio';
  /**
   * Set from kind and index when the track is made, 'A3' for audio at index 2. It is stored text,
   * so a changed index doesn't alter it.
   */
  name: string;
  /** 0 is the first track of its kind. */
  index: number;
  targeted: boolean;
  locked: boolean;
  syncLock: boolean;
  muted: boolean;
  solo: boolean;
  hidden: boolean;
  /** Pixels. */
  height: number;
  /** Sorted by start. */
  clips: Clip[];
  /** Sorted by start. */
  transitions: Transition[];
  keyframeView?: string;
  // Audio tracks only:
  channelLayout?: ChannelLayout;
  volumeDb?: number;
  /** -100 to 100. */
  pan?: number;
  recordArm?: boolean;
  automationMode?: AutomationMode;
  /** Slots; an empty one is null after saving. */
  inserts?: (EffectInstance | null | undefined)[];
  sends?: (TrackSend | null | undefined)[];
  /** A submix; null or absent: the master. */
  outputId?: string | null;
  keyframes?: AutomationLanes;
}

/**
 * Mixes like an audio track but has no clips. Its slots and output are required here, though a
 * single slot may still be empty.
 */
export interface Submix {
  id: string;
  name: string;
  channelLayout: ChannelLayout;
  volumeDb: number;
  pan: number;
  muted: boolean;
  solo: boolean;
  inserts: (EffectInstance | null | undefined)[];
  sends: (TrackSend | null | undefined)[];
  outputId: string | null;
  automationMode: AutomationMode;
  keyframes?: AutomationLanes;
}

/**
 * The end of the signal path, hence neither sends nor an output of its own.
 */
export interface MasterBus {
  id: string;
  channelLayout: ChannelLayout;
  volumeDb: number;
  inserts: (EffectInstance | null | undefined)[];
  automationMode: AutomationMode;
  keyframes: AutomationLanes;
  soloInPlace?: boolean;
}

export interface SequenceDisplay {
  videoThumbnails: string;
  audioWaveform: boolean;
  videoNames: boolean;
  audioNames: boolean;
  videoKeyframes: boolean;
  audioKeyframes: boolean;
  throughEditsAsDotted: boolean;
}

/** A range that was rendered to a file; valid while its content still has the same hash. */
export interface RenderedRange {
  /**
   * Inclusive, so the length is `end - start`: 10 and 20 cover 10.
   */
  start: number;
  /** Exclusive. */
  end: number;
  file: string;
  hash?: string;
}

export interface Sequence {
  id: string;
  name: string;
  settings: SequenceSettings;
  /** V1 first, drawn lowest. */
  videoTracks: Track[];
  audioTracks: Track[];
  master: MasterBus;
  submixes: Submix[];
  markers: Marker[];
  playhead: number;
  /**
   * Null means not marked. Compare with null, as 0 is a valid mark that a plain truth test would
   * take for none.
   */
  inPoint: number | null;
  outPoint: number | null;
  snap: boolean;
  linkedSelection: boolean;
  display: SequenceDisplay;
  zoom: number;
  scroll: number;
  captionTracks: CaptionTrack[];
  renderedRanges: RenderedRange[];
  /** Markers move with ripple edits. */
  rippleMarkers?: boolean;
  workAreaStart?: number;
  workAreaEnd?: number;
  /** A multi-camera source sequence: its own id. */
  multicamSourceId?: string;
  /** Of its cameras only the one that is seen is heard. */
  switchesSound?: boolean;
  splitMarks?: { videoIn?: number; videoOut?: number; audioIn?: number; audioOut?: number };
}

/**
 * Overrides are spread last and one level deep: a given `timebase` replaces the whole default, and
 * a member given as undefined wipes its default out. Objects in the overrides are taken over as
 * they are, not copied.
 */
export function defaultSequenceSettings(overrides: Partial<SequenceSettings> = {}): SequenceSettings {
  return {
    editingMode: 'custom',
    timebase: rational(25),
    frameWidth: 1920,
    frameHeight: 1080,
    pixelAspect: rational(1),
    fieldOrder: 'progressive',
    displayFormat: 'timecode-nondrop',
    audioSampleRate: 48_000,
    audioDisplayFormat: 'audio-samples',
    previewFileFormat: 'QuickTime',
    previewCodec: 'ProRes 422',
    maxBitDepth: false,
    maxRenderQuality: false,
    compositeInLinearColor: false,
    workingColorSpace: 'rec709',
    ...overrides,
  };
}

/**
 * Lays three layers over each other: what both kinds have, what only sound needs, then `fields`.
 * The last one wins, so callers can replace even the id or the name. Lists in `fields` are used as
 * given, so a copied track needs its own `clips` list or both tracks will change together.
 */
export function createTrack(kind: 'video' | 'audio', index: number, fields: Partial<Track> = {}): Track {
  const track: Track = {
    id: newId(kind === 'video' ? 'v' : 'a'),
    kind,
    name: `${kind === 'video' ? 'V' : 'A'}${index + 1}`,
    index,
    targeted: index === 0,
    locked: false,
    syncLock: true,
    muted: false,
    solo: false,
    hidden: false,
    height: kind === 'video' ? 60 : 44,
    clips: [],
    transitions: [],
  };
  // Created anew in each call, so no two tracks share a list of inserts or a record of keyframes.
  const sound: Partial<Track> = kind === 'video' ? {} : {
    channelLayout: 'stereo',
    volumeDb: 0,
    pan: 0,
    recordArm: false,
    automationMode: 'read',
    inserts: [],
    sends: [],
    outputId: null,
    keyframes: {},
  };
  return { ...track, ...sound, ...fields };
}

/**
 * A count of 0 gives an empty list, and of each kind only the first track is targeted. The
 * settings object is kept, not copied: two sequences made with the same one would change together,
 * so pass a fresh one for each.
 */
export function createSequence(name: string, settings: SequenceSettings, videoTracks = 3, audioTracks = 3): Sequence {
  return {
    id: newId('seq'),
    name,
    settings,
    videoTracks: Array.from({ length: videoTracks }, (_, index) => createTrack('video', index)),
    audioTracks: Array.from({ length: audioTracks }, (_, index) => createTrack('audio', index)),
    master: {
      id: newId('master'), channelLayout: 'stereo', volumeDb: 0, inserts: [], automationMode: 'read', keyframes: {},
    },
    submixes: [],
    markers: [],
    playhead: 0,
    inPoint: null,
    outPoint: null,
    snap: true,
    linkedSelection: true,
    display: {
      videoThumbnails: 'head-and-tail',
      audioWaveform: true,
      videoNames: true,
      audioNames: true,
      videoKeyframes: true,
      audioKeyframes: true,
      throughEditsAsDotted: true,
    },
    zoom: 1,
    scroll: 0,
    captionTracks: [],
    renderedRanges: [],
  };
}
