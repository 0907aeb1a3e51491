export interface Selection {
  /** Clips of the active sequence. */
  clipIds: string[];
  itemIds: string[];
  /** Layers of a title. */
  layerIds: string[];
  /** Captions. */
  cueIds: string[];
  transitionIds: string[];
  /** The clip that panels for a single one show. */
  focusedClipId: string | null;
}

export const emptySelection = (): Selection =>
  ({ clipIds: [], itemIds: [], layerIds: [], cueIds: [], transitionIds: [], focusedClipId: null });
