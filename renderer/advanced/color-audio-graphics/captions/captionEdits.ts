import type { CaptionTrack } from '../../../../src/core/model/captions';
import type { AppState } from '../../core/store/appState';
import type { ProjectEdit } from '../../core/store/edits';
import { activeOf, mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';

/** The track that the panel shows: the one chosen last, else the sequence's first. */
export function shownCaptionTrack({ project, captionTrackId }: AppState): CaptionTrack | undefined {
  const { captionTracks = [] } = activeOf(project) ?? {};
  return captionTracks.find(({ id }) => id === captionTrackId) ?? captionTracks[0];
}

/** An edit of the track that is shown now. */
export function shownTrackEdit(change: (track: CaptionTrack) => unknown): ProjectEdit {
  const trackId = shownCaptionTrack(getState())?.id;
  return (_, sequence) => {
    const track = sequence?.captionTracks.find(({ id }) => id === trackId);
    return track ? change(track) : false;
  };
}

export const editCaptionTrack = (label: string, change: (track: CaptionTrack) => unknown): boolean => mutate(label, shownTrackEdit(change));
