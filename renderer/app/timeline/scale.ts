/** Seconds between two labels of the ruler. */
const LABEL_STEPS = [1, 2, 5, 10, 15, 30, 60, 120, 300, 600];
/** Pixels that a label needs at least. */
const LABEL_ROOM = 80;
/** The lanes go on for so long after the film. */
const SECONDS_AFTER_FILM = 20;

/** The seconds between two labels at a zoom in pixels a second. */
export const rulerStep = (zoom: number): number =>
  LABEL_STEPS.find((seconds) => seconds * zoom >= LABEL_ROOM) ?? LABEL_STEPS.at(-1)!;

/** How wide the lanes are, in pixels: never narrower than the room for them. */
export const lanesWidth = (filmSeconds: number, zoom: number, room: number): number =>
  Math.max((filmSeconds + SECONDS_AFTER_FILM) * zoom, room);

/** Pixels beside what is brought into sight, and of a clip that are enough to notice it. */
const MARGIN = 40;
const SEEN = 60;

/** How far the lanes have to be scrolled to show a stretch; nothing while enough of it is in sight. All in pixels. */
export function scrollToShow(start: number, end: number, left: number, room: number): number | undefined {
  if (Math.min(end, left + room) - Math.max(start, left) >= Math.min(SEEN, end - start)) return undefined;
  const isAhead = end > left + room && end - start <= room - 2 * MARGIN;
  return isAhead ? end + MARGIN - room : Math.max(0, start - MARGIN);
}
