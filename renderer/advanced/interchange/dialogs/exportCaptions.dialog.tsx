import { t } from '../../../../packages/app-core/i18n/translator';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeOf, activeSequence, currentProject } from '../../core/store/edits';
import { captionFileFormats } from '../captions/captionFormats';
import { exportCaptionTrack } from '../captions/exportCaptionTrack';

interface CaptionChoices {
  trackId: string;
  format: string;
}

async function exportCaptions({ trackId, format }: CaptionChoices): Promise<void> {
  const project = currentProject();
  const sequence = activeOf(project);
  const track = sequence?.captionTracks.find(({ id }) => id === trackId);
  if (track) await exportCaptionTrack(project, sequence!, track, format);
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
