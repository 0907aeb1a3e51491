import { t } from '../../../../packages/app-core/i18n/translator';
import { mutate } from '../store/edits';

/** Shows a sequence in the timeline and the program monitor. */
export function openSequence(sequenceId: string): void {
  mutate(t('Open Sequence'), (project) => {
    if (!project.sequences[sequenceId]) return false;
    project.activeSequenceId = sequenceId;
    return true;
  });
}
