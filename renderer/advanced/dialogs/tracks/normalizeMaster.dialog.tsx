import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import { measureFilm } from '../../../audio/exportSound';
import { withOriginals } from '../../../media/export/editingCopies';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import type { DialogViews } from '../../core/registry/dialogs';
import { FADER_MAX, FADER_MIN } from '../../core/state/sound';
import { activeSequence } from '../../core/store/edits';
import { setStatus, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { projectMixer } from '../../media/files';

/** dBTP below which nothing is heard. */
const SILENCE = -100;
/** dB that are written as none. */
const ROUNDING = 0.05;

/** Measures the whole open sequence, then moves its master fader by what its peaks lack to the target, in dB. */
const normalize = (target: number) => workOn('normalize-master', async (place) => {
  const sequence = activeSequence();
  if (!sequence) return;
  const closing = new AbortController();
  const onProgress = (share: number) => {
    if (place.isOpen()) setStatus(t('Measuring: {percent} %', { percent: Math.round(share * 100) }), true);
    else closing.abort();
  };
  onProgress(0);
  try {
    const film = { project: withOriginals(getState().project), sequence };
    const { truePeak } = await measureFilm(projectMixer, film, 0, Math.max(1, sequenceDuration(sequence)), { signal: closing.signal, onProgress });
    if (!place.isOpen()) return;
    if (truePeak < SILENCE) {
      toast('warning', t('Nothing on the audio tracks to normalise.'));
      return;
    }
    const before = sequence.master.volumeDb;
    const wished = before + target - truePeak;
    const volumeDb = Math.min(FADER_MAX, Math.max(FADER_MIN, Number(wished.toFixed(2))));
    const [gain, missing] = [volumeDb - before, wished - volumeDb];
    const isTrimmed = gain === 0 || place.mutate(t('Normalize Master Track'), (_, measured) => measured !== null && Object.assign(measured.master, { volumeDb }));
    if (!isTrimmed) return;
    const text = t('Master trimmed by {value}{gain} dB.', { value: gain >= 0 ? '+' : '', gain: fixed(gain, 1) });
    if (missing < ROUNDING) toast('success', text);
    else toast('warning', text, t('Its fader goes no further. Add the missing {missing} dB to all clips by Audio Gain.', { missing: fixed(missing, 1) }));
  } catch (error) {
    if (place.isOpen()) throw error;
  } finally {
    setStatus(t('Ready'));
  }
});

export default {
  'normalize-master': formDialog<{ target: number }>({
    title: t('Normalize Master Track'),
    values: () => ({ target: -1 }),
    rows: [
      { control: 'number', field: 'target', label: t('Normalize to'), min: -24, max: 0, step: 0.1, precision: 1, unit: ' dB' },
      { note: t('The whole sequence is rendered and measured, then the master fader is trimmed.') },
    ],
    confirm: ({ target }) => void normalize(target),
  }),
} satisfies DialogViews;
