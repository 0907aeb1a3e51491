import { t } from '../../../packages/app-core/i18n/translator';
import { stripExtension } from '../../../src/core/export/mediaExtensions';
import { host } from '../core/host/hostAdapter';
import type { Commands } from '../core/registry/commands';
import { opensDialog } from '../core/registry/commands';
import { focusedItems } from '../core/commands/subjects';
import { openSequence } from '../core/project/openSequence';
import { activeSequence } from '../core/store/edits';
import { toast } from '../core/store/notices';
import { getState } from '../core/store/store';
import { openDialog } from '../core/store/windows';
import { activeTransportTarget, transportTarget } from '../media/transport';

/**
 * A sequence whose menu asks for it, or that is selected in the panel in use, is shown first: what is shown is what is exported. Subclips
 * and merged clips may play one, too, and are no films.
 */
function exportMedia(args?: unknown): void {
  const { itemId = focusedItems()?.[0] ?? '' } = (args ?? {}) as { itemId?: string };
  const clicked = getState().project.items[itemId];
  if (clicked?.kind === 'sequence') openSequence(clicked.sequenceId ?? '');
  if (activeSequence()) openDialog('export');
  else toast('warning', t('Open a sequence to export.'));
}

/** Asks where the picture of the monitor in use goes, then how it is written. */
async function exportFrame(): Promise<void> {
  const target = transportTarget(activeTransportTarget()) ? activeTransportTarget() : 'program';
  const film = transportTarget(target)?.film;
  if (!film) return;
  const path = await host.dialog.save({
    title: t('Export Frame'),
    defaultPath: `${stripExtension(film.sequence.name)}-frame.png`,
    filters: [{ name: 'PNG', extensions: ['png'] }, { name: 'JPEG', extensions: ['jpg'] }, { name: 'TIFF', extensions: ['tif'] }],
  });
  if (path) openDialog('export-frame', { path, target });
}

export default {
  'file.export.media': { run: exportMedia, dialog: 'export' },
  'file.export.caption': opensDialog('export-captions'),
  'file.export.edl': opensDialog('export-edl'),
  'file.export.fcpXml': opensDialog('export-fcpxml'),
  'file.export.audioStems': opensDialog('export-stems'),
  'file.export.frame': { run: exportFrame, dialog: 'export-frame' },
} satisfies Commands;
