export interface TimelineViewState {
  /** Frames per pixel. */
  scale: number;
  /** Pixels. */
  scroll: number;
  /** Where a drag snaps. */
  snapIndicator: number | null;
}

/** The trim that the program monitor shows. Its ids may point at nothing after an undo. */
export interface TrimModeState {
  trackId: string;
  /** The frame of the edit point. */
  cutAt: number;
  /** The clip that ends there. */
  outgoingId?: string;
  /** The clip that starts there. */
  incomingId?: string;
  side: 'in' | 'out' | 'both';
  kind: 'normal' | 'ripple' | 'rolling';
  /** Frames that the edit moves, later or earlier. */
  delta: number;
}

export type ToolId =
  | 'selection' | 'track-select-forward' | 'track-select-backward' | 'ripple-edit' | 'rolling-edit' | 'rate-stretch' | 'razor' | 'slip'
  | 'slide' | 'pen' | 'rectangle' | 'ellipse' | 'hand' | 'zoom' | 'type' | 'vertical-type';
