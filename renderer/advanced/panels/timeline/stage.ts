import type { Sequence } from '../../../../src/core/model/sequence';
import { createStore } from '../../../model/store/store';
import type { FrameRange } from '../../../model/timeline/gaps';

/** What is seen while something is dragged. */
export interface DragView {
  /** The tracks as the drag would leave them, or as they are where boxes say enough. */
  sequence: Sequence;
  /** Clips that are in the hand: outlines are left of them. */
  lifted: ReadonlySet<string>;
  /** Boxes that would be filled, by track. What lies below darkens. */
  landing: ReadonlyMap<string, readonly FrameRange[]>;
  /** Drawn as selected, in place of what is. */
  selected?: ReadonlySet<string>;
}

/** Where the clips in the hand are, in pixels from their places. */
export interface Carried {
  ids: ReadonlySet<string>;
  /** Of the clip that was pressed. */
  kind: 'video' | 'audio';
  x: number;
  y: number;
  /** They can't land there. */
  isRefused: boolean;
}

/** What only this panel knows, for as long as it is shown. Pixels. */
export interface Stage {
  /** How far the rows are scrolled down. */
  top: number;
  /** Of the lanes in sight. */
  width: number;
  height: number;
  drag: DragView | null;
  carried: Carried | null;
  /** From the lanes' left edge and the first row's upper one. */
  marquee: { left: number; top: number; width: number; height: number } | null;
}

export const stage = createStore<Stage>({ top: 0, width: 0, height: 0, drag: null, carried: null, marquee: null });
