import { shotsOf } from '../../../model/timeline/shots';
import { activeSequence } from '../store/edits';
import { setSelection } from '../store/selection';
import { getState } from '../store/store';

/**
 * Runs a cut and answers whether it cut anything. Of a selected shot, the left half stays selected with its own sound: pieces that a
 * razor had made of the sound may go with the right half now, and would be deleted with the left one.
 */
export function keepingLeftHalf(cut: () => boolean): boolean {
  const { clipIds } = getState().selection;
  if (clipIds.length === 0) return cut();
  const ofSelectedPictures = (): ReadonlySet<string> => {
    const sequence = activeSequence();
    if (!sequence) return new Set();
    const pictures = sequence.videoTracks.flatMap(({ clips }) => clips.filter(({ id }) => clipIds.includes(id)));
    return new Set(pictures.map(shotsOf(sequence)).flatMap(({ clips }) => clips.map(({ id }) => id)));
  };
  const before = ofSelectedPictures();
  if (!cut()) return false;
  const after = ofSelectedPictures();
  const left = clipIds.filter((id) => after.has(id) || !before.has(id));
  // Where the cut went through words before the picture, most of them have a new id.
  const isWhole = [...before].every((id) => clipIds.includes(id));
  setSelection({ clipIds: isWhole ? [...new Set([...left, ...after])] : left });
  return true;
}
