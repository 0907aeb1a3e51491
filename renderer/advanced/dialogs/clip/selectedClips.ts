import type { Clip } from '../../../../src/core/model/clip';
import type { Sequence } from '../../../../src/core/model/sequence';
import { allTracks } from '../../../model/timeline/lookup';
import { onPlainTracks } from '../../../model/timeline/plainTracks';
import { getState } from '../../core/store/store';

/** Within an edit: changes those selected clips that are still there and not locked. What is inside their fields must be replaced. */
export function changeSelectedClips(sequence: Sequence | null, change: (clip: Clip) => void): void {
  const ids = new Set(getState().selection.clipIds);
  if (sequence && ids.size > 0) onPlainTracks(sequence, (plain) => allTracks(plain).flatMap(({ clips, locked }) => (locked ? [] : clips)).filter(({ id }) => ids.has(id)).forEach(change));
}
