import { LANE_HEAD_WIDTH } from '../editing/commands';
import type { Point } from './scene';
import { RULER_HEIGHT } from './scene';

/** Pixels from the area's edges where it begins to scroll. */
const ZONE = 28;
/** Pixels a second, for each pixel that the pointer is inside the zone or beyond it. */
const SPEED = 24;
const FASTEST = 3000;

/** Signed speed, in pixels a second, for a pointer between two edges. */
function speedAt(at: number, from: number, to: number): number {
  const depth = at < from + ZONE ? at - from - ZONE : Math.max(0, at - to + ZONE);
  return Math.max(-FASTEST, Math.min(FASTEST, depth * SPEED));
}

/** Scrolls the timeline for as long as something is held at its edge. */
export class EdgeScroll {
  private point: Point | undefined;
  private down = false;
  private frame = 0;
  private last = 0;

  constructor(private readonly area: HTMLElement, private readonly scrolled: () => void) {}

  /** Told with every movement of the pointer. Without `down` only along the film. */
  follow(point: Point, down = false): void {
    if (!this.point) {
      this.last = performance.now();
      this.frame = requestAnimationFrame((now) => this.step(now));
    }
    this.point = point;
    this.down = down;
  }

  stop(): void {
    cancelAnimationFrame(this.frame);
    this.point = undefined;
  }

  private step(now: number): void {
    const { area } = this;
    if (!this.point) return;
    const seconds = Math.max(0, now - this.last) / 1000;
    this.last = now;
    const { left, top } = area.getBoundingClientRect();
    const { scrollLeft, scrollTop } = area;
    area.scrollLeft += speedAt(this.point.x, left + LANE_HEAD_WIDTH, left + area.clientWidth) * seconds;
    if (this.down) area.scrollTop += speedAt(this.point.y, top + RULER_HEIGHT, top + area.clientHeight) * seconds;
    if (area.scrollLeft !== scrollLeft || area.scrollTop !== scrollTop) this.scrolled();
    this.frame = requestAnimationFrame((next) => this.step(next));
  }
}
