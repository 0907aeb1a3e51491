import type { PanelId } from '../workspace/panels';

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
  /** The panel in which somebody works on once the cut is trimmed. */
  from?: PanelId;
}

/** A frame of an item, counted as in the source monitor, and what stands below it. */
export interface CutFrame {
  label: string;
  name: string;
  picture: { itemId: string; frame: number } | undefined;
}

/** What a hand that trims makes of a cut: the program monitor shows it until the hand lets go. */
export interface HeldCut {
  frames: readonly CutFrame[];
  /** Frames that the edit has moved by now. */
  moved: number;
}

export type ToolId =
  | 'selection' | 'track-select-forward' | 'track-select-backward' | 'ripple-edit' | 'rolling-edit' | 'rate-stretch' | 'razor' | 'slip'
  | 'slide' | 'pen' | 'rectangle' | 'ellipse' | 'hand' | 'zoom' | 'type' | 'vertical-type';
