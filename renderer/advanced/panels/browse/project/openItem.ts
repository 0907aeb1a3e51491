import type { ProjectItem } from '../../../../../src/core/model/project';
import { openInSource } from '../../../core/project/openInSource';
import { openSequence } from '../../../core/project/openSequence';
import { set } from '../../../core/store/store';

/** Bins open in the panel, sequences in the timeline, everything else in the source monitor. */
export function openItem({ id, kind, sequenceId }: ProjectItem): void {
  if (kind === 'bin' || kind === 'search-bin') set({ currentBinId: id });
  else if (kind === 'sequence' && sequenceId !== undefined) openSequence(sequenceId);
  else openInSource(id);
}
