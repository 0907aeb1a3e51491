/** How a picture's content moved: by pixels, turned clockwise by radians, grown by a factor about the middle. */
export interface Motion {
  dx: number;
  dy: number;
  rotation: number;
  scale: number;
}

export const STILL: Readonly<Motion> = { dx: 0, dy: 0, rotation: 0, scale: 1 };

/** What is measured: the way alone, or turning and zooming too. */
export type MotionMethod = 'position' | 'position-scale-rotation';

/** One motion after another. */
export const together = (first: Motion, second: Motion): Motion => ({
  dx: first.dx + second.dx,
  dy: first.dy + second.dy,
  rotation: first.rotation + second.rotation,
  scale: first.scale * second.scale,
});
