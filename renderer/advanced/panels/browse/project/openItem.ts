import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { isBin } from '../../../../model/housekeeping/listedItems';
import { captionsOf } from '../../../../model/placing/bringCaptions';
import { openInSource } from '../../../core/project/openInSource';
import { openSequence } from '../../../core/project/openSequence';
import { toast } from '../../../core/store/notices';
import { getState, set } from '../../../core/store/store';
import { goToPanel } from '../../../core/workspace/walkToFrame';

/** Shows captions in their panel, and the sequence that they belong to. */
function openCaptions(item: ProjectItem): void {
  const { project } = getState();
  const found = captionsOf(project, item);
  if (!found) {
    toast('info', t('This track is no longer there.'));
    return;
  }
  if (found.sequence.id !== project.activeSequenceId) openSequence(found.sequence.id);
  set({ captionTrackId: found.track.id });
  goToPanel('captions');
}

/** Bins open in the panel, sequences in the timeline, captions in theirs, everything else in the source monitor. The keys go along. */
export function openItem(item: ProjectItem): void {
  const { id, kind, sequenceId } = item;
  // Who has found a bin wants to see all that it holds.
  if (isBin(item)) set({ currentBinId: id, projectSearch: '' });
  else if (kind === 'sequence' && sequenceId !== undefined) {
    openSequence(sequenceId);
    goToPanel('timeline');
  } else if (kind === 'captions') openCaptions(item);
  else openInSource(id);
}
