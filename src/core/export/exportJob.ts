import type { Rational } from '../time/rational';
import type { ExportSettings } from './exportSettings';
import type { SentPixels } from './pictures';

/** A picture of a file. */
export interface FilePicture {
  path: string;
  /** Counted at the film's rate. */
  frame: number;
}

/** Seconds of the film in which the tone of "Bars and Tone" sounds. */
export interface ToneStretch {
  from: number;
  /** Exclusive. */
  to: number;
}

/** What the window asks for to start an export. */
export interface ExportJobRequest {
  id: string;
  sequenceId: string;
  /** With the full path of the film. */
  settings: ExportSettings;
  startFrame: number;
  /** Exclusive. */
  endFrame: number;
  /** Size in pixels of the frames that the window will draw. */
  renderWidth: number;
  renderHeight: number;
  pixels: SentPixels;
  /** At which they follow each other: the sequence's frames per second. */
  timebase: Rational;
  /** Files that the project needs: an export must not take their place. */
  reads: readonly string[];
  /** The picture of a file that the film begins with, if any: it is opened there while the window prepares. */
  begins?: FilePicture;
  tones?: readonly ToneStretch[];
}

/** One export in the render queue of the main process; the window holds copies. */
export interface ExportJob extends Pick<ExportJobRequest, 'id' | 'sequenceId' | 'settings' | 'startFrame' | 'endFrame'> {
  /** The output file's name. */
  label: string;
  status: 'queued' | 'rendering' | 'encoding' | 'done' | 'failed' | 'cancelled';
  /** 0 to 1. */
  progress: number;
  /** Frames written per second. */
  fps?: number;
  error?: string;
  /** Of the finished file. */
  bytes?: number;
  // Milliseconds since the epoch:
  queuedAt: number;
  startedAt?: number;
  finishedAt?: number;
}

/** Whether a job still waits or runs. */
export const isUnfinished = ({ status }: ExportJob): boolean => status === 'queued' || status === 'rendering' || status === 'encoding';

/** How the ids of previews begin, which are made like exports. Nobody misses those that were never finished. */
export const PREVIEW = 'preview_';

export const isPreview = ({ id }: Pick<ExportJob, 'id'>): boolean => id.startsWith(PREVIEW);
