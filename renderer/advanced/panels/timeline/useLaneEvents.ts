/*
 * Turns pointer, click and focus events that bubble up from the tracks into selections, drags and
 * commands. A press is sorted first by area (work area, ruler, lanes), then by tool, and last by
 * the thing under the pointer, which picks the drag hook to start. Keyboard clicks and focus take
 * another path, through the `data-thing` and `data-marker` attributes of the elements. The two
 * share `gathered`, so that moving the focus does not undo a selection built up with Shift.
 */
import { useRef } from 'react';
import type { FocusEvent, MouseEvent, PointerEvent } from 'react';
import { around, isFocusReturning } from '../../../ui';
import { useTaken } from '../../controls';
import { dispatch } from '../../core/registry/commands';
import type { Selection } from '../../core/state/selection';
import { selectCues, selectOnly } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { seek } from '../../media/transport';
import { cursorFor } from './cursor';
import { planTransitionLength } from './drags/clipPlans';
import { dragAlong, useClipDrag } from './drags/useClipDrag';
import { useMarquee } from './drags/useMarquee';
import { usePan } from './drags/usePan';
import { usePlayheadDrag } from './drags/usePlayheadDrag';
import { useWorkArea } from './drags/useWorkArea';
import { useKeyframes } from './keyframes/useKeyframes';
import { markerOf, openMenu, openThing } from './opening';
import { pressClip, razorSnap } from './pressClip';
import { Lanes } from './scene';
import { choose, gapAt, gather } from './selecting';
import type { Thing } from './things';
import { thingUnder } from './things';
import { showSnap, zoomBy } from './view';

/**
 * The factor for one click of the zoom tool: as it is with Alt, inverted without.
 */
const ZOOM = 1.5;
/** Pixels from a marker's middle to its edge. */
const MARKER = 4;

/** Clears a marker that was pressed. False once the playhead has gone on along the film: then what is selected is meant. */
function clearPressed(markerId: string): false | void {
  const { playhead, timelineView: { scale } } = getState();
  const marker = markerOf(markerId);
  // Half a marker's width is turned into frames, as a press beside its middle leaves the playhead
  // slightly off: 8 frames at a scale of 2. Rounding up allows at least one frame when zoomed far
  // in. A marker that no longer exists also gives false.
  if (!marker || Math.abs(marker.start - playhead) > Math.ceil(MARKER * scale)) return false;
  seek(marker.start, 'program');
  void dispatch('markers.clearSelectedMarker', { markerId });
}

/** What a hand and the keyboard do to the tracks, heard in one place. */
export function useLaneEvents() {
  // The selection as the last keyboard click with Shift left it, compared by identity in
  // `onFocus`. A ref will do, since nothing drawn depends on it.
  const gathered = useRef<Selection>(null);
  const dragClip = useClipDrag();
  const dragPlayhead = usePlayheadDrag();
  const dragWorkArea = useWorkArea();
  const drawMarquee = useMarquee();
  const pan = usePan();
  const editKeyframes = useKeyframes();
  const [, takeMarker] = useTaken(clearPressed);

  const pressThing = (event: PointerEvent<HTMLElement>, thing: Thing | undefined) => {
    switch (thing?.kind) {
      case 'keyframe':
      case 'key-lane': editKeyframes(event, thing); break;
      case 'clip': {
        // `pressClip` may give no drag, and then the press ends here.
        const drag = pressClip(event, thing);
        if (drag) dragClip(event, drag);
        break;
      }
      case 'transition': {
        // One frame serves both the plan and the drag, so the change in length is counted from
        // where the press began.
        const pressedAt = new Lanes(event.currentTarget).frame(event.clientX);
        selectOnly({ transitionIds: [thing.transition.id] });
        dragClip(event, dragAlong(planTransitionLength(thing.transition, pressedAt), pressedAt));
        break;
      }
      case 'cue':
        if (event.shiftKey) gather(thing.cue.id, 'cue');
        else selectCues(thing.cue.id);
        // Runs with and without Shift, so the caption track follows the cue pressed last.
        set({ captionTrackId: thing.trackId });
        break;
      default:
        // Reached for bare track and for no thing at all. Over a track the gap at that frame is
        // selected; elsewhere the gap is null. Either way a marquee can start from here.
        selectOnly({ gap: thing ? gapAt(thing.row, new Lanes(event.currentTarget).frame(event.clientX)) : null });
        drawMarquee(event);
    }
  };

  const pressLanes = (event: PointerEvent<HTMLElement>) => {
    // Read at the moment of the press, so the handler needs no new render when the tool changes.
    const { tool } = getState();
    // Tools for the view never touch the film, whatever lies under them.
    if (tool === 'hand') pan(event);
    else if (tool === 'zoom') zoomBy(event.altKey ? ZOOM : 1 / ZOOM, new Lanes(event.currentTarget).place({ x: event.clientX, y: event.clientY }).x);
    else pressThing(event, thingUnder(event));
  };

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // Asked before the ruler, so a press that lies within both moves the work area and leaves
      // the playhead alone.
      if (around(event, '.tracks-work-area')) dragWorkArea(event);
      else if (around(event, '.tracks-ruler')) {
        dragPlayhead(event);
        // A press on the ruler beside any marker hands over null instead of an id.
        takeMarker(around(event, '[data-marker]')?.dataset.marker ?? null);
      } else if (event.button === 0 && around(event, '.tracks-lanes')) pressLanes(event);
    },

    onPointerMove(event: PointerEvent<HTMLElement>) {
      // With a button held a drag may be under way, and hovering must not change its cursor or
      // snap line.
      if (event.buttons !== 0) return;
      const { tool } = getState();
      const lanes = around(event, '.tracks-lanes');
      const thing = lanes ? thingUnder(event) : undefined;
      if (lanes) lanes.style.cursor = cursorFor(thing, tool);
      const isCutting = tool === 'razor' && thing?.kind === 'clip';
      // Also clears the line: whenever the razor is not over a clip, or finds nothing to snap to,
      // null is shown.
      showSnap((isCutting ? razorSnap(thing, new Lanes(event.currentTarget).frame(event.clientX)) : undefined) ?? null);
    },

    onPointerLeave({ buttons }: PointerEvent<HTMLElement>) {
      // A drag that leaves the tracks with its button held keeps its snap line.
      if (buttons === 0) showSnap(null);
    },

    onDoubleClick: openThing,
    onContextMenu: openMenu,

    /** Keys and screen readers click without a pointer, which has selected already where it pressed. */
    onClick(event: MouseEvent<HTMLElement>) {
      // `detail` counts pointer clicks, so it is 0 for Enter, Space or a click made by assistive
      // software.
      if (event.detail !== 0) return;
      const markerId = around(event, '[data-marker]')?.dataset.marker;
      const { thing, kind } = around(event, '[data-thing]')?.dataset ?? {};
      if (markerId !== undefined) void dispatch('markers.editMarker', { markerId });
      else if (thing !== undefined && event.shiftKey) gathered.current = gather(thing, kind);
      else if (thing !== undefined) choose(thing, kind);
    },

    onFocus(event: FocusEvent<HTMLElement>) {
      const { thing, kind } = around(event, '[data-thing]')?.dataset ?? {};
      // Whoever gathers clips by Shift and Enter keeps them on the way to the next.
      if (thing === undefined || !event.target.matches(':focus-visible') || isFocusReturning()) return;
      // After Shift and Enter on one clip, Tab to the next finds the same selection object and
      // leaves it alone. Once anything else has replaced the selection, the identities differ and
      // focus selects again.
      if (getState().selection !== gathered.current) choose(thing, kind);
    },
  };
}
