import type { FrameSettings } from '../../model/simple/frame';

/** Degrees: the quarter turn that a picture is nearest to. */
export const nearestQuarterTurn = (rotation: number): number => 90 * Math.floor(rotation / 90 + 0.5);

/** Degrees from there, as far as a horizon is ever askew: what is turned further was meant to be. */
export function straightened(rotation: number): number {
  const offset = rotation - nearestQuarterTurn(rotation);
  return offset > 10 ? 0 : Math.max(-10, offset);
}

/** How much larger a picture that fills a frame has to be to reach its corners when it is askew. `shape`: the frame's width for its height. */
function reach(degrees: number, shape: number): number {
  const angle = Math.abs(degrees) * Math.PI / 180;
  return Math.cos(angle) + Math.max(shape, 1 / shape) * Math.sin(angle);
}

/**
 * Turns a picture to so many degrees from its nearest quarter turn. One that fills a frame of this `shape` is enlarged as far as it takes
 * to fill it still, and only for as long as it is askew.
 */
export function straighten({ rotation, zoom }: Pick<FrameSettings, 'rotation' | 'zoom'>, degrees: number, shape?: number): Partial<FrameSettings> {
  const turned = { rotation: nearestQuarterTurn(rotation) + degrees };
  if (shape === undefined || zoom < 100) return turned;
  const upright = Number((zoom / reach(straightened(rotation), shape)).toFixed(2));
  return { ...turned, zoom: (upright < 100 ? zoom : upright) * reach(degrees, shape) };
}
