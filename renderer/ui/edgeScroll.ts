/** Pixels from the area's edges where it begins to scroll. What is aimed at lies farther in. */
export const SCROLL_ZONE = 28;
/** Pixels a second at a depth of one pixel in the zone or beyond it; grows with the square of the depth. */
const SPEED = 1.2;
const FASTEST = 3000;
/** Pixels that a hand strays on its way along an edge. */
const STRAYS = 10;

/**
 * Signed speed, in pixels a second, for a pointer between two edges. It counts only as deep as it has moved towards the edge: a hand
 * that pressed close to one and goes along it, or away, wants to see what it holds.
 */
function speedAt(at: number, from: number, to: number, moved = at < from + SCROLL_ZONE ? -Infinity : Infinity): number {
  const depth = at < from + SCROLL_ZONE
    ? Math.min(0, Math.max(at - from - SCROLL_ZONE, moved + STRAYS))
    : Math.max(0, Math.min(at - to + SCROLL_ZONE, moved - STRAYS));
  return Math.max(-FASTEST, Math.min(FASTEST, depth * Math.abs(depth) * SPEED));
}

interface Point {
  x: number;
  y: number;
}

/** What can be scrolled: an element, or whatever scrolls in another way. */
export interface ScrolledArea extends Pick<HTMLElement, 'getBoundingClientRect' | 'clientWidth' | 'clientHeight' | 'scrollLeft' | 'scrollTop'> {
  scrollBy(x: number, y: number): void;
}

/** Scrolls an area for as long as something is held at its edge. */
export class EdgeScroll {
  private readonly box: DOMRect;
  /** Along which ways it has been farther in: what is carried here from elsewhere passes an edge without a wish to scroll. */
  private readonly isIn = { x: false, y: false };
  private speed: Point = { x: 0, y: 0 };
  private frame = 0;
  private last = 0;

  /** `still`: pixels at the area's left and top that don't scroll with the rest. */
  constructor(private readonly area: ScrolledArea, private readonly still: Point, private readonly scrolled: () => void) {
    this.box = area.getBoundingClientRect();
  }

  /** Told with every movement of the pointer; `dx` and `dy` since a press, if that was in the area. Without `down` it scrolls only sideways. */
  follow({ x, y, dx, dy }: Point & { dx?: number; dy?: number }, down = false): void {
    const { left, top } = this.box;
    const { clientWidth, clientHeight } = this.area;
    this.speed = {
      x: this.enter('x', speedAt(x, left + this.still.x, left + clientWidth, dx), dx),
      y: down ? this.enter('y', speedAt(y, top + this.still.y, top + clientHeight, dy), dy) : 0,
    };
    const isMoving = this.speed.x !== 0 || this.speed.y !== 0;
    if (!isMoving) this.stop();
    else if (!this.frame) {
      this.last = performance.now();
      this.frame = requestAnimationFrame(this.step);
    }
  }

  stop(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
  }

  private enter(way: 'x' | 'y', speed: number, moved?: number): number {
    this.isIn[way] ||= moved !== undefined || speed === 0;
    return this.isIn[way] ? speed : 0;
  }

  private readonly step = (now: number): void => {
    const seconds = Math.max(0, now - this.last) / 1000;
    this.last = now;
    const { scrollLeft, scrollTop } = this.area;
    this.area.scrollBy(this.speed.x * seconds, this.speed.y * seconds);
    if (this.area.scrollLeft !== scrollLeft || this.area.scrollTop !== scrollTop) this.scrolled();
    if (this.frame) this.frame = requestAnimationFrame(this.step);
  };
}
