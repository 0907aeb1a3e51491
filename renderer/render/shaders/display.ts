import { SHADER_PRELUDE } from './prelude';

/** What of a picture a monitor shows, in the order of the shader's `u_mode`. */
export const DISPLAY_MODES = ['composite', 'alpha', 'all-channels', 'red', 'green', 'blue', 'luma'] as const;

export type DisplayMode = typeof DISPLAY_MODES[number];

/** Cells of 12 pixels of the frame, counted from its bottom left. */
const CHECKER_GLSL = `
vec3 checker() {
  vec2 cell = floor(vec2(v_uv.x, 1.0 - v_uv.y) * u_resolution / 12.0);
  return vec3(mod(cell.x + cell.y, 2.0) < 0.5 ? 0.13 : 0.18);
}
`;

/** The checkerboard that stands for transparency. */
export const BACKGROUND_SHADER = `${SHADER_PRELUDE}${CHECKER_GLSL}
void main() { fragColor = vec4(checker(), 1.0); }
`;

/**
 * Shows a finished frame, whose colours are multiplied by alpha, on a checkerboard or with `u_checker` 0 on black. Luma
 * is Rec.709's whatever the sequence works in.
 */
export const DISPLAY_SHADER = `${SHADER_PRELUDE}${CHECKER_GLSL}
uniform float u_mode;
uniform float u_checker;
void main() {
  vec4 c = texture(u_stage, v_uv);
  vec3 o = c.rgb / max(c.a, 0.00001);
  int mode = int(u_mode + 0.5);
  if (mode == 2) {
    // Each quarter shows its own part of the frame in one channel.
    vec3 upper = v_uv.x < 0.5 ? vec3(o.r, 0.0, 0.0) : vec3(0.0, o.g, 0.0);
    vec3 lower = v_uv.x < 0.5 ? vec3(0.0, 0.0, o.b) : vec3(c.a);
    o = v_uv.y < 0.5 ? upper : lower;
  }
  if (mode == 1) o = vec3(c.a);
  if (mode == 3) o.gb = vec2(0.0);
  if (mode == 4) o.rb = vec2(0.0);
  if (mode == 5) o.rg = vec2(0.0);
  if (mode == 6) o = vec3(luma(o));
  float weight = mode == 1 || mode == 2 ? 1.0 : c.a;
  fragColor = vec4(mix(u_checker > 0.5 ? checker() : vec3(0.0), o, weight), 1.0);
}
`;
