import { t } from '../../../../packages/app-core/i18n/translator';
import { mutate } from '../../core/store/edits';
import { setStatus } from '../../core/store/notices';
import { splitCue } from './cueEdits';

/** Splits a caption of the open sequence at a frame, or says why that can't be. */
export function splitCaption(cueId: string, frame: number): void {
  const isSplit = mutate(t('Split Caption'), (_, sequence) => {
    const track = sequence?.captionTracks.find(({ cues }) => cues.some(({ id }) => id === cueId));
    return track !== undefined && splitCue(track, cueId, frame).length === 2;
  });
  if (!isSplit) setStatus(t('A caption is split at the playhead: move it there first.'));
}
