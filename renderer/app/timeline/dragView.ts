import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { LaneView } from './lanes';

/** What the timeline shows while something is dragged. Frames, unless it says otherwise. */
export interface DragView {
  /** The film as the drag would leave it. */
  film: Project;
  /** Clips that are drawn as the box that something will fill. */
  landing: ReadonlySet<string>;
  /** An edge snaps here. */
  line?: number;
  /** Media will be inserted into the main lane here. */
  mark?: number;
  /** What follows the pointer; pixels from the upper left corner of the lanes. */
  ghost?: { clip: Clip; lane: LaneView; x: number; y: number };
  /** Where the ghost was taken from. */
  origin?: { trackId: string; start: number; duration: number };
  /** The cut or the clip that would get what is dropped. */
  takesCut?: number;
  takesClip?: string;
}

export const NOTHING: ReadonlySet<string> = new Set();
