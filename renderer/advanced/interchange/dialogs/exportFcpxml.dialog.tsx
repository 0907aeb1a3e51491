/*
 * Writes the active sequence as Final Cut Pro XML after a form that only informs, as there is
 * nothing to choose. Confirming asks for a path, writes the file and then tells what was left
 * behind.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { allTracks } from '../../../model/timeline/lookup';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { askForExport } from '../shared/files';
import { leftBehind } from '../shared/leftBehind';
import { hasFile, writeFcpxml } from '../timelines/writeFcpxml';

/**
 * A missing path ends the export silently. The notice waits for the write, so it appears only once
 * that has succeeded.
 */
async function exportFcpxml(): Promise<void> {
  const wanted = await askForExport(t('Export Final Cut Pro XML'), { name: 'FCPXML', extensions: ['fcpxml', 'xml'] });
  if (!wanted) return;
  const { project, sequence, path } = wanted;
  await host.media.writeFile(path, writeFcpxml(project, sequence));
  // Every transition of every track is reported as left out, unlike in the EDL export, which
  // counts chosen tracks only.
  const transitions = allTracks(sequence).reduce((sum, track) => sum + track.transitions.length, 0);
  toast('success', t('Final Cut Pro XML exported.'), leftBehind(sequence, {
    transitions, isRetimed: ({ speed }) => speed.rate !== 1 || speed.reverse, isLost: (clip) => !hasFile(project, clip),
  }));
}

export default {
  'export-fcpxml': formDialog<object>({
    title: t('Export Final Cut Pro XML'),
    // An empty object is enough to open the form, as it has no fields; the sentence takes its
    // place without a sequence.
    values: () => (activeSequence() ? {} : t('Open a sequence to export.')),
    rows: [{ note: t("Writes fcpxml 1.9 with the project's assets, the primary spine, connected clips on lanes and the sequence markers.") }],
    confirm: () => void workOn('export-fcpxml', exportFcpxml),
  }),
} satisfies DialogViews;
