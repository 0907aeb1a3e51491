import { t } from '../../../packages/app-core/i18n/translator';
import type { Rational } from '../time/rational';
import type { TimeDisplayFormat } from '../time/timecode';
import type { CaptionStyle } from './captions';
import type { Marker } from './clip';
import type { EffectInstance, EffectPreset } from './effects';
import type { Graphic, SavedTextStyle } from './graphics';
import { newId } from './ids';
import type { ColorLabel } from './labels';
import { DEFAULT_LABELS } from './labels';
import type { FieldOrder, MediaInfo } from './media';
import type { Sequence } from './sequence';

export type ItemKind =
  | 'bin' | 'search-bin' | 'media' | 'sequence' | 'subclip' | 'merged' | 'graphic' | 'captions' | 'offline'
  | 'adjustment-layer' | 'color-matte' | 'black-video' | 'transparent-video' | 'bars-tone' | 'counting-leader';

/** Overrides of the media's own facts. */
export interface ItemInterpretation {
  frameRate?: Rational;
  pixelAspect?: Rational;
  fieldOrder?: FieldOrder;
  alpha?: string;
  vrProjection?: 'none' | 'equirectangular';
  audioChannels?: 'mono' | 'stereo' | '5.1' | 'adaptive';
  startTimecode?: string;
  /** Source channels that new clips of the item play; absent: all in order. */
  channelMap?: number[];
}

/** An entry of the bin tree. Which fields it has depends on its kind. */
export interface ProjectItem {
  id: string;
  kind: ItemKind;
  name: string;
  /** Null for the root bin only. */
  parentId: string | null;
  createdAt: number;
  /** Bins: the items in order. */
  children?: string[];
  searchQuery?: string;
  media?: MediaInfo;
  frameRate?: Rational;
  /** Counted at `frameRate`. */
  durationFrames?: number;
  sequenceId?: string;
  sourceItemId?: string;
  /** Frames of the source. */
  subclipIn?: number;
  subclipOut?: number;
  subclipHardBoundaries?: boolean;
  /** What a person marked of it, in its own frames; the out point is the first one outside. Null or absent: not marked. */
  inPoint?: number | null;
  outPoint?: number | null;
  mergedFrom?: string[];
  graphicId?: string;
  /** Captions: the track of a sequence that holds them. */
  captionTrackId?: string;
  tapeName?: string;
  color?: string;
  /** Pixels of a picture that the program makes, such as a matte. Absent: it fills the frame. */
  width?: number;
  height?: number;
  label?: string;
  /** Stars, 0 to 5. */
  rating?: number;
  comment?: string;
  logNote?: string;
  scene?: string;
  shot?: string;
  description?: string;
  offline?: boolean;
  proxyPath?: string;
  /** The proxy lacks the sound that the media has, which is heard from there. */
  hasSilentProxy?: boolean;
  /** A proxy that somebody attached and whose disk is away: it takes its place again when it is back. */
  absentProxy?: string;
  interpret?: ItemInterpretation;
  /** Times in frames of the item. */
  markers?: Marker[];
  /** Applied to every use of the item. */
  masterEffects?: EffectInstance[];
}

export interface ScratchDisks {
  videoPreviews: string;
  audioPreviews: string;
  capturedVideo: string;
  capturedAudio: string;
  projectAutoSave: string;
  libraries: string;
  motionGraphicsTemplates: string;
}

export interface IngestSettings {
  enabled: boolean;
  mode: 'copy' | 'transcode' | 'proxy' | 'copy-and-proxy';
  primaryDestination: string;
  proxyPreset: string;
  transcodePreset: string;
  proxyDestination: string;
}

export interface LabelDefaults {
  media: string;
  sequence: string;
  bin: string;
  'adjustment-layer': string;
  'color-matte': string;
  graphic: string;
  audio: string;
}

export interface ProjectSettings {
  videoDisplayFormat: TimeDisplayFormat;
  audioDisplayFormat: TimeDisplayFormat;
  captureFormat: 'dv' | 'hdv';
  renderer: string;
  /** Absent: the preferences decide. */
  rendererOverride?: 'gpu' | 'software';
  scratchDisks: ScratchDisks;
  ingest: IngestSettings;
  labels: ColorLabel[];
  labelDefaults: LabelDefaults;
  displayTheProjectItemName: boolean;
}

export type ShapeId = '16:9' | '9:16' | '1:1' | '4:5';

/** The simple editor's mark on a project. */
export interface ProjectModeInfo {
  /** Absent: "16:9". */
  shape?: ShapeId | 'custom';
  mode?: 'simple' | 'advanced';
  /** How clips of another shape sit in the frame, once the person was asked. */
  fit?: 'fit' | 'blur' | 'fill';
  advancedEdited?: boolean;
  template?: string;
}

export interface Transcript {
  segments: unknown[];
}

/** The document of both editors and both processes: plain data that serialises as it stands. */
export interface Project {
  id: string;
  name: string;
  /** The file it was last saved to or opened from. */
  path: string | null;
  version: number;
  settings: ProjectSettings;
  items: Record<string, ProjectItem>;
  rootBinId: string;
  sequences: Record<string, Sequence>;
  graphics: Record<string, Graphic>;
  textStyles: Record<string, SavedTextStyle>;
  captionStyles: Record<string, CaptionStyle>;
  transcripts: Record<string, Transcript>;
  effectPresets: Record<string, EffectPreset>;
  activeSequenceId: string | null;
  /** Always false in a file. */
  dirty: boolean;
  createdAt: number;
  modifiedAt: number;
  saveDirectory?: string;
  movri?: ProjectModeInfo;
}

export function defaultScratchDisks(folder = '.'): ScratchDisks {
  return {
    videoPreviews: folder,
    audioPreviews: folder,
    capturedVideo: folder,
    capturedAudio: folder,
    projectAutoSave: folder,
    libraries: folder,
    motionGraphicsTemplates: folder,
  };
}

export function defaultProjectSettings(scratchFolder = '.'): ProjectSettings {
  return {
    videoDisplayFormat: 'timecode-nondrop',
    audioDisplayFormat: 'audio-samples',
    captureFormat: 'dv',
    renderer: 'gpu',
    scratchDisks: defaultScratchDisks(scratchFolder),
    ingest: {
      enabled: false,
      mode: 'copy',
      primaryDestination: scratchFolder,
      proxyPreset: 'proxy-h264-low',
      transcodePreset: 'prores-422-proxy',
      proxyDestination: scratchFolder,
    },
    labels: DEFAULT_LABELS.map((label) => ({ ...label })),
    labelDefaults: {
      media: 'violet',
      sequence: 'forest',
      bin: 'yellow',
      'adjustment-layer': 'blue',
      'color-matte': 'rose',
      graphic: 'magenta',
      audio: 'caribbean',
    },
    displayTheProjectItemName: true,
  };
}

export function createProject(name = t('Untitled'), scratchFolder = '.'): Project {
  const rootBinId = newId('bin');
  const id = newId('proj');
  const createdAt = Date.now();
  return {
    id,
    name,
    path: null,
    version: 1,
    settings: defaultProjectSettings(scratchFolder),
    items: { [rootBinId]: { id: rootBinId, kind: 'bin', name, parentId: null, children: [], createdAt } },
    rootBinId,
    sequences: {},
    graphics: {},
    textStyles: {},
    captionStyles: {},
    transcripts: {},
    effectPresets: {},
    activeSequenceId: null,
    dirty: false,
    createdAt,
    modifiedAt: createdAt,
  };
}
