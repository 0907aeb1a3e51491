import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { RefObject } from 'react';
import type { Clip } from '../../../src/core/model/clip';
import { clipEnd, extentOf } from '../../model/timeline/lookup';
import type { LaneView } from './lanes';
import { scrollToShow } from './scale';
import { RULER_HEIGHT } from './scene';
import { zoomToFit } from './zoom';

/** Pixels left for the lane above the film's main one. */
const ROOM_ABOVE = 40;

type Clips = readonly Clip[];

/** What two lists don't both begin or end with. */
function differing(one: Clips, other: Clips): [Clips, Clips] {
  const shorter = Math.min(one.length, other.length);
  let [start, end] = [0, 0];
  while (start < shorter && one[start] === other[start]) start++;
  while (end < shorter - start && one[one.length - 1 - end] === other[other.length - 1 - end]) end++;
  return [one.slice(start, one.length - end), other.slice(start, other.length - end)];
}

/** Whether a clip is the later half of one that was split: it lies where that lay, and shows nothing new. */
const isLaterHalf = (clip: Clip, before: Clips): boolean =>
  before.some((whole) => whole.start < clip.start && clipEnd(whole) === clipEnd(clip));

/** The clips that have come onto some lanes, in whichever order and on whichever of them the others lie by now. */
function addedClips(before: readonly Clips[], now: readonly Clips[]): Clip[] {
  const parts = now.map((clips, lane) => differing(before[lane] ?? [], clips));
  const gone = before.slice(now.length).flat();
  const ids = new Set([...parts.flatMap(([was]) => was), ...gone].map(({ id }) => id));
  return parts.flatMap(([was, is]) => is.filter((clip) => !ids.has(clip.id) && !isLaterHalf(clip, was)));
}

/** How far down the timeline is scrolled when a lane is the last one in sight. Below 0 where all above it fits. */
const lowestView = ({ top, height }: LaneView, { clientHeight }: HTMLElement): number => top + height + RULER_HEIGHT - clientHeight;

interface Film {
  lanes: readonly LaneView[];
  selection: readonly string[];
  /** Frames. */
  length: number;
  /** Pixels, and the pixels along the film that are in sight. */
  perFrame: number;
  room: number;
}

/**
 * Shows what matters: the whole film with its main lane when one is opened, later whatever was added, and the lane on which
 * a clip was selected from elsewhere. A film that was in sight as a whole stays so when it grows. One that became empty is
 * seen as a new one: at the scale of the hour that was there, the next clip would be a sliver.
 */
export function useReveal(area: RefObject<HTMLElement | null>, { lanes, selection, length, perFrame, room }: Film): void {
  const known = useRef<readonly Clips[]>(undefined);
  const isWhole = length * perFrame <= room;
  const wasWhole = useRef(isWhole);
  const isEmpty = length === 0;

  const showLaneOf = (id: string | undefined) => {
    const lane = lanes.find(({ track }) => track.clips.some((clip) => clip.id === id));
    if (!area.current || !lane) return;
    const { scrollTop, clientHeight } = area.current;
    const isAbove = lane.top + lane.height <= scrollTop;
    const lowest = lowestView(lane, area.current);
    if (isAbove || lane.top + RULER_HEIGHT >= scrollTop + clientHeight) area.current.scrollTo({ top: isAbove ? lane.top : lowest });
  };
  const showFilm = useEffectEvent(() => {
    if (!area.current) return;
    const [main, voice] = lanes.slice(lanes.findIndex(({ kind }) => kind === 'main'));
    // No further down than the film's own sound needs: titles and captions lie above.
    if (main && voice) area.current.scrollTo({ top: Math.min(main.top - ROOM_ABOVE, lowestView(voice, area.current)) });
    zoomToFit(area.current);
  });
  const showSelected = useEffectEvent(() => showLaneOf(selection.at(-1)));
  const showAdded = useEffectEvent(() => {
    const clips = lanes.map(({ track }) => track.clips);
    const added = addedClips(known.current ?? clips, clips);
    known.current = clips;
    if (!area.current || !added.length) return;
    showLaneOf(added[0]?.id);
    const isOfFilm = lanes.some(({ kind, track }) => kind === 'main' && added.some((clip) => track.clips.includes(clip)));
    if (isOfFilm && wasWhole.current && !isWhole) {
      zoomToFit(area.current);
      return;
    }
    const [start, end] = extentOf(added);
    const left = scrollToShow(start * perFrame, end * perFrame, area.current.scrollLeft, room);
    if (left !== undefined) area.current.scrollTo({ left });
  });

  useLayoutEffect(() => showFilm(), []);
  useLayoutEffect(() => { if (isEmpty && area.current) zoomToFit(area.current); }, [area, isEmpty]);
  useLayoutEffect(() => showSelected(), [selection]);
  useLayoutEffect(() => showAdded(), [lanes]);
  useLayoutEffect(() => { wasWhole.current = isWhole; });
}
