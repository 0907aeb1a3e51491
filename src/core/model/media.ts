import type { Rational } from '../time/rational';

export type FieldOrder = 'progressive' | 'upper-first' | 'lower-first';

export interface VideoStreamInfo {
  index: number;
  codec: string;
  width: number;
  height: number;
  frameRate: Rational;
  pixelAspect: Rational;
  fieldOrder: FieldOrder;
  bitDepth: number;
  hasAlpha: boolean;
  durationSeconds: number;
  colorPrimaries?: string;
  colorTransfer?: string;
  /** Degrees. */
  rotation?: number;
}

export interface AudioStreamInfo {
  index: number;
  codec: string;
  channels: number;
  sampleRate: number;
  layout: string;
  durationSeconds: number;
}

/** Lines from which on a film counts as HD. One that doesn't tell how its colours are stored has those of BT.709 then, else of BT.601. */
export const HD_LINES = 720;

/** What is known of a media file. */
export interface MediaInfo {
  path: string;
  fileName: string;
  container: string;
  sizeBytes: number;
  durationSeconds: number;
  /** Absent when the file has no picture. */
  video?: VideoStreamInfo;
  audio: AudioStreamInfo[];
  startTimecode?: string;
  createdAt?: string;
  /** A still picture. */
  still?: boolean;
  /** Whether the window can decode it; absent when that was never tried. */
  decodable?: boolean;
  /** Recognises the file after it moved; begins with its size and a colon. */
  fingerprint?: string;
}
