import { mix } from '../../../src/core/color/shaderMath';
import type { Placement, Size } from '../../model/frameGraph/placement';
import { FILLING, within } from '../../model/frameGraph/placement';
import { boxBlur } from './boxBlur';
import type { Pixels } from './laid';
import { laid, pixelsOf } from './laid';
import { giveBack } from './memory';
import type { Raster } from './raster';
import { mapPixels } from './raster';

/** Pixels a side of the blurred copy. */
const DETAIL = 96;
const BLUR = DETAIL / 16;
const DARKENED = 0.78;

const WHITE: Pixels = { width: 1, height: 1, data: new Uint8Array(4).fill(255) };

/** Whether a small copy of a picture reaches its sides. A logo seldom does: only strips of it would show in the bars. */
const reachesSides = ({ data }: Raster): boolean => [0, DETAIL - 1].every((side) => [DETAIL / 4, DETAIL * 3 / 4].every((along) => (
  data[(side * DETAIL + along) * 4 + 3]! >= 0.5 && data[(along * DETAIL + side) * 4 + 3]! >= 0.5
)));

/** A picture that lies in the frame, with its own blurred copy where it leaves the frame bare. It takes the picture's place. */
export function onBackdrop(shown: Raster, picture: Pixels, placement: Placement, backdrop: Placement): Raster {
  const frame: Size = shown;
  const { window } = backdrop;
  const [left, top, right, bottom] = window;
  const [width, height] = [right - left, bottom - top];
  const part = laid(picture, { x: [width, 0, left], y: [0, height, top], window }, { width: DETAIL, height: DETAIL });
  if (!reachesSides(part)) return shown;
  const inPart: Placement = { ...FILLING, x: [1 / width, 0, -left / width], y: [0, 1 / height, -top / height] };
  const { data: blurred } = laid(pixelsOf(boxBlur(part, BLUR)), within(backdrop, inPart), frame);
  const { data: covered } = laid(WHITE, placement, frame);
  const whole = mapPixels(shown, (r, g, b, a, _u, _v, at) => {
    const bare = blurred[at + 3]! * (1 - covered[at + 3]!);
    const alpha = a + bare;
    const share = bare / Math.max(1e-5, alpha);
    const joined = (value: number, k: number) => mix(value, blurred[at + k]! * DARKENED, share);
    return [joined(r, 0), joined(g, 1), joined(b, 2), alpha];
  });
  for (const data of [shown.data, blurred, covered]) giveBack({ data });
  return whole;
}
