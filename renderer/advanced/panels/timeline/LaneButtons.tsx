/*
 * Lays transparent buttons over the clips, transitions and captions of the timeline, so that they
 * can be reached by keyboard and read out. Each change to the sequence, view, size or selection
 * restarts a timer, and when it runs out the current values are kept as one snapshot. The buttons
 * are worked out from that snapshot alone. Until the next one, the layer around them is merely
 * shifted by the distance scrolled since.
 */
import { memo, useEffect, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { getTransition } from '../../../../src/core/catalogue/transitionRegistry';
import type { Sequence } from '../../../../src/core/model/sequence';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { spokenText } from '../../../model/captions/spokenText';
import { useStore } from '../../../ui';
import type { Selection } from '../../core/state/selection';
import type { TimelineViewState } from '../../core/state/timeline';
import { useApp, useSelection } from '../../core/store/useApp';
import { NARROWEST, spanOf, TRANSITION_HEIGHT } from './geometry';
import type { Row } from './rows';
import { rowsOf } from './rows';
import { stage } from './stage';

/** Milliseconds for which the lanes lie still before their buttons are renewed. */
const REST = 150;

/** The lanes as they lay when they last came to rest. Pixels. */
interface Resting {
  sequence: Sequence;
  view: TimelineViewState;
  top: number;
  width: number;
  height: number;
  selection: Selection;
  /** The clip that has the focus keeps its button, also out of sight. */
  focused?: string;
}

interface ButtonFacts {
  id: string;
  kind: 'clip' | 'transition' | 'cue';
  name: string;
  tip: string;
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Of the tracks in sight, and of the next ones above and below with anything on them: whoever walks there by Tab brings them into sight. */
function buttonsAt({ sequence, view, top, width, height, focused }: Resting): ButtonFacts[] {
  const { timebase, displayFormat } = sequence.settings;
  const time = (frame: number) => formatFramesAs(frame, timebase, displayFormat);
  const buttonsOf = (row: Row): ButtonFacts[] => {
    // Relative to the visible top, so a row above it gets a negative value.
    const place = { top: row.top - top, height: row.height };
    const inSight = <Item extends { id: string; start: number; duration: number }>(
      items: readonly Item[], least: number, facts: (item: Item) => Pick<ButtonFacts, 'kind' | 'name' | 'tip'>,
    ) => items.flatMap((item): ButtonFacts[] => {
      const span = spanOf(view, item, least);
      // An item that merely touches an edge is out. At a width of 800, one from -20 to 10 gets a
      // button, one that starts at 800 does not.
      return (span.left < width && span.left + span.width > 0) || item.id === focused ? [{ id: item.id, ...place, ...span, ...facts(item) }] : [];
    });
    if (row.kind === 'caption') {
      return inSight(row.track.cues, NARROWEST.cue, ({ text }) => ({ kind: 'cue', name: spokenText(text), tip: spokenText(text) }));
    }
    // Clips come before transitions, which sets both the Tab order and what lies on top where they
    // overlap. A clip at rate 1.5 has "150%" in its tip.
    return [
      ...inSight(row.track.clips, NARROWEST.clip, ({ name, start, duration, speed: { rate } }) => ({
        kind: 'clip',
        name: t('{name}, {start} to {end}', { name, start: time(start), end: time(start + duration) }),
        tip: rate === 1 ? name : `${name} · ${Math.round(rate * 100)}%`,
      })),
      ...inSight(row.track.transitions, NARROWEST.transition, ({ effectId, duration }) => {
        // An effect that the registry doesn't know is shown by its id.
        const value = getTransition(effectId)?.name ?? effectId;
        return { kind: 'transition', name: value, tip: t('{value} — {duration} frames', { value, duration }) };
      }).map((facts) => ({ ...facts, height: TRANSITION_HEIGHT })),
    ];
  };
  const rows = rowsOf(sequence);
  const isAbove = (row: Row) => row.top + row.height <= top;
  const isBelow = (row: Row) => row.top >= top + height;
  // The nearest row on each side, which relies on the rows being listed from top to bottom. Rows
  // with no button at this scroll position are passed over. If there is none, the undefined entry
  // matches no row.
  const next = [rows.findLast((row) => isAbove(row) && buttonsOf(row).length > 0), rows.find((row) => isBelow(row) && buttonsOf(row).length > 0)];
  return rows.filter((row) => next.includes(row) || !(isAbove(row) || isBelow(row))).flatMap(buttonsOf);
}

/**
 * The snapshot's fields are passed as separate props and stay the same between rests, so memo
 * skips this list while the layer around it moves.
 */
const Buttons = memo((resting: Resting) => {
  const { clipIds, transitionIds, cueIds } = resting.selection;
  // One set serves all three kinds, so an id must not occur in two of them.
  const selected = new Set([...clipIds, ...transitionIds, ...cueIds]);
  return buttonsAt(resting).map(({ id, kind, name, tip, ...place }) => (
    <button
      key={id} type="button" data-thing={id} data-kind={kind} aria-pressed={selected.has(id)} aria-label={name} data-tip={tip} style={place}
    />
  ));
});

/** Transparent buttons over what lies on the lanes, for the keyboard, screen readers and tooltips. */
export function LaneButtons({ sequence }: { sequence: Sequence }) {
  const view = useApp(({ timelineView }) => timelineView);
  const selection = useSelection();
  const top = useStore(stage, (state) => state.top);
  const width = useStore(stage, (state) => state.width);
  const height = useStore(stage, (state) => state.height);
  const [resting, setResting] = useState<Resting | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => {
      const { activeElement } = document;
      // The focus is read when the timer fires, so it is the element focused at that moment. A
      // move of the focus alone takes no new snapshot.
      setResting({ sequence, view, top, width, height, selection, focused: activeElement instanceof HTMLElement ? activeElement.dataset.thing : undefined });
    }, REST);
    return () => clearTimeout(timer);
  }, [sequence, view, top, width, height, selection]);
  // Nothing is drawn before the first rest. After a scroll from 400 to 430 the layer moves by -30
  // pixels, along with the lanes.
  return resting && (
    <div className="tracks-buttons" style={{ transform: `translate(${resting.view.scroll - view.scroll}px, ${resting.top - top}px)` }}>
      <Buttons {...resting} />
    </div>
  );
}
