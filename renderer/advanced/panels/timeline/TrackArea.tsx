/*
 * Lays out the ruler, the scrolling rows and the lines drawn over them, and connects the hooks
 * that handle wheel, pointer, drops and keys. The hooks for the wheel, the sequence's view, the
 * revealed clip and the rows' place share one ref to the scrolling element. Ruler, snap line and
 * playhead lie outside that element, so scrolling the rows does not carry them along.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { useElementSize, useKeys, useStore } from '../../../ui';
import { keysFromEvent } from '../../core/keys/chords';
import { commandForKeys } from '../../core/keys/keyboardLayout';
import { dispatch } from '../../core/registry/commands';
import { getState } from '../../core/store/store';
import { useSequence } from '../../core/store/useApp';
import { Carried, Marquee } from './Carried';
import { dropTarget } from './drags/dropTarget';
import { LaneButtons } from './LaneButtons';
import { Playhead, SnapLine } from './Playhead';
import { rowsHeight, rowsOf } from './rows';
import { Ruler } from './Ruler';
import { stage } from './stage';
import { TrackHeaders } from './TrackHeaders';
import { useLaneEvents } from './useLaneEvents';
import { useLanesPicture } from './useLanesPicture';
import { useRevealedClip } from './useRevealedClip';
import { useRowsPlace } from './useRowsPlace';
import { useSequenceView } from './useSequenceView';
import { useWheel } from './useWheel';

/** The ruler, and below it the tracks with their names. */
export function TrackArea() {
  const sequence = useSequence();
  const scroller = useRef<HTMLDivElement>(null);
  const wheel = useWheel(scroller);
  const picture = useLanesPicture();
  const events = useLaneEvents();
  // React calls dropTarget as the initial state and keeps that result, so later renders spread the
  // same handlers.
  const [drops] = useState(dropTarget);
  const isDragging = useStore(stage, ({ drag, carried }) => drag !== null || carried !== null);
  // While something is in the hand, no key changes the film under it. Whether it snaps is part of the movement.
  useKeys('drag', (event) => {
    // The key is looked up in the current shortcuts, so a reassigned snap key works during a drag
    // too. Ignoring repeats keeps a held key from switching back and forth.
    if (commandForKeys(getState().shortcuts, keysFromEvent(event), 'timeline') === 'sequence.snap' && !event.repeat) void dispatch('sequence.snap');
    // False for Escape alone, and true for every other key, whether or not it switched snapping.
    return event.key !== 'Escape';
  }, isDragging);
  const [measure, size] = useElementSize();
  // The size of the lanes goes to stage before the browser paints; ruler, navigator and track
  // headers read it there.
  useLayoutEffect(() => stage.set(size), [size]);
  useSequenceView(scroller);
  useRevealedClip(scroller);
  const followScroll = useRowsPlace(scroller, size.height);
  // This return must stay below all hooks, because React needs the same hooks in the same order on
  // every render.
  if (!sequence) return null;
  const rows = rowsOf(sequence);
  return (
    <div ref={wheel} className="tracks-area" dir="ltr" {...events} {...drops}>
      <Ruler />
      <div ref={scroller} className="tracks-rows" data-held={isDragging || undefined} onScroll={followScroll}>
        <div className="tracks-sheet" style={{ height: rowsHeight(rows) }}>
          <TrackHeaders rows={rows} />
          <div ref={measure} className="tracks-lanes" role="group" aria-label={t('Clips')}>
            <canvas ref={picture} className="mv-drawn" />
            <canvas className="mv-drawn" hidden />
            <LaneButtons sequence={sequence} />
            <Carried />
            <Marquee />
          </div>
        </div>
      </div>
      <SnapLine />
      <Playhead />
    </div>
  );
}
