import type { CaptionTrack } from '../../../src/core/model/captions';
import { newId } from '../../../src/core/model/ids';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { convertFrames } from '../../../src/core/time/rational';
import { captionsAtRate } from '../inStep/captionsInStep';
import type { EditContext } from '../timeline/edit';

/** The track that an item stands for. Where that was deleted, and in older files, it is one of the same name. */
export function captionsOf({ sequences }: Project, { name, captionTrackId }: ProjectItem): { sequence: Sequence; track: CaptionTrack } | undefined {
  const all = Object.values(sequences).flatMap((sequence) => sequence.captionTracks.map((track) => ({ sequence, track })));
  return all.find(({ track }) => track.id === captionTrackId) ?? all.find(({ track }) => track.name === name);
}

/** Copies the caption tracks behind items from the other sequences that have them, to the same times. The items stand for the copies then. */
export function bringCaptions({ project, sequence }: EditContext, itemIds: readonly string[]): void {
  for (const id of itemIds) {
    const item = project.items[id];
    const found = item?.kind === 'captions' ? captionsOf(project, item) : undefined;
    if (!item || !found || found.sequence.id === sequence.id) continue;
    const { track, sequence: { settings: { timebase } } } = found;
    const count = (frame: number) => convertFrames(frame, timebase, sequence.settings.timebase);
    const captions = captionsAtRate(track.cues.map((cue) => ({ track, cue })), count).filter(({ cue }) => cue.duration > 0);
    const copy = { ...track, id: newId('cap'), locked: false, cues: captions.map(({ cue }) => ({ ...cue, id: newId('cue') })) };
    sequence.captionTracks.push(copy);
    item.captionTrackId = copy.id;
  }
}
