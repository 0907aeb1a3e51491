/*
 * Removes a keyframe from a clip, or from the track itself where the subject has no clip. The
 * frame counts from the lane's start and has to equal the keyframe's stored time exactly.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ContextActions } from '../../../core/registry/actions';
import { mutate } from '../../../core/store/edits';
import { removeKey } from './edits';

export default {
  'keyframe-remove': {
    run(subject) {
      const [trackId, clipId, view, time] = [subject.id('trackId'), subject.id('clipId'), subject.id('view'), subject.frame];
      if (trackId === undefined || view === undefined || time === undefined) return;
      mutate(clipId === undefined ? t('Remove Track Keyframe') : t('Remove Keyframe'), (_, sequence) => removeKey(sequence, { trackId, clipId, view }, time));
    },
  },
} satisfies ContextActions;
