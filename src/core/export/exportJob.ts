import type { ExportSettings } from './exportSettings';

/** What the window asks for to start an export. */
export interface ExportJobRequest {
  id: string;
  sequenceId: string;
  settings: ExportSettings;
  startFrame: number;
  /** Exclusive. */
  endFrame: number;
  /** Size in pixels of the frames that the window will draw. */
  renderWidth: number;
  renderHeight: number;
}

/** One export in the render queue of the main process; the window holds copies. */
export interface ExportJob extends Omit<ExportJobRequest, 'renderWidth' | 'renderHeight'> {
  /** The output file's name. */
  label: string;
  status: 'queued' | 'rendering' | 'encoding' | 'done' | 'failed' | 'cancelled';
  /** 0 to 1. */
  progress: number;
  /** Frames written per second. */
  fps?: number;
  error?: string;
  // Milliseconds since the epoch:
  queuedAt: number;
  startedAt?: number;
  finishedAt?: number;
}
