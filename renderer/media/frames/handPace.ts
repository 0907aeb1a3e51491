/** Milliseconds without a wish after which the hand rests. */
export const REST_MS = 160;
/** A display frame that takes longer follows no hand smoothly. */
const SLOW_MS = 22;

/** Tells when pictures had better be small: a hand moves something, and whole pictures don't keep up with it. */
export class HandPace {
  private lastWish = -Infinity;
  /** Milliseconds of a display frame while whole pictures are drawn. */
  private frameMs = 0;

  /** Call with the time of every wish for a picture. */
  wantsSmall(now: number): boolean {
    const isMoving = now - this.lastWish < REST_MS;
    this.lastWish = now;
    return isMoving && this.frameMs > SLOW_MS;
  }

  /** Call with how long display frames took after a whole picture. */
  drewWhole(frameMs: number): void {
    this.frameMs = this.frameMs ? (this.frameMs + frameMs) / 2 : frameMs;
  }
}
