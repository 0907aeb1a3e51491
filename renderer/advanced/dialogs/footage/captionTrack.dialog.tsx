import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { captionStandards, captionStreams } from '../../interchange/captions/captionTrack';

type Settings = Pick<CaptionTrack, 'id' | 'format' | 'stream' | 'language' | 'lines' | 'maxLineLength'>;

export default {
  'modify-captions': formDialog<Settings>({
    title: t('Captions'),
    values() {
      const tracks = activeSequence()?.captionTracks ?? [];
      const track = tracks.find(({ id }) => id === getState().captionTrackId) ?? tracks[0];
      if (!track) return t('This sequence has no caption track yet.');
      const { id, format = 'subtitle', stream = 'CC1', language = 'en', lines = 2, maxLineLength = 32 } = track;
      return { id, format, stream, language, lines, maxLineLength };
    },
    rows: [
      { control: 'choice', field: 'format', label: t('Caption Standard'), options: captionStandards.map(({ id: value, label }) => ({ value, label })) },
      { control: 'choice', field: 'stream', label: t('Stream'), options: captionStreams },
      { control: 'text', field: 'language', label: t('Language') },
      { control: 'choice', field: 'lines', label: t('Lines'), options: [{ value: 1, label: t('1 line') }, { value: 2, label: t('2 lines') }] },
      { control: 'number', field: 'maxLineLength', label: t('Characters / line'), min: 10, max: 80, precision: 0 },
    ],
    undo: t('Modify Captions'),
    edit(_, sequence, { id, ...settings }) {
      const track = sequence?.captionTracks.find((other) => other.id === id);
      return track ? Object.assign(track, settings) : false;
    },
  }),
} satisfies DialogViews;
