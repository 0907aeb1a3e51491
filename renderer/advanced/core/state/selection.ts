import type { FrameRange } from '../../../model/timeline/gaps';

export interface Selection {
  /** Clips of the active sequence. */
  clipIds: string[];
  itemIds: string[];
  /** Layers of a title. */
  layerIds: string[];
  /** Captions. */
  cueIds: string[];
  transitionIds: string[];
  /** A place between clips. Later edits may have filled or moved it: `selectedGap` knows. */
  gap: { trackId: string; range: FrameRange } | null;
  /** The clip that panels for a single one show. */
  focusedClipId: string | null;
}

export const emptySelection = (): Selection =>
  ({ clipIds: [], itemIds: [], layerIds: [], cueIds: [], transitionIds: [], gap: null, focusedClipId: null });
