import type { Clip } from '../../../../src/core/model/clip';
import type { Sequence } from '../../../../src/core/model/sequence';
import { findClip } from '../../../model/timeline/lookup';
import { getState } from '../../core/store/store';

/** Within an edit: changes those selected clips that are still there. */
export function changeSelectedClips(sequence: Sequence | null, change: (clip: Clip) => void): void {
  if (!sequence) return;
  for (const id of getState().selection.clipIds) {
    const clip = findClip(sequence, id);
    if (clip) change(clip);
  }
}
