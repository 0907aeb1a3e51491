import type { FocusEvent, KeyboardEvent, MouseEvent, PointerEvent } from 'react';
import { flushSync } from 'react-dom';
import { clipById } from '../../model/simple/clips';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { textDoc } from '../../model/simple/titles/simpleGraphic';
import { clipEnd, placedClip } from '../../model/timeline/lookup';
import { around, isFocusReturning, isMenuKey } from '../../ui';
import { editWords } from '../editing/commands';
import { sendEditorEvent } from '../editing/events';
import { showClip } from '../editing/showInPlayer';
import { simpleStore } from '../store/simpleStore';
import type { Side } from './clipPlans';
import type { DragView } from './dragView';
import type { Point } from './scene';
import { useClipDrag } from './useClipDrag';
import { useScrub } from './useScrub';

const selectOnly = (id: string) => simpleStore.set({ selection: [id], cut: null });
const selectCut = (cut: number) => simpleStore.set({ selection: [], cut });
const selectIfNeeded = (id: string) => { if (!simpleStore.get().selection.includes(id)) selectOnly(id); };

function toggle(id: string): void {
  const { selection } = simpleStore.get();
  simpleStore.set({ selection: selection.includes(id) ? selection.filter((other) => other !== id) : [...selection, id], cut: null });
}

const clipIdAt = (event: { target: EventTarget }): string | undefined => around(event, '[data-clip]')?.dataset.clip;

/**
 * What a hand and the keyboard do to the timeline, heard in one place for all clips. A clip bears its id in `data-clip`,
 * its grips their side in `data-side`, the marker of a cut its frame in `data-cut`.
 */
export function useLaneEvents(showDrag: (view: DragView | null) => void, showMenu: (clipId: string, at: Point) => void) {
  const dragClip = useClipDrag(showDrag);
  const scrub = useScrub();

  const pressClip = (event: PointerEvent<HTMLElement>, id: string) => {
    const { project } = simpleStore.get();
    const placed = project ? placedClip(seqOf(project), id) : undefined;
    if (event.button !== 0 || !placed || placed.track.locked) return;
    const isToggling = event.ctrlKey || event.metaKey || event.shiftKey;
    const isLeaving = isToggling && simpleStore.get().selection.includes(id);
    if (!isToggling) selectIfNeeded(id);
    else if (!isLeaving) toggle(id);
    // All that are selected go along with a drag, but a click means this clip alone, or lets it go.
    dragClip(event, placed.clip, around(event, '[data-side]')?.dataset.side as Side | undefined, () => {
      if (isLeaving) toggle(id);
      else if (!isToggling) selectOnly(id);
    });
  };

  /** The marker lies over the edges of both clips: a click chooses the cut, a drag trims the clip on whose side it begins. */
  const pressCut = (event: PointerEvent<HTMLElement>, marker: HTMLElement) => {
    const { project } = simpleStore.get();
    const lane = project && mainTrack(seqOf(project));
    const { left, width } = marker.getBoundingClientRect();
    const side: Side = event.clientX < left + width / 2 ? 'end' : 'start';
    const cut = Number(marker.dataset.cut);
    const clip = lane?.clips.find((each) => (side === 'end' ? clipEnd(each) : each.start) === cut);
    if (event.button === 0 && clip && !lane?.locked) dragClip(event, clip, side, () => selectCut(cut));
  };

  const openMenu = (event: MouseEvent | KeyboardEvent, pointer?: Point) => {
    event.preventDefault();
    const clip = around(event, '[data-clip]');
    const id = clip?.dataset.clip;
    if (!id) return;
    selectIfNeeded(id);
    const { left, bottom } = clip.getBoundingClientRect();
    showMenu(id, pointer ?? { x: Math.max(left, 0), y: bottom });
  };

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (around(event, '.timeline-head')) return;
      const marker = around(event, '[data-cut]');
      if (marker) {
        pressCut(event, marker);
        return;
      }
      const id = clipIdAt(event);
      if (id) {
        pressClip(event, id);
        return;
      }
      const isOnLane = around(event, '.timeline-body') !== null;
      if (isOnLane) simpleStore.set({ selection: [], cut: null });
      if (isOnLane || around(event, '.timeline-ruler')) scrub(event);
    },
    onClick(event: MouseEvent) {
      const marker = around(event, '[data-cut]');
      if (marker) selectCut(Number(marker.dataset.cut));
      const id = clipIdAt(event);
      // Keys and screen readers click without a pointer, which has selected already where it pressed.
      if (id && event.detail === 0) selectOnly(id);
    },
    onDoubleClick({ clientX, clientY }: MouseEvent) {
      // A press on a clip holds the pointer, whose clicks then are the timeline's own.
      const target = document.elementFromPoint(clientX, clientY);
      const { project, selection: [selected] } = simpleStore.get();
      const clip = project && target && selected && clipIdAt({ target }) === selected ? clipById(seqOf(project), selected) : undefined;
      if (!project || !clip || clip.kind === 'audio') return;
      showClip(clip.id);
      if (textDoc(project, clip)) editWords();
    },
    onFocus(event: FocusEvent) {
      const id = clipIdAt(event);
      if (id && event.target.matches(':focus-visible') && !isFocusReturning()) selectIfNeeded(id);
    },
    onKeyDown(event: KeyboardEvent) {
      if (isMenuKey(event)) openMenu(event);
      if (event.key !== 'Enter') return;
      const marker = around(event, '[data-cut]');
      const clip = around(event, '[data-clip][aria-pressed="true"]');
      if (!marker && !clip) return;
      event.preventDefault();
      // The inspector shows it before it is entered.
      flushSync(() => (marker ? selectCut(Number(marker.dataset.cut)) : selectOnly(clip!.dataset.clip!)));
      sendEditorEvent('vyk:inspect');
    },
    onContextMenu(event: MouseEvent) {
      openMenu(event, event.button === 2 ? { x: event.clientX, y: event.clientY } : undefined);
    },
  };
}
