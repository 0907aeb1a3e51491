/** Degrees: the quarter turn that a picture is nearest to. */
export const nearestQuarterTurn = (rotation: number): number => 90 * Math.floor(rotation / 90 + 0.5);

/** Degrees from there, as far as a horizon is ever askew: what is turned further was meant to be. */
export function straightened(rotation: number): number {
  const offset = rotation - nearestQuarterTurn(rotation);
  return offset > 10 ? 0 : Math.max(-10, offset);
}
