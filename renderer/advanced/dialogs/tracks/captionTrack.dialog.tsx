import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence, mutate } from '../../core/store/edits';
import { set } from '../../core/store/store';
import { addCaptionTrack, captionStandards, captionStreams } from '../../interchange/captions/captionTrack';

export default {
  'new-caption-track': formDialog<Pick<CaptionTrack, 'name' | 'format' | 'stream' | 'language'>>({
    title: t('New Caption Track'),
    values: () => (activeSequence() ? { name: t('Captions'), format: 'subtitle', stream: 'CC1', language: 'en' } : t('Open a sequence first.')),
    rows: [
      { control: 'text', field: 'name', label: t('Name') },
      { control: 'choice', field: 'format', label: t('Format'), options: captionStandards.map(({ id: value, label }) => ({ value, label })) },
      { control: 'choice', field: 'stream', label: t('Stream'), options: captionStreams.filter(({ value }) => value === 'CC1' || value === 'Service 1') },
      { control: 'text', field: 'language', label: t('Language') },
    ],
    confirmDisabled: ({ name }) => !name.trim(),
    confirm(fields) {
      let captionTrackId = '';
      const isAdded = mutate(t('New Caption Track'), (project, sequence) => {
        if (!sequence) return false;
        captionTrackId = addCaptionTrack(project, sequence, fields).id;
        return true;
      });
      if (isAdded) set({ captionTrackId });
    },
  }),
} satisfies DialogViews;
