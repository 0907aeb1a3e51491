import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { Sequence } from '../../../../src/core/model/sequence';
import { peakNormalizeGain } from '../../../audio/loudness/meters';
import { setGain, soundAlone } from '../../../model/editing/clipSound';
import { clipEnd } from '../../../model/timeline/lookup';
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
  /** dB that bring each clip's peaks to the value; null before they were measured for it. */
  measured: ReadonlyMap<string, number> | null;
}

/** Frames that are mixed at a time. */
const BLOCK = 500;
/** dB. A clip that has nothing louder is silent, and isn't normalised. */
const SILENCE = -100;

const isNormalizing = ({ mode }: Gain): boolean => mode === 'normalize-max' || mode === 'normalize-all';

/** "+3.0", or the least and the most of several. */
function signed(gains: ReadonlyMap<string, number>): string {
  const ends = [Math.min(...gains.values()), Math.max(...gains.values())].map((gain) => `${gain >= 0 ? '+' : ''}${fixed(gain, 1)}`);
  return [...new Set(ends)].join(' … ');
}

/** dB that bring a clip's loudest sample to a level, whatever sounds beside it. */
async function gainOf(clip: Clip, sequence: Sequence, level: number): Promise<number> {
  const [alone, end] = [soundAlone(sequence, clip), clipEnd(clip)];
  let gain = Infinity;
  for (let from = clip.start; from < end; from += BLOCK) {
    const mix = await audioEngine.renderForExport(from, Math.min(end, from + BLOCK), alone);
    if (mix) gain = Math.min(gain, peakNormalizeGain(mix, level, 'max-peak'));
  }
  return gain;
}

/** What the selected clips lack to the value: all as much as the loudest, or each its own. Nothing, which is told, where none sounds. */
async function measure({ mode, value }: Gain): Promise<ReadonlyMap<string, number> | null> {
  const sequence = activeSequence();
  const gains = new Map<string, number>();
  for (const clip of selectedClips()) {
    const gain = sequence && clip.kind === 'audio' ? await gainOf(clip, sequence, value) : Infinity;
    if (gain < value - SILENCE) gains.set(clip.id, gain);
  }
  if (gains.size === 0) {
    toast('warning', t('Nothing to measure.'));
    return null;
  }
  const least = Math.min(...gains.values());
  if (mode === 'normalize-max') for (const id of gains.keys()) gains.set(id, least);
  toast('info', t('Measured peak: applying {gain} dB', { gain: signed(gains) }));
  return gains;
}

/** A choice with the value beside it, which all of them share. Whoever changes it there means that choice. */
const modeRow = (mode: Gain['mode'], label: string): FormRow<Gain> => ({
  label: '',
  line: [
    { control: 'radio', field: 'mode', label, options: [{ value: mode, label }], also: () => ({ measured: null }) },
    { control: 'number', field: 'value', label, min: -96, max: 24, step: 0.1, precision: 1, unit: ' dB', also: () => ({ mode, measured: null }) },
  ],
});

const applyGain = (gain: Gain) => workOn('audio-gain', async (place) => {
  const { clipIds } = getState().selection;
  const decibels = isNormalizing(gain) ? gain.measured ?? await measure(gain) : gain.value;
  if (decibels === null) return;
  const isStep = place.mutate(t('Audio Gain'), (_, sequence) => sequence !== null && setGain(sequence, clipIds, decibels, gain.mode !== 'set'));
  if (!isStep) setStatus(t('Nothing was changed.'));
});

export default {
  'audio-gain': formDialog<Gain>({
    title: t('Audio Gain'),
    values: () => ({ mode: 'set', value: 0, measured: null }),
    rows: [
      modeRow('set', t('Set Gain to')),
      modeRow('adjust', t('Adjust Gain by')),
      modeRow('normalize-max', t('Normalize Max Peak to')),
      modeRow('normalize-all', t('Normalize All Peaks to')),
      {
        shown: isNormalizing,
        draw: (gain, change) => (
          <>
            <Button size="sm" onClick={() => void measure(gain).then((measured) => change({ measured })).catch((error: unknown) => tellFailure('audio-gain', error))}>
              {t('Measure peaks')}
            </Button>
            {gain.measured !== null && <output>{signed(gain.measured)} dB</output>}
          </>
        ),
      },
    ],
    confirm: (gain) => void applyGain(gain),
  }),
} satisfies DialogViews;
