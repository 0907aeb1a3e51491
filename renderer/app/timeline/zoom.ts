import { filmLength, seqOf } from '../../model/simple/lanes';
import { simpleStore } from '../store/simpleStore';

/** Pixels a second. */
const ZOOM = { least: 2, most: 600, start: 60 } as const;
/** By which keys and buttons zoom. */
export const ZOOM_STEP = 1.5;
/** Width of the timeline's lane names, and the room left free behind a film that fits. */
export const LANE_HEAD_WIDTH = 148;
const ROOM_AFTER_FILM = 40;

const clampZoom = (zoom: number) => Math.min(ZOOM.most, Math.max(ZOOM.least, zoom));

export function zoomBy(factor: number): void {
  simpleStore.set({ zoom: clampZoom(simpleStore.get().zoom * factor) });
}

/** `area`: the timeline's scroll area, lane names included. */
export function zoomToFit(area = document.querySelector('[data-timeline-scroll]')): void {
  const { project } = simpleStore.get();
  if (!project) return;
  const sequence = seqOf(project);
  const seconds = filmLength(sequence) * sequence.settings.timebase.den / sequence.settings.timebase.num;
  const room = (area?.clientWidth || 900) - LANE_HEAD_WIDTH - ROOM_AFTER_FILM;
  simpleStore.set({ zoom: seconds > 0 ? clampZoom(room / seconds) : ZOOM.start });
  // At the same zoom as before, nothing else would scroll back to the film's start.
  if (seconds * ZOOM.least <= room) area?.scrollTo({ left: 0 });
}

/** The zoom slider runs from 0 to 100 in equal steps of scale. */
export const zoomToSlider = (zoom: number): number => 100 * Math.log(zoom / ZOOM.least) / Math.log(ZOOM.most / ZOOM.least);
export const sliderToZoom = (position: number): number => ZOOM.least * (ZOOM.most / ZOOM.least) ** (position / 100);
