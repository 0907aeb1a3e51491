import { t } from '../../../../packages/app-core/i18n/translator';
import { trackStyle } from '../../../model/captions/captionStyle';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeOf, activeSequence, currentProject } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { captionFileFormats, writeCaptions } from '../captions/captionFormats';

interface CaptionChoices {
  trackId: string;
  format: string;
}

async function exportCaptions({ trackId, format }: CaptionChoices): Promise<void> {
  const project = currentProject();
  const sequence = activeOf(project);
  const track = sequence?.captionTracks.find(({ id }) => id === trackId);
  const { extension } = captionFileFormats.find(({ id }) => id === format)!;
  const path = track && await host.dialog.save({ title: t('Export Captions'), defaultPath: track.name + extension });
  if (!path) return;
  await host.media.writeFile(path, writeCaptions(track.cues, format, sequence!.settings.timebase, trackStyle(project, track))!);
  toast('success', t('Exported {count} captions.', { count: track.cues.length }));
}

const tracksOf = () => activeSequence()?.captionTracks ?? [];

export default {
  'export-captions': formDialog<CaptionChoices>({
    title: t('Export Captions'),
    values: () => (activeSequence() ? { trackId: tracksOf()[0]?.id ?? '', format: 'srt' } : t('Open a sequence to export.')),
    rows: () => [
      {
        control: 'choice', field: 'trackId', label: t('Caption track'), options: tracksOf().map(({ id, name }) => ({ value: id, label: name })),
        nameOf: () => t('No caption tracks'),
      },
      {
        control: 'choice', field: 'format', label: t('File format'), options: captionFileFormats.map(({ id, label }) => ({ value: id, label })),
      },
    ],
    confirmDisabled: ({ trackId }) => !tracksOf().some(({ id }) => id === trackId),
    confirm: (choices) => void workOn('export-captions', () => exportCaptions(choices)),
  }),
} satisfies DialogViews;
