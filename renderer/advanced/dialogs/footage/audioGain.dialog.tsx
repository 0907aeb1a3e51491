import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { Sequence, Track } from '../../../../src/core/model/sequence';
import { gainToReach } from '../../../audio/loudness/gainToReach';
import { peakNormalizeGain } from '../../../audio/loudness/meters';
import { setGain } from '../../../model/attributes/clipSound';
import { enabledEffects } from '../../../model/frameGraph/effects';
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

/** In dB, by clip id. */
type Gains = ReadonlyMap<string, number>;

interface Gain {
  mode: 'set' | 'adjust' | 'normalize-max' | 'normalize-all';
  /** dB. */
  value: number;
  /** What was measured last. */
  measured: { choice: Pick<Gain, 'mode' | 'value'>; gains: Gains } | null;
}

/** Frames that are mixed at a time. */
const BLOCK = 500;
/** dB. What is quieter is silence, and isn't normalised. */
const SILENCE = -100;
/** How many blocks are measured again: the loudest ones tell how loud all is. */
const MOST_BLOCKS = 8;

const isNormalizing = ({ mode }: Gain): boolean => mode === 'normalize-max' || mode === 'normalize-all';

/** What brings the peaks to the value; nothing before they were measured for it. */
const measuredGains = ({ mode, value, measured }: Gain): Gains | undefined => (
  measured?.choice.mode === mode && measured.choice.value === value ? measured.gains : undefined
);

const signed = (gain: number): string => `${gain >= 0 ? '+' : ''}${fixed(gain, 1)}`;

/** "+3.0", or the least and the most: "+3.0 … +7.4" */
const spanOf = (gains: Gains): string => [...new Set([Math.min(...gains.values()), Math.max(...gains.values())].map(signed))].join(' … ');

/** A film of nothing but some clips, with a gain of theirs. */
function alone(clips: readonly Clip[], gain: number, sequence: Sequence): Sequence {
  const louder = (track: Track) => track.clips.filter((clip) => clips.includes(clip)).map((clip) => ({ ...clip, gainDb: clip.gainDb + gain }));
  return { ...sequence, audioTracks: sequence.audioTracks.map((track) => ({ ...track, clips: louder(track) })) };
}

interface Block {
  start: number;
  /** What its loudest peak lacks to a level, in dB: less than nothing where it is too loud. */
  missing: number;
}

/** Measures blocks of a film, of which the last one ends with `end`. The loudest come first. It tells how far it is: an hour takes a while. */
async function measureBlocks(film: Sequence, starts: readonly number[], end: number, target: number): Promise<Block[]> {
  const blocks: Block[] = [];
  for (const start of starts) {
    setStatus(t('Measuring: {percent} %', { percent: Math.round(100 * blocks.length / starts.length) }), true);
    const mix = await audioEngine.renderForExport(start, Math.min(end, start + BLOCK), film);
    if (mix) blocks.push({ start, missing: peakNormalizeGain(mix, target, 'max-peak') });
  }
  return blocks.sort((a, b) => a.missing - b.missing);
}

/** The gain that brings the loudest peak of clips to a level in dB, whatever else sounds there. Nothing where they don't sound. */
async function gainOf(clips: readonly Clip[], target: number, sequence: Sequence): Promise<number | undefined> {
  const [from, end] = extentOf(clips);
  let starts = Array.from({ length: Math.ceil((end - from) / BLOCK) }, (_, i) => from + i * BLOCK);
  const missingWith = async (gain: number) => {
    const loudest = (await measureBlocks(alone(clips, gain, sequence), starts, end, target)).slice(0, MOST_BLOCKS);
    starts = loudest.map(({ start }) => start);
    return loudest[0]?.missing ?? Infinity;
  };
  const missing = await missingWith(0);
  if (missing > target - SILENCE) return undefined;
  return clips.some(({ effects }) => enabledEffects(effects).length > 0) ? gainToReach(missingWith, missing) : missing;
}

/** Measures the selected clips: together, which keeps what is loud among them, or each alone, which makes them alike. Tells where none sounds. */
async function measure({ mode, value }: Gain): Promise<Gains | null> {
  const sequence = activeSequence();
  const clips = selectedClips().filter(({ kind }) => kind === 'audio');
  if (!sequence) return null;
  const gains = new Map<string, number>();
  try {
    for (const together of mode === 'normalize-max' && clips.length > 0 ? [clips] : clips.map((clip) => [clip])) {
      const gain = await gainOf(together, value, sequence);
      if (gain !== undefined) for (const { id } of together) gains.set(id, gain);
    }
  } finally {
    setStatus(t('Ready'));
  }
  if (gains.size === 0) toast('warning', t('Nothing to measure.'));
  else toast('info', t('Measured peak: applying {gain} dB', { gain: spanOf(gains) }));
  return gains.size > 0 ? gains : null;
}

/** What the selected sounds have already, in dB. */
const presentGains = (): Gains => new Map(selectedClips().filter(({ kind }) => kind === 'audio').map(({ id, gainDb }) => [id, gainDb]));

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
  // What peaks lack comes on top of the gain that was measured: whoever asks twice doesn't get it twice.
  const before = presentGains();
  const gains = isNormalizing(gain) ? measuredGains(gain) ?? await measure(gain) : new Map(clipIds.map((id) => [id, gain.value]));
  if (gains === null) return;
  const wanted = gain.mode === 'set' ? gains : new Map([...gains].map(([id, added]) => [id, added + (before.get(id) ?? 0)]));
  const isStep = place.mutate(t('Audio Gain'), (_, sequence) => sequence !== null && setGain(sequence, wanted));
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
      { note: () => t('Gain until now: {gain} dB', { gain: spanOf(presentGains()) }), shown: () => [...presentGains().values()].some((gain) => gain !== 0) },
      {
        shown: isNormalizing,
        draw(choice, change) {
          const gains = measuredGains(choice);
          const start = () => measure(choice).then((measured) => { if (measured !== null) change({ measured: { choice, gains: measured } }); });
          return (
            <>
              <Button size="sm" onClick={() => void start().catch((error: unknown) => tellFailure('audio-gain', error))}>{t('Measure peaks')}</Button>
              {gains && <output>{spanOf(gains)} dB</output>}
            </>
          );
        },
      },
    ],
    confirm: (gain) => void applyGain(gain),
  }),
} satisfies DialogViews;
