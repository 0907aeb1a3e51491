import { smoothstep } from '../../../../src/core/color/shaderMath';
import type { Rgba } from '../raster';
import type { Join, Joint } from './joint';
import { faded } from './joint';

/** How far a place lies from what the incoming picture has taken, in picture widths; negative inside. */
export type Distance = (u: number, v: number) => number;

/** Pixels to either side by which the qualities of anti-aliasing soften an edge. */
const SOFTNESS = [0, 1, 2, 4];

/** Joins the pictures along an edge, with its border. */
export const edged = (distanceIn: (joint: Joint) => Distance) => (joint: Joint): Join => {
  const { from: { width }, scale, number, numbers } = joint;
  const distance = distanceIn(joint);
  const soft = Math.max((SOFTNESS[number('antiAliasQuality')] ?? 0) * scale, 0.5) / width;
  const border = number('borderWidth') * scale / width;
  const [red = 0, green = 0, blue = 0] = numbers('borderColor');
  const line: Rgba = [red, green, blue, 1];
  return (outgoing, incoming, u, v) => {
    const apart = distance(u, v);
    let joined = apart < 0 ? incoming : outgoing;
    if (Math.abs(apart) < soft) joined = faded(incoming, outgoing, smoothstep(-soft, soft, apart));
    if (Math.abs(apart) >= border) return joined;
    return faded(joined, line, 1 - smoothstep(border / 2, border, Math.abs(apart)));
  };
};
