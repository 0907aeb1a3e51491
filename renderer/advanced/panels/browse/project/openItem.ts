import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { openInSource } from '../../../core/project/openInSource';
import { mutate } from '../../../core/store/edits';
import { set } from '../../../core/store/store';

/** Bins open in the panel, sequences in the timeline, everything else in the source monitor. */
export function openItem({ id, kind, sequenceId }: ProjectItem): void {
  if (kind === 'bin' || kind === 'search-bin') set({ currentBinId: id });
  else if (kind === 'sequence' && sequenceId !== undefined) {
    mutate(t('Open Sequence'), (project) => {
      if (!project.sequences[sequenceId]) return false;
      project.activeSequenceId = sequenceId;
      return true;
    });
  } else openInSource(id);
}
