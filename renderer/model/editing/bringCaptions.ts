import { newId } from '../../../src/core/model/ids';
import { convertFrames } from '../../../src/core/time/rational';
import { captionsAtRate } from '../timeline/captionsInStep';
import type { EditContext } from '../timeline/edit';

/** Copies the caption tracks behind items from the other sequences that have them, to the same times. The items stand for the copies then. */
export function bringCaptions({ project, sequence }: EditContext, itemIds: readonly string[]): void {
  for (const id of itemIds) {
    const item = project.items[id];
    for (const { id: fromId, captionTracks, settings: { timebase } } of Object.values(project.sequences)) {
      const track = captionTracks.find((other) => other.id === item?.captionTrackId);
      if (!item || !track || fromId === sequence.id) continue;
      const count = (frame: number) => convertFrames(frame, timebase, sequence.settings.timebase);
      const captions = captionsAtRate(track.cues.map((cue) => ({ track, cue })), count).filter(({ cue }) => cue.duration > 0);
      const copy = { ...track, id: newId('cap'), locked: false, cues: captions.map(({ cue }) => ({ ...cue, id: newId('cue') })) };
      sequence.captionTracks.push(copy);
      item.captionTrackId = copy.id;
      break;
    }
  }
}
