import type { FieldOrder } from '../model/media';
import type { WorkingColorSpace } from '../model/sequence';
import type { Rational } from '../time/rational';
import { rational } from '../time/rational';

/** Drawn over or applied to the whole export. Sizes, opacities and intensities are percent. */
export interface ExportEffects {
  /** `lookFile`: a `.cube` file, or the id or name of a built-in look. */
  ruzudodLook?: { enabled: boolean; lookFile: string; intensity: number };
  sdrConform?: { enabled: boolean; brightness: number; contrast: number; softness: number };
  /** Positions are stored in English, such as "Bottom Center". */
  timecodeOverlay?: { enabled: boolean; position: string; size: number; opacity: number; source: string };
  nameOverlay?: { enabled: boolean; text: string; prefix?: string; position: string; size: number; opacity: number };
  /** Offsets in pixels from the edges that its position names. */
  imageOverlay?: {
    enabled: boolean; path: string; position: string; offsetX: number; offsetY: number; size: number; opacity: number;
  };
  loudnessNormalization?: { enabled: boolean; targetLufs: number; truePeakDb: number };
}

/** The complete description of one export of the advanced editor. */
export interface ExportSettings {
  /** Id of an export format. */
  format: string;
  presetId?: string;
  outputPath: string;
  exportVideo: boolean;
  width: number;
  height: number;
  frameRate: Rational;
  fieldOrder: FieldOrder;
  pixelAspect: Rational;
  profile?: string;
  level?: string;
  pixelFormat: string;
  bitrateMode: 'VBR, 1 pass' | 'VBR, 2 pass' | 'CBR' | 'CQ';
  targetBitrateMbps: number;
  maximumBitrateMbps: number;
  /** 0 is the best, 51 the worst. */
  quality: number;
  /** Frames. */
  keyframeDistance: number;
  closedGop: boolean;
  renderAtMaximumDepth: boolean;
  useMaximumRenderQuality: boolean;
  muxer?: string;
  exportAudio: boolean;
  audioCodec?: string;
  audioSampleRate: number;
  audioChannels: number;
  audioBitrateKbps: number;
  /** 32 is floating point. */
  audioBitDepth: number;
  sourceRange: 'entire-sequence' | 'sequence-in-out' | 'work-area' | 'custom';
  customStartFrame?: number;
  customEndFrame?: number;
  scaleMode: 'scale-to-fit' | 'scale-to-fill' | 'stretch-to-fill' | 'scale-to-fit-with-black';
  /** Pixels taken from each edge. */
  crop?: { left: number; top: number; right: number; bottom: number };
  /** Absent: "rec709". */
  colorSpace?: WorkingColorSpace;
  effects: ExportEffects;
  /** `format`: a caption file format; "srt" without one. */
  /** `language`: of embedded captions, as films name it. */
  captions: { mode: 'none' | 'burn-in' | 'sidecar' | 'embed'; format?: string; trackId?: string; language?: string };
  metadata: Record<string, string>;
  setStartTimecode?: string;
  useProxies: boolean;
  importIntoProject: boolean;
}

export function defaultExportSettings(overrides: Partial<ExportSettings> = {}): ExportSettings {
  return {
    format: 'h264',
    outputPath: '',
    exportVideo: true,
    width: 1920,
    height: 1080,
    frameRate: rational(25),
    fieldOrder: 'progressive',
    pixelAspect: rational(1),
    profile: 'high',
    level: '4.2',
    pixelFormat: 'yuv420p',
    bitrateMode: 'VBR, 1 pass',
    targetBitrateMbps: 16,
    maximumBitrateMbps: 24,
    quality: 20,
    keyframeDistance: 50,
    closedGop: false,
    renderAtMaximumDepth: false,
    useMaximumRenderQuality: false,
    muxer: 'mp4',
    exportAudio: true,
    audioCodec: 'aac',
    audioSampleRate: 48_000,
    audioChannels: 2,
    audioBitrateKbps: 320,
    audioBitDepth: 24,
    sourceRange: 'entire-sequence',
    scaleMode: 'scale-to-fit',
    effects: {},
    captions: { mode: 'none' },
    metadata: {},
    useProxies: false,
    importIntoProject: false,
    ...overrides,
  };
}
