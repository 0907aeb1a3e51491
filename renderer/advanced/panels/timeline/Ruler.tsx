/*
 * Draws the strip above the tracks: time ticks, the marked range, the work area, markers and the
 * bars of rendered parts. Ruler takes scale and scroll from the timeline view and the width from
 * stage, then shifts one film layer by the scroll. The parts inside it therefore place themselves
 * at frame / scale and know nothing of scrolling. Only the ticks are limited to a stretch around
 * what is in sight; the other parts are drawn for the whole sequence.
 */
import { memo } from 'react';
import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { Rational } from '../../../../src/core/time/rational';
import type { TimeDisplayFormat } from '../../../../src/core/time/timecode';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { useStore } from '../../../ui';
import { useApp, useSequence } from '../../core/store/useApp';
import { RenderedBars } from './RenderedBars';
import { stage } from './stage';
import { tickFrames } from './tickStep';
import { useTimeFormat, useTimeWriter } from './useTimeWriter';

/** Ticks are drawn by so many pixels at a time: scrolling rarely draws any. */
const PAGE = 400;

interface MarksProps {
  sequence: Sequence;
  /** Frames per pixel. */
  scale: number;
  /** Pixels along the film between which ticks are drawn. */
  from: number;
  to: number;
}

/**
 * Ticks get the timebase and format instead of the sequence, so a new sequence object alone does
 * not draw them again.
 */
interface TicksProps extends Omit<MarksProps, 'sequence'> {
  timebase: Rational;
  format: TimeDisplayFormat | undefined;
  write(frame: number): string;
}

const Ticks = memo(({ timebase, format, write, scale, from, to }: TicksProps) => (
  tickFrames(scale, from * scale, to * scale, timebase, format).map((frame) => (
    <span key={frame} className="tracks-tick" style={{ left: frame / scale }}>{write(frame)}</span>
  ))
));

/** The range that is marked. A single mark is seen, too: the next clip goes there. */
const MarkedRange = memo(({ sequence, scale }: Omit<MarksProps, 'from' | 'to'>): ReactNode => {
  // Null means unmarked while 0 is a real mark, hence the checks against null. A missing side
  // falls back to the start or the end of the sequence: with only an in point of 100, a duration
  // of 600 and a scale of 5, the range starts at 20 and is 100 pixels wide.
  const { inPoint, outPoint } = sequence;
  if (inPoint === null && outPoint === null) return null;
  const [from, to] = [inPoint ?? 0, outPoint ?? sequenceDuration(sequence)];
  return <div className="tracks-range" style={{ left: from / scale, width: Math.max(2, (to - from) / scale) }} />;
});

/** What else is marked in the sequence: the work area, its markers. */
const Marks = memo(({ sequence: { workAreaStart, workAreaEnd, markers }, scale }: Omit<MarksProps, 'from' | 'to'>): ReactNode => (
  <>
    {workAreaStart !== undefined && workAreaEnd !== undefined && (
      <div
        className="tracks-work-area" data-tip={t('Work area')}
        style={{ left: workAreaStart / scale, width: Math.max(2, (workAreaEnd - workAreaStart) / scale) }}
      />
    )}
    {markers.map(({ id, start, color, name, comment }) => (
      <button
        key={id} type="button" className="tracks-marker" data-marker={id} aria-label={name || comment || t('Marker')} data-tip={name || comment}
        style={{ left: start / scale, background: color }}
      />
    ))}
  </>
));

export function Ruler() {
  const sequence = useSequence();
  const { scale, scroll } = useApp(({ timelineView }) => timelineView);
  const width = useStore(stage, (state) => state.width);
  const format = useTimeFormat();
  const write = useTimeWriter();
  if (!sequence) return null;
  // Both ends snap to whole pages with one spare page on each side, so the props of Ticks stay
  // equal while scrolling within a page. With scroll 1000 and width 900, ticks run from 400 to
  // 2400.
  const from = Math.max(0, Math.floor(scroll / PAGE) - 1) * PAGE;
  const to = (Math.ceil((scroll + width) / PAGE) + 1) * PAGE;
  return (
    <div className="tracks-ruler">
      <div className="tracks-ruler__film" style={{ transform: `translateX(${-scroll}px)` }}>
        <Ticks timebase={sequence.settings.timebase} format={format} write={write} scale={scale} from={from} to={to} />
        <MarkedRange sequence={sequence} scale={scale} />
        <Marks sequence={sequence} scale={scale} />
        <RenderedBars sequence={sequence} scale={scale} />
      </div>
    </div>
  );
}
