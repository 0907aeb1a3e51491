import type { Project, ShapeId } from '../../../src/core/model/project';

export interface SimpleExportJob {
  id: string;
  /** The target's file name. */
  name: string;
  /** The path asked for; once done, the finished file's, which may carry a number. */
  target: string;
  /** Destination and size, as shown under the name. */
  preset: string;
  /** Milliseconds since the epoch. */
  started: number;
  finished?: number;
  /** What is being done before or after the frames, such as "preparing holiday.avi". The count is that stage's own. */
  stage?: string;
  /** Frames; a sound-only export counts in percent. */
  frame: number;
  total: number;
  /** Frames done in a second. */
  fps: number;
  /** Frames that a second of the film has; absent where percent are counted. */
  rate?: number;
  state: 'running' | 'done' | 'failed' | 'cancelled';
  /** Begun in the advanced editor, which shows it in its own way. */
  isAdvanced?: boolean;
  /** Others that run are made first. */
  isWaiting?: boolean;
  /** Absent once the job has ended. */
  cancel?: () => void;
  bytes?: number;
  error?: string;
}

export interface Notice {
  kind: 'info' | 'error';
  text: string;
}

/** Everything that the window knows outside the advanced editor. Replaced as a whole, never changed in place. */
export interface SimpleState {
  screen: 'home' | 'editor';
  page: 'projects' | 'exports' | 'backups' | 'settings' | 'about';
  /** The shape that the person has chosen on the start page, for whatever begins a film there. */
  startShape: ShapeId | null;
  project: Project | null;
  path: string | null;
  /** Of the project's entry in the recovery journal. */
  key: string;
  /** The project has changes that are not in its file. */
  dirty: boolean;
  /** When the file, or the recovery copy of a project without one, was last written since the project was opened. */
  savedAt: number | null;
  selection: string[];
  /** The selected cut of the main lane. */
  cut: number | null;
  /** A whole frame of the film. */
  playhead: number;
  playing: boolean;
  library: 'media' | 'audio' | 'text' | 'transitions' | 'filters';
  crop: boolean;
  /** Width over height that the crop box keeps, by the id of its clip; null or absent is free. */
  cropShape: Readonly<Record<string, number | null>>;
  /** Pixels a second, 2 to 600. */
  zoom: number;
  snap: boolean;
  /** Newest first. */
  exports: SimpleExportJob[];
  toast: Notice | null;
  /** Those before `toast` whose time isn't over. */
  olderErrors: readonly Notice[];
  /** How many files are being read into the project, once that takes a while. */
  importing: number;
  /** Media files of the project that do not exist. */
  missing: string[];
  mode: 'simple' | 'advanced';
  /** Raised when background mattes were loaded, so that the preview draws again. */
  matteVersion: number;
  previewQuality: 1 | 0.5 | 0.25;
  scrubSound: boolean;
  undoLabel?: string;
  redoLabel?: string;
}
