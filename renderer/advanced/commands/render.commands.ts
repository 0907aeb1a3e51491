import { t } from '../../../packages/app-core/i18n/translator';
import { sequenceDuration } from '../../model/timeline/lookup';
import { requireSequence } from '../core/commands/subjects';
import type { CommandHandler, Commands } from '../core/registry/commands';
import { activeSequence } from '../core/store/edits';
import { toast } from '../core/store/notices';
import { openDialog } from '../core/store/windows';
import { deleteRenderFiles } from '../media/export/previews/renderPreviews';

const asksToRender = (scope: string): CommandHandler =>
  ({ dialog: 'render-previews', run: () => { if (requireSequence()) openDialog('render-previews', { scope }); } });

async function deleteFiles(isInToOut: boolean): Promise<void> {
  const sequence = activeSequence();
  if (!sequence) return;
  const { id, inPoint, outPoint } = sequence;
  const isDone = await deleteRenderFiles(id, isInToOut ? [inPoint ?? 0, outPoint ?? sequenceDuration(sequence)] : undefined);
  if (isDone) toast('success', t('Render files deleted.'));
  else toast('error', t('Some render files are in use and could not be deleted. Try again later.'));
}

export default {
  'sequence.renderInToOut': asksToRender('sequence.renderInToOut'),
  'sequence.renderSelectionInToOut': asksToRender('sequence.renderSelectionInToOut'),
  'sequence.renderAudio': asksToRender('sequence.renderAudio'),
  'sequence.deleteRenderFiles': { run: () => deleteFiles(false) },
  'sequence.deleteRenderFilesInToOut': { run: () => deleteFiles(true) },
} satisfies Commands;
