import { t } from '../../../../packages/app-core/i18n/translator';
import { mutate } from '../store/edits';

/** Takes captions out of the film, whichever tracks they are on. */
export function deleteCues(ids: readonly string[]): void {
  const gone = new Set(ids);
  mutate(t('Delete Caption'), (_, sequence) => {
    for (const track of sequence?.captionTracks ?? []) {
      if (track.cues.some(({ id }) => gone.has(id))) track.cues = track.cues.filter(({ id }) => !gone.has(id));
    }
  });
}
