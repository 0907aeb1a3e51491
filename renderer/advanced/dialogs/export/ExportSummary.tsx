import { useMemo } from 'react';
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import { formatById, hasPicture } from '../../../../src/core/export/exportFormats';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { estimateFileSize } from '../../../../src/core/export/fileSize';
import { workable } from '../../../../src/core/export/workable';
import type { Sequence } from '../../../../src/core/model/sequence';
import { framesToSeconds } from '../../../../src/core/time/rational';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { blackRanges } from '../../../model/frameGraph/blackRanges';
import { numberText } from '../../../ui';
import { getState } from '../../core/store/store';
import { seenCaptions, showsNestedCaptions } from '../../media/export/captionFile';
import { shakingClips } from '../../media/tracking/steadyClip';
import { addedToPicture } from './addedToPicture';
import { replacedChoices } from './replacedChoices';

const GIGABYTE = 1e9;
/** Stretches without a picture that are told by their times. */
const MOST_TOLD = 3;

const sizeText = (bytes: number): string => (bytes > GIGABYTE
  ? t('{value} GB', { value: fixed(bytes / GIGABYTE, 2) }) : t('{value} MB', { value: fixed(bytes / 1e6, 1) }));

function soundText({ exportAudio, audioChannels, audioSampleRate }: ExportSettings): string {
  const layout = audioChannels === 1 ? t('Mono') : audioChannels === 6 ? '5.1' : t('Stereo');
  return exportAudio ? t('{layout} {rate} Hz', { layout, rate: String(audioSampleRate) }) : t('No audio');
}

/** How loud the sound is made, also when that is still set from the last film. */
function loudnessText({ exportAudio, effects: { loudnessNormalization } }: ExportSettings): string | null {
  return exportAudio && loudnessNormalization?.enabled ? numberText(loudnessNormalization.targetLufs, 1, ' LUFS') : null;
}

/** The tracks that are heard alone, while they silence others. A solo that was forgotten leaves a film without its music. */
function soloedNames({ audioTracks }: Sequence): string {
  const isSilenced = audioTracks.some(({ solo, muted, clips }) => !solo && !muted && clips.length > 0);
  return isSilenced ? audioTracks.flatMap(({ solo, name }) => (solo ? name : [])).join(', ') : '';
}

/** Bits for each pixel below which moving pictures fall into blocks. The newer encoders need half of them. */
const LEAST_BITS = { h264: 0.1, others: 0.05 };

function isBlocky({ format, bitrateMode, targetBitrateMbps, width, height, frameRate: { num, den } }: ExportSettings): boolean {
  const bits = targetBitrateMbps * 1e6 * den / (width * height * num);
  return formatById(format).bitrateModes !== undefined && bitrateMode !== 'CQ' && bits < LEAST_BITS[format === 'h264' ? format : 'others'];
}

export interface ExportSummaryProps {
  settings: ExportSettings;
  sequence: Sequence;
  range: readonly [start: number, end: number];
}

/** What the film will be. */
export function ExportSummary({ settings, sequence, range: [start, end] }: ExportSummaryProps) {
  const { timebase, displayFormat, audioSampleRate } = sequence.settings;
  const seconds = framesToSeconds(Math.max(0, end - start), timebase);
  const added = addedToPicture(settings);
  const made = workable(settings);
  const replaced = replacedChoices(settings);
  const loudness = loudnessText(settings);
  const soloed = soloedNames(sequence);
  const { project } = getState();
  const isWithoutCaptions = hasPicture(settings) && settings.captions.mode === 'none'
    && (seenCaptions(sequence).length > 0 || showsNestedCaptions({ project, sequence, start, end }));
  const allBlack = useMemo(() => blackRanges(project, sequence, [start, end]), [project, sequence, start, end]);
  const shaking = useMemo(() => shakingClips({ project, sequence }, start, end).map(({ name }) => name), [project, sequence, start, end]);
  const black = hasPicture(settings) ? allBlack : [];
  const timeText = (frame: number) => formatFramesAs(frame, timebase, displayFormat, audioSampleRate);
  const timeOf = (frame: number) => <time>{timeText(frame)}</time>;
  const untold = black.slice(MOST_TOLD).map(([from, to]) => `${timeText(from)} → ${timeText(to)}`);
  return (
    <aside className="export-summary">
      <h3>{t('Summary')}</h3>
      <p>{formatById(settings.format).label}</p>
      {hasPicture(settings) ? (
        <>
          <p>{`${settings.width} × ${settings.height}`}</p>
          <p>{t('{value} fps', { value: fixed(settings.frameRate.num / settings.frameRate.den, 3) })}</p>
          {isBlocky(settings) && <p>{t('The target bitrate is low for pictures of this size and rate: movement may fall into blocks.')}</p>}
        </>
      ) : formatById(settings.format).kind !== 'audio' && <p>{t('No picture')}</p>}
      <p>{soundText(made)}</p>
      {made.exportAudio && made.audioChannels === 6 && <p>{t('Films are mixed in stereo: the other four channels of 5.1 stay silent.')}</p>}
      {made.exportAudio && soloed && <p>{t('Only {tracks} will be heard: “Solo” is on.', { tracks: soloed })}</p>}
      {loudness && <p>{loudness}</p>}
      {replaced.length > 0 && <h3>{t('Not possible as chosen')}</h3>}
      {replaced.map((given) => <p key={given}>{given}</p>)}
      {added.length > 0 && <h3>{t('Effects')}</h3>}
      {added.map((name) => <p key={name}>{name}</p>)}
      {hasPicture(settings) && shaking.length > 0 && (
        <p>{t('Without an analysis, Warp Stabilizer does nothing in {clips}.', { clips: [...new Set(shaking)].join(', ') })}</p>
      )}
      {isWithoutCaptions && <p>{t('Without the captions that the monitor shows. “Captions” puts them in.')}</p>}
      <h3>{t('Range')}</h3>
      <p>{timeOf(start)} → {timeOf(end)}</p>
      <p>{t('{durationSeconds} s · {value} frames', { durationSeconds: fixed(seconds, 2), value: String(end - start) })}</p>
      {black.length > 0 && <h3>{t('Black, without a picture')}</h3>}
      {black.slice(0, MOST_TOLD).map(([from, to]) => <p key={from}>{timeOf(from)} → {timeOf(to)}</p>)}
      {untold.length > 0 && <p data-tip={untold.join(', ')}>…</p>}
      <h3>{t('Estimated file size')}</h3>
      <p className="export-size">{sizeText(estimateFileSize(made, seconds))}</p>
      <p className="export-note">{t('The engine renders each frame and pipes it to ffmpeg; the queue shows live progress in the Progress panel.')}</p>
    </aside>
  );
}
