import { useRef } from 'react';
import type { FocusEvent, MouseEvent, PointerEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip, Marker } from '../../../../src/core/model/clip';
import { marksOfClip } from '../../../model/editing/sourceMarks';
import { addEditAt } from '../../../model/timeline/addEdit';
import { expandSelection } from '../../../model/timeline/links';
import { allTracks } from '../../../model/timeline/lookup';
import { drawnLayers } from '../../../model/titles/layerTree';
import { around } from '../../../ui';
import { useTaken } from '../../controls';
import { editTitle, typeInto } from '../../core/commands/addTitle';
import { editedTitleClip } from '../../core/commands/subjects';
import { openInSource } from '../../core/project/openInSource';
import { dispatch } from '../../core/registry/commands';
import { dialogRegistry } from '../../core/registry/dialogs';
import type { Selection } from '../../core/state/selection';
import { activeSequence, mutate } from '../../core/store/edits';
import { setStatus } from '../../core/store/notices';
import { selectClips, selectCues, setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openContextMenu, openDialog } from '../../core/store/windows';
import { revealPanel } from '../../core/workspace/revealPanel';
import { seek } from '../../media/transport';
import { cursorFor } from './cursor';
import { planSlide, planSlip, planStretch, planTransitionLength, planTrim } from './drags/clipPlans';
import { dragAlong, dragClips, useClipDrag } from './drags/useClipDrag';
import { useMarquee } from './drags/useMarquee';
import { usePan } from './drags/usePan';
import { usePlayheadDrag } from './drags/usePlayheadDrag';
import { useWorkArea } from './drags/useWorkArea';
import { placeOfLane } from './keyframes/edits';
import { useKeyframes } from './keyframes/useKeyframes';
import { Lanes, presentScene } from './scene';
import type { ClipThing, Thing } from './things';
import { thingAt } from './things';
import { zoomBy } from './view';

const ZOOM = 1.5;
/** Pixels from a marker's middle to its edge. */
const MARKER = 4;

/** Tools of which each press counts by itself, also when two come quickly. */
const BY_PRESS: ReadonlySet<string> = new Set(['razor', 'hand', 'zoom']);
const KEYING: ReadonlySet<string> = new Set(['selection', 'pen']);

function thingUnder({ currentTarget, clientX, clientY }: MouseEvent<HTMLElement>, isKeying = KEYING.has(getState().tool)): Thing | undefined {
  const scene = presentScene();
  const { x, y } = new Lanes(currentTarget).place({ x: clientX, y: clientY });
  return scene && thingAt(scene, x, y, isKeying);
}

/** The clip with what is selected together with it. It comes last, and so gets the focus. */
function withPartners(id: string): string[] {
  const sequence = activeSequence();
  return sequence?.linkedSelection ? expandSelection(sequence, [id]).toReversed() : [id];
}

/** Selects what lies before or behind a clip, on its track or on all. */
function selectFrom({ clip, track }: ClipThing, isForward: boolean, everywhere: boolean): void {
  const tracks = everywhere ? allTracks(activeSequence()!) : [track];
  selectClips(tracks.flatMap(({ clips }) => clips.filter(({ start }) => (isForward ? start >= clip.start : start <= clip.start)).map(({ id }) => id)));
  setSelection({ focusedClipId: clip.id });
  setStatus(everywhere
    ? t('To move these clips together, drag one with the Selection Tool.')
    : t('Clips of this track are selected. Hold Shift to take those of all tracks.'));
}

/** Shows what a clip plays of its item in the source monitor. The words of a title can be typed anew at once. */
function openSourceOf(clip: Clip): void {
  const scene = presentScene();
  const item = scene?.project.items[clip.itemId ?? ''];
  if (!item) return;
  openInSource(item.id, marksOfClip(scene!, clip));
  const graphic = scene!.project.graphics[item.graphicId ?? ''];
  const words = drawnLayers(graphic?.layers ?? []).find(({ text }) => text !== undefined);
  if (!words) return;
  editTitle(clip.id, graphic!.id, words.id);
  typeInto(words.id);
}

/** Layers stay selected as long as the clip of their title is: the picture shows no frames of what isn't meant, and Delete leaves it alone. */
const layersOf = (clipId?: string) => (clipId !== undefined && editedTitleClip()?.id === clipId ? getState().selection.layerIds : []);

/** Selects what a button on the lanes stands for. */
function choose(event: { target: EventTarget }): void {
  const { thing: id, kind } = around(event, '[data-thing]')?.dataset ?? {};
  const sequence = activeSequence();
  if (id === undefined || !sequence) return;
  const { clipIds } = getState().selection;
  const ids = kind === 'clip' ? { clipIds: clipIds.includes(id) ? clipIds : withPartners(id), focusedClipId: id } : { clipIds: [], focusedClipId: null };
  setSelection({ ...ids, layerIds: layersOf(id), transitionIds: kind === 'transition' ? [id] : [], cueIds: kind === 'cue' ? [id] : [] });
}

/** Adds a clip or a cue to what is selected, or takes it away. Answers the selection. */
function gather(id: string, kind?: string): Selection {
  const { clipIds, cueIds } = getState().selection;
  const flip = (selected: readonly string[], ids: readonly string[]) => (
    selected.includes(id) ? selected.filter((other) => !ids.includes(other)) : [...selected, ...ids]
  );
  if (kind === 'clip') selectClips(flip(clipIds, withPartners(id)));
  else if (kind === 'cue') selectCues(...flip(cueIds, [id]));
  return getState().selection;
}

const markerOf = (markerId?: string): Marker | undefined => activeSequence()?.markers.find(({ id }) => id === markerId);

/** Clears a marker that was pressed. False once the playhead has gone on along the film: then what is selected is meant. */
function clearPressed(markerId: string): false | void {
  const { playhead, timelineView: { scale } } = getState();
  const marker = markerOf(markerId);
  if (!marker || Math.abs(marker.start - playhead) > Math.ceil(MARKER * scale)) return false;
  seek(marker.start, 'program');
  void dispatch('markers.clearSelectedMarker', { markerId });
}

/** What a hand and the keyboard do to the tracks, heard in one place. */
export function useLaneEvents() {
  const gathered = useRef<Selection>(null);
  const dragClip = useClipDrag();
  const dragPlayhead = usePlayheadDrag();
  const dragWorkArea = useWorkArea();
  const drawMarquee = useMarquee();
  const pan = usePan();
  const editKeyframes = useKeyframes();
  const [, takeMarker] = useTaken(clearPressed);

  const pressClip = (event: PointerEvent<HTMLElement>, thing: ClipThing) => {
    const { tool, selection } = getState();
    const { clip, track, near } = thing;
    const frame = new Lanes(event.currentTarget).frame(event.clientX);
    const partners = event.altKey ? [clip.id] : withPartners(clip.id);
    // Alt takes a clip alone, also out of a selection that holds what is linked to it.
    const isTakenOut = event.altKey && withPartners(clip.id).some((id) => id !== clip.id && selection.clipIds.includes(id));
    const isOneOfSeveral = !event.shiftKey && !isTakenOut && selection.clipIds.includes(clip.id);
    const layerIds = layersOf(clip.id);
    if (!isOneOfSeveral) selectClips(partners, event.shiftKey);
    setSelection({ focusedClipId: clip.id, layerIds, transitionIds: [], cueIds: [] });

    switch (tool) {
      case 'razor':
        if (mutate(t('Razor'), (project, sequence) => sequence && addEditAt({ project, sequence }, frame, track.id, event.shiftKey))
          && !event.shiftKey && withPartners(clip.id).length > 1) {
          setStatus(t('Only this track was cut, not the picture or sound linked to the clip. Hold Shift to cut all tracks.'));
        }
        break;
      case 'track-select-forward': selectFrom(thing, true, event.shiftKey); break;
      case 'track-select-backward': selectFrom(thing, false, event.shiftKey); break;
      case 'ripple-edit': dragClip(event, dragAlong(planTrim(clip, near ?? 'out', 'ripple', event.altKey), frame)); break;
      case 'rolling-edit': dragClip(event, dragAlong(planTrim(clip, near ?? 'out', 'rolling', event.altKey), frame)); break;
      case 'slip': dragClip(event, dragAlong(planSlip(clip), frame)); break;
      case 'slide': dragClip(event, dragAlong(planSlide(clip), frame)); break;
      case 'rate-stretch': dragClip(event, dragAlong(planStretch(clip, near ?? 'out'), frame)); break;
      default:
        if (near) dragClip(event, dragAlong(planTrim(clip, near, 'normal', event.altKey), frame));
        else {
          const drag = dragClips(thing, getState().selection.clipIds, event.altKey, frame, () => {
            if (event.shiftKey && selection.clipIds.includes(clip.id)) gather(clip.id, 'clip');
            if (!isOneOfSeveral) return;
            selectClips(partners);
            setSelection({ focusedClipId: clip.id });
          });
          if (drag) dragClip(event, drag);
        }
    }
  };

  /** Tools for the view never touch the film, whatever lies under them. Answers whether one is in hand. */
  const moveView = (event: PointerEvent<HTMLElement>): boolean => {
    const { tool } = getState();
    if (tool === 'hand') pan(event);
    else if (tool === 'zoom') zoomBy(event.altKey ? ZOOM : 1 / ZOOM);
    else return false;
    return true;
  };

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (around(event, '.tracks-work-area')) {
        dragWorkArea(event);
        return;
      }
      if (around(event, '.tracks-ruler')) {
        dragPlayhead(event);
        takeMarker(around(event, '[data-marker]')?.dataset.marker ?? null);
        return;
      }
      if (event.button !== 0 || !around(event, '.tracks-lanes') || moveView(event)) return;
      const thing = thingUnder(event);
      if (thing?.kind === 'keyframe' || thing?.kind === 'key-lane') editKeyframes(event, thing);
      else if (thing?.kind === 'clip') pressClip(event, thing);
      else if (thing?.kind === 'transition') {
        setSelection({ clipIds: [], focusedClipId: null, layerIds: [], cueIds: [], transitionIds: [thing.transition.id] });
        dragClip(event, dragAlong(planTransitionLength(thing.transition), new Lanes(event.currentTarget).frame(event.clientX)));
      } else if (thing?.kind === 'cue') {
        if (event.shiftKey) gather(thing.cue.id, 'cue');
        else selectCues(thing.cue.id);
        set({ captionTrackId: thing.trackId });
      } else {
        setSelection({ clipIds: [], focusedClipId: null, layerIds: [], transitionIds: [], cueIds: [] });
        drawMarquee(event);
      }
    },

    onPointerMove(event: PointerEvent<HTMLElement>) {
      const lanes = event.buttons === 0 ? around(event, '.tracks-lanes') : null;
      if (lanes) lanes.style.cursor = cursorFor(thingUnder(event), getState().tool);
    },

    onDoubleClick(event: MouseEvent<HTMLElement>) {
      // Whoever followed the pointer is the event's target now.
      const target = document.elementFromPoint(event.clientX, event.clientY) ?? event.target;
      const markerId = around({ target }, '[data-marker]')?.dataset.marker;
      if (markerId !== undefined) {
        void dispatch('markers.editMarker', { markerId });
        return;
      }
      if (BY_PRESS.has(getState().tool)) return;
      const thing = around({ target }, '.tracks-lanes') ? thingUnder(event) : undefined;
      if (thing?.kind === 'clip') openSourceOf(thing.clip);
      if (thing?.kind === 'cue') {
        set({ captionTrackId: thing.trackId, transcriptView: 'captions' });
        revealPanel('captions');
      }
      if (thing?.kind === 'transition' && dialogRegistry.get('transition-duration')) openDialog('transition-duration', { transitionId: thing.transition.id });
    },

    onContextMenu(event: MouseEvent<HTMLElement>) {
      if (around(event, '.tracks-headers')) return;
      const frame = new Lanes(event.currentTarget).frame(event.clientX);
      if (around(event, '.tracks-ruler')) {
        const { marker: markerId } = around(event, '[data-marker]')?.dataset ?? {};
        const marker = markerOf(markerId);
        // Commands for a marker are there while the playhead is on one.
        if (marker) seek(marker.start, 'program');
        openContextMenu('timeline-ruler', event, { frame, markerId });
        return;
      }
      const pressed = thingUnder(event, true);
      const thing = pressed?.kind === 'key-lane' ? thingUnder(event, false) : pressed;
      switch (thing?.kind) {
        case 'keyframe': openContextMenu('timeline-keyframe', event, { ...placeOfLane(thing.lane), frame: thing.key.time }); break;
        case 'clip': {
          const { clip, track } = thing;
          const { id: clipId, itemId } = clip;
          if (!getState().selection.clipIds.includes(clipId)) selectClips(withPartners(clipId));
          setSelection({ focusedClipId: clipId, layerIds: layersOf(clipId), transitionIds: [], cueIds: [] });
          openContextMenu('timeline-clip', event, { clipId, trackId: track.id, itemId });
          break;
        }
        case 'transition': openContextMenu('timeline-transition', event, { transitionId: thing.transition.id, trackId: thing.track.id }); break;
        case 'cue': {
          const { id: cueId } = thing.cue;
          if (!getState().selection.cueIds.includes(cueId)) selectCues(cueId);
          set({ captionTrackId: thing.trackId });
          openContextMenu('caption-cue', event, { cueId, trackId: thing.trackId, frame });
          break;
        }
        case 'lane': openContextMenu('timeline-empty', event, { trackId: thing.row.track.id, frame }); break;
        default:
      }
    },

    /** Keys and screen readers click without a pointer, which has selected already where it pressed. */
    onClick(event: MouseEvent<HTMLElement>) {
      if (event.detail !== 0) return;
      const markerId = around(event, '[data-marker]')?.dataset.marker;
      const { thing = '', kind } = around(event, '[data-thing]')?.dataset ?? {};
      if (markerId !== undefined) void dispatch('markers.editMarker', { markerId });
      else if (event.shiftKey) gathered.current = gather(thing, kind);
      else choose(event);
    },

    onFocus(event: FocusEvent<HTMLElement>) {
      // Whoever gathers clips by Shift and Enter keeps them on the way to the next.
      if (event.target.matches(':focus-visible') && getState().selection !== gathered.current) choose(event);
    },
  };
}
