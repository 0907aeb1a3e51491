import { useEffectEvent, useLayoutEffect } from 'react';
import type { RefObject } from 'react';
import type { LaneView } from './lanes';
import { RULER_HEIGHT } from './scene';

/** Pixels left for the lane above the film's main one. */
const ROOM_ABOVE = 40;

/**
 * Keeps the lanes in sight that matter where not all have room: the main one and its sound when a film is opened, later
 * the one on which a clip was selected from elsewhere, such as a new title.
 */
export function useReveal(area: RefObject<HTMLElement | null>, lanes: readonly LaneView[], selection: readonly string[]): void {
  const showFilm = useEffectEvent(() => {
    const main = lanes.find(({ kind }) => kind === 'main');
    if (main) area.current?.scrollTo({ top: main.top - ROOM_ABOVE });
  });
  const showSelected = useEffectEvent((id: string | undefined) => {
    const lane = lanes.find(({ track }) => track.clips.some((clip) => clip.id === id));
    if (!area.current || !lane) return;
    const { scrollTop, clientHeight } = area.current;
    const isAbove = lane.top + lane.height <= scrollTop;
    const lowest = lane.top + lane.height + RULER_HEIGHT - clientHeight;
    if (isAbove || lane.top + RULER_HEIGHT >= scrollTop + clientHeight) area.current.scrollTo({ top: isAbove ? lane.top : lowest });
  });
  useLayoutEffect(() => showFilm(), []);
  useLayoutEffect(() => showSelected(selection.at(-1)), [selection]);
}
