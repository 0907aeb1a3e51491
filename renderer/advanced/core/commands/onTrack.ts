import type { Track } from '../../../../src/core/model/sequence';
import { trackById } from '../../../model/timeline/lookup';
import type { ProjectEdit } from '../store/edits';

/** An edit of one track of the open sequence, unless it has gone. */
export const onTrack = (trackId: string | undefined, edit: (track: Track) => unknown): ProjectEdit => (_, sequence) => {
  const track = sequence && trackId !== undefined ? trackById(sequence, trackId) : undefined;
  return track ? edit(track) : false;
};
