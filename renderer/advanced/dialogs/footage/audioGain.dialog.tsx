import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { Sequence } from '../../../../src/core/model/sequence';
import { peakNormalizeGain } from '../../../audio/loudness/meters';
import { setGain } from '../../../model/editing/clipSound';
import { extentOf } from '../../../model/timeline/lookup';
import { Button } from '../../../ui';
import type { FormRow } from '../../controls';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { selectedClips } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { setStatus, tellFailure, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { audioEngine } from '../../media/playback/audioEngine';

interface Gain {
  mode: 'set' | 'adjust' | 'normalize-max' | 'normalize-all';
  /** dB. */
  value: number;
  /** What was measured last. */
  measured: { choice: Pick<Gain, 'mode' | 'value'>; decibels: number } | null;
}

/** Frames that are mixed at a time. */
const BLOCK = 500;
/** Samples below it are silence: a channel that has no others isn't normalised. */
const SILENCE = 1e-5;

const isNormalizing = ({ mode }: Gain): boolean => mode === 'normalize-max' || mode === 'normalize-all';

/** dB that bring the peaks to the value; nothing before they were measured for it. */
const measuredGain = ({ mode, value, measured }: Gain): number | undefined => (
  measured?.choice.mode === mode && measured.choice.value === value ? measured.decibels : undefined
);

/** "+3.0 dB" */
const signed = (gain: number): string => `${gain >= 0 ? '+' : ''}${fixed(gain, 1)}`;

/** The loudest sample of each channel of a film between two frames. It tells how far it is: an hour takes a while. */
async function peaksOf(film: Sequence, from: number, to: number): Promise<number[]> {
  const peaks: number[] = [];
  for (let start = from; start < to; start += BLOCK) {
    setStatus(t('Measuring: {percent} %', { percent: Math.round(100 * (start - from) / (to - from)) }), true);
    const mix = await audioEngine.renderForExport(start, Math.min(to, start + BLOCK), film);
    for (const [at, samples] of mix?.channels.entries() ?? []) {
      peaks[at] = samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), peaks[at] ?? 0);
    }
  }
  return peaks;
}

/** The gain that brings the peaks of the selected clips to the value, whatever else sounds there. Nothing, which is told, where they don't sound. */
async function measure({ mode, value }: Gain): Promise<number | null> {
  const sequence = activeSequence();
  const clips = new Set(selectedClips().filter(({ kind }) => kind === 'audio'));
  if (!sequence) return null;
  const audioTracks = sequence.audioTracks.map((track) => ({ ...track, clips: track.clips.filter((clip) => clips.has(clip)) }));
  const peaks = clips.size > 0 ? await peaksOf({ ...sequence, audioTracks }, ...extentOf([...clips])).finally(() => setStatus(t('Ready'))) : [];
  const heard = peaks.filter((peak) => peak > SILENCE);
  if (heard.length === 0) {
    toast('warning', t('Nothing to measure.'));
    return null;
  }
  const levels = { sampleRate: sequence.settings.audioSampleRate, channels: heard.map((peak) => Float32Array.of(peak)) };
  const gain = peakNormalizeGain(levels, value, mode === 'normalize-max' ? 'max-peak' : 'all-peaks');
  toast('info', t('Measured peak: applying {gain} dB', { gain: signed(gain) }));
  return gain;
}

/** A choice with the value beside it, which all of them share. Whoever changes it there means that choice. */
const modeRow = (mode: Gain['mode'], label: string, begins?: true): FormRow<Gain> => ({
  label: '',
  line: [
    { control: 'radio', field: 'mode', label, options: [{ value: mode, label }] },
    { control: 'number', field: 'value', label, begins, min: -96, max: 24, step: 0.1, precision: 1, unit: ' dB', also: () => ({ mode }) },
  ],
});

const applyGain = (gain: Gain) => workOn('audio-gain', async (place) => {
  const { clipIds } = getState().selection;
  const decibels = isNormalizing(gain) ? measuredGain(gain) ?? await measure(gain) : gain.value;
  if (decibels === null) return;
  const isStep = place.mutate(t('Audio Gain'), (_, sequence) => sequence !== null && setGain(sequence, clipIds, decibels, gain.mode !== 'set'));
  if (!isStep) setStatus(selectedClips().some(({ kind }) => kind === 'audio') ? t('Nothing was changed.') : t('This clip has no sound.'));
});

export default {
  'audio-gain': formDialog<Gain>({
    title: t('Audio Gain'),
    values: () => ({ mode: 'set', value: 0, measured: null }),
    rows: [
      modeRow('set', t('Set Gain to'), true),
      modeRow('adjust', t('Adjust Gain by')),
      modeRow('normalize-max', t('Normalize Max Peak to')),
      modeRow('normalize-all', t('Normalize All Peaks to')),
      {
        shown: isNormalizing,
        draw(choice, change) {
          const decibels = measuredGain(choice);
          const start = () => measure(choice).then((measured) => { if (measured !== null) change({ measured: { choice, decibels: measured } }); });
          return (
            <>
              <Button size="sm" onClick={() => void start().catch((error: unknown) => tellFailure('audio-gain', error))}>{t('Measure peaks')}</Button>
              {decibels !== undefined && <output>{signed(decibels)} dB</output>}
            </>
          );
        },
      },
    ],
    confirm: (gain) => void applyGain(gain),
  }),
} satisfies DialogViews;
