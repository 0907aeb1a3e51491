/*
 * Draws a panel with a live level meter, its scale and switches, and a section that measures the
 * loudness of the sequence's beginning on demand. Range, peaks and valleys are local state handed
 * to the meter, while mono goes to the audio engine and solo into the project. A measurement runs
 * in the engine, and its figures arrive through useMeters, not as a return value. The radar
 * settings only change how that reading is written and judged.
 */
import { useState } from 'react';
import type { CSSProperties } from 'react';
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import { defaultRadarSettings, formatLoudness, METER_RANGES, radarRange } from '../../../audio/loudness/meters';
import type { LoudnessRadarSettings, LoudnessReading, LoudnessUnit } from '../../../audio/types';
import { Button, Checkbox, classes, Icon, NumberField, Section, SelectField } from '../../../ui';
import type { PanelViews } from '../../core/registry/panels';
import { activeSequence, adjustProject, projectCheckpoint } from '../../core/store/edits';
import { tellFailure } from '../../core/store/notices';
import { useSequence } from '../../core/store/useApp';
import { audioEngine } from '../../media/playback/audioEngine';
import './audioMeters.css';
import { LiveMeter, meterFill, useMeters } from './meters';

/** Levels in dBFS that stand beside the meter, and how high it is. */
const LABELS = [0, -6, -12, -24, -36, -48, -60];
/**
 * Both in pixels, as React writes a bare number for height in px. The labels are spaced by the
 * same HEIGHT that the scale is drawn with.
 */
const [HEIGHT, LEAST_DISTANCE] = [160, 12];

/** The labels within a range, without those that would touch the one above. */
function labelsWithin(range: number): number[] {
  // Pixels from the top, so a fuller meter gives a smaller number: a fill of 0.9 lies at 16, one
  // of 0.85 at 24.
  const placeOf = (level: number) => (1 - meterFill(level, range)) * HEIGHT;
  let last = -Infinity;
  return LABELS.filter((level) => {
    // Relies on LABELS running from loud to quiet, as each is compared with the last one kept.
    // With places 16 and 24 the gap is 8, under 12, so the second is dropped and the next is again
    // measured from 16.
    if (-level > range || placeOf(level) - last < LEAST_DISTANCE) return false;
    last = placeOf(level);
    return true;
  });
}

const decibels = (value: number): string => String(value).replace('-', '−');

const UNITS: readonly LoudnessUnit[] = ['LUFS', 'LKFS', 'LU'];
const SCALES = [{ value: 'ebu-9', label: t('EBU +9') }, { value: 'ebu-18', label: t('EBU +18') }];
/**
 * Select options carry strings, so the panel writes its range as one for the field and turns the
 * choice back with Number.
 */
const RANGES = METER_RANGES.map((range) => ({ value: String(range), label: t('{r} dBFS', { r: range }) }));

/** Seconds from the film's start that are measured. */
const MEASURED = 30;

function Results({ loudness, settings }: { loudness: LoudnessReading; settings: LoudnessRadarSettings }) {
  const { unit, targetLoudness, maxTruePeak, scale } = settings;
  // A number stays with its unit.
  const written = (value: number) => formatLoudness(value, unit, targetLoudness).replace(' ', '\u00a0');
  const [low, high] = radarRange(scale, targetLoudness);
  // Compared unrounded and strictly: with a maximum of -1, a peak of -1 passes, while -0.96 is
  // marked although one decimal shows it as -1.
  const isOver = loudness.truePeak > maxTruePeak;
  return (
    <div className="loudness" role="status">
      <p>{t('Integrated {value}', { value: written(loudness.integrated) })}</p>
      <p>{t('Short-term max {value}', { value: written(loudness.shortTermMax) })}</p>
      <p>{t('Momentary max {value}', { value: written(loudness.momentaryMax) })}</p>
      <p>{t('LRA {range} LU', { range: fixed(loudness.range, 1) })}</p>
      <p className={classes(isOver && 'is-over')} data-tip={isOver ? t('Above the maximum true peak') : undefined}>
        {isOver && <Icon name="warning" size={12} />}
        {t('True peak {truePeak} dBTP', { truePeak: fixed(loudness.truePeak, 1) })}
      </p>
      <p className="mv-hint">{t('scale {low}…{high}', { low, high })}</p>
    </div>
  );
}

/** Measures the film's beginning. A file that can't be read is named. */
async function measure(): Promise<void> {
  const sequence = activeSequence();
  if (!sequence) return;
  // Taken before the wait, so that the catch can tell whether the same project is still open when
  // a failure arrives.
  const { session } = projectCheckpoint();
  const { num, den } = sequence.settings.timebase;
  try {
    // The end is the measured time in units of the timebase, rounded to a whole one: 25/1 gives
    // 750, 30000/1001 gives 899.
    await audioEngine.measureRange(0, Math.round(MEASURED * num / den));
  } catch (error) {
    // Another project ends what is measured of this one.
    if (projectCheckpoint().session === session) tellFailure('Measuring the loudness', error);
  }
}

function LoudnessRadar() {
  const [settings, setSettings] = useState(defaultRadarSettings);
  const [isBusy, setBusy] = useState(false);
  const loudness = useMeters((reading) => reading.loudness);
  // Merges into the settings of the current render, so two calls within one event would keep only
  // the second part.
  const change = (part: Partial<LoudnessRadarSettings>) => setSettings({ ...settings, ...part });
  return (
    <Section title={t('Loudness Radar')} defaultOpen={false}>
      <SelectField
        label={t('Loudness unit')} hideLabel size="sm" options={UNITS.map((unit) => ({ value: unit, label: unit }))} value={settings.unit}
        onChange={({ target }) => change({ unit: target.value as LoudnessUnit })}
      />
      <SelectField
        label={t('Radar scale')} hideLabel size="sm" options={SCALES} value={settings.scale}
        onChange={({ target }) => change({ scale: target.value as LoudnessRadarSettings['scale'] })}
      />
      <label>
        <span>{t('Target loudness')}</span>
        <NumberField
          label={t('Target loudness')} min={-40} max={0} step={0.5} precision={1} width={48} value={settings.targetLoudness}
          onPreview={(value) => value !== null && change({ targetLoudness: value })} onCommit={(targetLoudness) => change({ targetLoudness })}
        />
      </label>
      <label>
        <span>{t('Maximum true peak')}</span>
        <NumberField
          label={t('Maximum true peak')} min={-12} max={0} step={0.1} precision={1} width={48} value={settings.maxTruePeak}
          onCommit={(maxTruePeak) => change({ maxTruePeak })}
        />
      </label>
      <Button
        size="sm" busy={isBusy} className="loudness-measure" tip={t('Measures the first {seconds} seconds of the sequence', { seconds: MEASURED })}
        onClick={() => {
          setBusy(true);
          // A failed measurement is reported inside measure, and without a sequence it returns at
          // once; finally frees the button in either case.
          void measure().finally(() => setBusy(false));
        }}
      >
        {t('Measure (ITU-R BS.1770)')}
      </Button>
      {loudness && <Results loudness={loudness} settings={settings} />}
    </Section>
  );
}

function AudioMetersPanel() {
  const [range, setRange] = useState(60);
  const [isStatic, setStatic] = useState(false);
  const [showValleys, setShowValleys] = useState(false);
  // Read from the engine at mount, so a reopened panel shows what is in force. A change must write
  // both: the engine for the sound, the state to redraw the checkbox.
  const [isMono, setMono] = useState(audioEngine.monitorMono);
  // Null disables the solo checkbox. A soloInPlace that was never stored counts as on, since only
  // false unticks it.
  const sequence = useSequence();
  return (
    <div className="meters">
      <div className="meters-scale" style={{ height: HEIGHT }}>
        <LiveMeter range={range} isStatic={isStatic} showValleys={showValleys} />
        {labelsWithin(range).map((level) => <span key={level} style={{ '--fill': meterFill(level, range) } as CSSProperties}>{decibels(level)}</span>)}
      </div>
      <SelectField label={t('Dynamic range')} hideLabel size="sm" options={RANGES} value={String(range)} onChange={({ target }) => setRange(Number(target.value))} />
      <Checkbox label={t('Static Peaks')} checked={isStatic} onChange={setStatic} />
      <Checkbox label={t('Show Valleys')} checked={showValleys} onChange={setShowValleys} />
      <Checkbox
        label={t('Monitor Mono')} checked={isMono}
        onChange={(checked) => {
          audioEngine.monitorMono = checked;
          setMono(checked);
        }}
      />
      <Checkbox
        label={t('Solo in Place')} checked={sequence !== null && sequence.master.soloInPlace !== false} disabled={!sequence}
        onChange={(checked) => adjustProject((_, draft) => { if (draft) draft.master.soloInPlace = checked; })}
      />
      <LoudnessRadar />
    </div>
  );
}

export default { 'audio-meters': AudioMetersPanel } satisfies PanelViews;
