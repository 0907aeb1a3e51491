/** Degrees: the quarter turn that a picture is nearest to. */
export const nearestQuarterTurn = (rotation: number): number => 90 * Math.floor(rotation / 90 + 0.5);

/** Degrees from there, as far as a horizon is ever askew: what is turned further was meant to be. */
export function straightened(rotation: number): number {
  const offset = rotation - nearestQuarterTurn(rotation);
  return offset > 10 ? 0 : Math.max(-10, offset);
}

/** How much larger a picture that fills a frame has to be to reach its corners when it is askew. `shape`: the frame's width for its height. */
export function reach(degrees: number, shape: number): number {
  const angle = Math.abs(degrees) * Math.PI / 180;
  return Math.cos(angle) + Math.max(shape, 1 / shape) * Math.sin(angle);
}
