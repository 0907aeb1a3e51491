import { BARS, LEADER_CROSS, SEVEN_SEGMENT_DIGITS } from '../generatorTables';
import { SHADER_PRELUDE } from './prelude';

/** One colour, `u_color`, everywhere. */
export const SOLID_SHADER = `${SHADER_PRELUDE}
uniform vec4 u_color;
void main() { fragColor = finished(u_color); }
`;

const patchesOf = (band: number) =>
  `vec3[7](${BARS[band]?.patches.map((color) => `vec3(${color.join(', ')})`).join(', ')})`;

/** Colour bars: seven patches in three bands. */
export const BARS_SHADER = `${SHADER_PRELUDE}
void main() {
  int patch_ = int(min(6.0, floor(v_uv.x * 7.0)));
  vec3 top[7] = ${patchesOf(0)};
  vec3 middle[7] = ${patchesOf(1)};
  vec3 bottom[7] = ${patchesOf(2)};
  vec3 color = v_uv.y < ${BARS[0]?.until} ? top[patch_] : v_uv.y < ${BARS[1]?.until} ? middle[patch_] : bottom[patch_];
  fragColor = finished(vec4(color, 1.0));
}
`;

/** A digit's lit segments as bits, the first one lowest. */
const bitsOf = (segments: readonly number[]) => segments.reduce((bits, lit, index) => bits | lit << index, 0);

/**
 * A counting leader: `u_digit` in a circle that `u_sweep` (0 to 1) has gone round. Its lines are drawn for a picture of
 * 1024 pixels and grow with larger ones.
 */
export const LEADER_SHADER = `${SHADER_PRELUDE}
uniform float u_digit;
uniform float u_sweep;

bool inBox(vec2 p, float left, float top, float right, float bottom) {
  return p.x >= left && p.x < right && p.y >= top && p.y < bottom;
}

bool inDigit(vec2 p, float size) {
  int lit = int[10](${SEVEN_SEGMENT_DIGITS.map(bitsOf).join(', ')})[int(clamp(u_digit, 0.0, 9.0) + 0.5)];
  float left = -0.3 * size, right = 0.3 * size, top = -0.5 * size, bottom = 0.5 * size, t = max(2.0, 0.12 * size);
  return (lit & 1) != 0 && inBox(p, left, top, right, top + t)
    || (lit & 2) != 0 && inBox(p, right - t, top, right, 0.0)
    || (lit & 4) != 0 && inBox(p, right - t, 0.0, right, bottom)
    || (lit & 8) != 0 && inBox(p, left, bottom - t, right, bottom)
    || (lit & 16) != 0 && inBox(p, left, 0.0, left + t, bottom)
    || (lit & 32) != 0 && inBox(p, left, top, left + t, 0.0)
    || (lit & 64) != 0 && inBox(p, left, -t * 0.5, right, t * 0.5);
}

void main() {
  vec2 size = RES * min(1.0, 1024.0 / max(RES.x, RES.y));
  vec2 p = (v_uv - 0.5) * size;
  float side = min(size.x, size.y), radius = 0.45 * side, d = length(p);
  float turn = fract(safeAtan(p.y, p.x) / 6.283185307 + 1.25);
  float grey = d >= radius ? 0.1 : turn < u_sweep ? 0.7 : 0.2;
  if (abs(d - radius) < 2.0 || min(abs(p.x), abs(p.y)) < ${LEADER_CROSS} || inDigit(p, 0.22 * side)) grey = 1.0;
  fragColor = finished(vec4(vec3(grey), 1.0));
}
`;
