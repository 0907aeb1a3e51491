import { memo } from 'react';
import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';
import { curveOf } from '../../model/time/curve';
import { hasSpeedRamp } from '../../model/time/speedRamp';
import { useLoaded } from '../../ui';
import { useStripKey } from './drawnAnew';
import type { Part } from './FilmStrip';
import './strips.css';
import type { SoundLevels } from './soundLevels';
import { drawnSound, levelsKey, LEVELS_PER_SECOND, requestSoundLevels } from './soundLevels';

/** Pixels from one bar to the next. */
const BAR = 3;
/** Bars that are drawn as one picture. */
const BARS_PER_PIECE = 600;
/** Of a height of 100. */
const TALLEST = 46;
const MIDDLE = 50;
/** A file's loudest moment is as tall as can be, unless it is quieter than this. */
const QUIETEST = 0.05;

interface Span {
  /** Places in the levels, with fractions. */
  start: number;
  end: number;
  /** Bars that share the span. */
  bars: number;
  /** The clip, where it runs through the span at changing speeds. */
  ramped?: Clip;
}

/** How much a clip with a ramp has played, of the source that its speed takes, when a share of it has passed. */
function playedShare(clip: Clip, share: number): number {
  const { at } = curveOf(clip);
  return Math.abs(at(clip.start + clip.duration * share) - at(clip.start)) / (clip.duration * clip.speed.rate);
}

/** The outline of some of the bars: vertical lines around the middle. */
export function barsPath(levels: SoundLevels, { start, end, bars, ramped }: Span, first: number, last: number): string {
  const shareAt = (bar: number) => (ramped ? playedShare(ramped, bar / bars) : bar / bars);
  const placeOf = (bar: number) => Math.floor(start + (end - start) * shareAt(bar));
  const tallest = TALLEST / Math.max(QUIETEST, levels.loudest);
  let path = '';
  for (let bar = first; bar < last; bar++) {
    const from = placeOf(bar);
    const half = Math.max(1, tallest * levels.between(from, Math.max(from + 1, placeOf(bar + 1))));
    path += `M${(bar - first) * BAR + 1} ${(MIDDLE - half).toFixed(1)}v${(2 * half).toFixed(1)}`;
  }
  return path;
}

interface PieceProps extends Span {
  levels: SoundLevels;
  first: number;
  last: number;
  left: number;
  width: number;
}

const Piece = memo(({ levels, first, last, left, width, ...span }: PieceProps) => (
  <svg viewBox={`0 0 ${(last - first) * BAR} 100`} preserveAspectRatio="none" style={{ left, width }}>
    <path d={barsPath(levels, span, first, last)} />
  </svg>
));

interface WaveformProps extends Part {
  item: ProjectItem;
  clip: Clip;
  /** Of the whole box. */
  width: number;
  /** Source frames, counted like the clip's in-point, that pass in a second of the file. */
  fps: number;
}

/** How loud a clip is, bar by bar. Only what is in the visible part of the box is drawn. */
export function Waveform({ item, clip, width, fps, from, to }: WaveformProps) {
  const { inPoint, duration, speed } = clip;
  const sound = drawnSound(item, clip);
  const levels = useLoaded(useStripKey(sound ? levelsKey(sound.path, sound.channels) : null), () => requestSoundLevels(sound!.path, sound!.channels));
  if (!levels) return null;
  const bars = Math.max(1, Math.floor(width / BAR));
  const start = inPoint * LEVELS_PER_SECOND / fps;
  const end = (inPoint + duration * speed.rate) * LEVELS_PER_SECOND / fps;
  const ramped = hasSpeedRamp(clip) ? clip : undefined;
  const pieces = [];
  for (let first = 0; first < bars; first += BARS_PER_PIECE) {
    const last = Math.min(bars, first + BARS_PER_PIECE);
    const left = first / bars * width;
    const piece = (last - first) / bars * width;
    if (left < to && left + piece > from) {
      pieces.push(<Piece key={first} {...{ levels, start, end, bars, ramped, first, last, left }} width={piece} />);
    }
  }
  return <span className="media-wave">{pieces}</span>;
}
