/*
 * Assembles the fragment shaders that combine two pictures by a blend mode. Each text is the
 * prelude of a colour space, the shared mode functions and one of two main programs, and is kept
 * per colour space. The mode itself arrives as a uniform when drawing, so changing it needs no
 * other text.
 */
import { faded, grainAt } from '../../../src/core/catalogue/shaderText';
import { shaderPrelude } from './prelude';

/**
 * In these functions b is the base and s the source, both with colours not multiplied by alpha.
 * blend handles the modes that need the whole colour and passes the rest to blendChannel, where a
 * number without a case, such as 0, yields the source. The numbers are positions in the list of
 * modes, so reordering that list changes what they select. Small lower bounds on divisors prevent
 * division by zero.
 */
const MODES = `
uniform float u_blendMode;

float softLightD(float x) { return x <= 0.25 ? ((16.0 * x - 12.0) * x + 4.0) * x : sqrt(max(x, 0.0)); }
float blendLum(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
vec3 clipColor(vec3 c) {
  float l = blendLum(c);
  float n = min(c.r, min(c.g, c.b));
  float x = max(c.r, max(c.g, c.b));
  if (n < 0.0) c = l + (c - l) * l / max(0.000001, l - n);
  if (x > 1.0) c = l + (c - l) * (1.0 - l) / max(0.000001, x - l);
  return c;
}
vec3 setLum(vec3 c, float l) { return clipColor(c + (l - blendLum(c))); }
float satOf(vec3 c) { return max(c.r, max(c.g, c.b)) - min(c.r, min(c.g, c.b)); }
vec3 setSat(vec3 c, float s) {
  float mn = min(c.r, min(c.g, c.b));
  float range = satOf(c);
  return range > 0.0 ? (c - mn) * s / range : vec3(0.0);
}

float colorBurn(float b, float s) { return 1.0 - min(1.0, (1.0 - b) / max(s, 0.0001)); }
float colorDodge(float b, float s) { return min(1.0, b / max(1.0 - s, 0.0001)); }
float hardLight(float b, float s) { return s < 0.5 ? 2.0 * b * s : 1.0 - 2.0 * (1.0 - b) * (1.0 - s); }

// Modes that treat every channel alone, by their place in the list of modes.
float blendChannel(float b, float s, int mode) {
  switch (mode) {
    case 2: return min(b, s);
    case 3: return b * s;
    case 4: return colorBurn(b, s);
    case 5: return max(0.0, b + s - 1.0);
    case 7: return max(b, s);
    case 8: return 1.0 - (1.0 - b) * (1.0 - s);
    case 9: return colorDodge(b, s);
    case 10: return min(1.0, b + s);
    case 12: return hardLight(s, b);
    case 13: return s < 0.5 ? b - (1.0 - 2.0 * s) * b * (1.0 - b) : b + (2.0 * s - 1.0) * (softLightD(b) - b);
    case 14: return hardLight(b, s);
    case 15: return s < 0.5 ? colorBurn(b, 2.0 * s) : colorDodge(b, 2.0 * s - 1.0);
    case 16: return clamp(b + 2.0 * s - 1.0, 0.0, 1.0);
    case 17: return s < 0.5 ? min(b, 2.0 * s) : max(b, 2.0 * s - 1.0);
    case 18: return b + s >= 1.0 ? 1.0 : 0.0;
    case 19: return abs(b - s);
    case 20: return b + s - 2.0 * b * s;
    case 21: return max(0.0, b - s);
    case 22: return min(1.0, b / max(s, 0.0001));
    default: return s;
  }
}

vec3 blend(vec3 b, vec3 s, int mode) {
  switch (mode) {
    case 6: return luma(s) < luma(b) ? s : b;
    case 11: return luma(s) > luma(b) ? s : b;
    case 23: return setLum(setSat(s, satOf(b)), blendLum(b));
    case 24: return setLum(setSat(b, satOf(s)), blendLum(b));
    case 25: return setLum(s, blendLum(b));
    case 26: return setLum(b, blendLum(s));
    default: return vec3(blendChannel(b.r, s.r, mode), blendChannel(b.g, s.g, mode), blendChannel(b.b, s.b, mode));
  }
}

// Where the base is transparent there is nothing to blend with: the source shows as it is.
vec3 blendOver(vec4 b, vec3 s, int mode) { return mix(s, blend(b.rgb, s, mode), b.a); }
`;

/**
 * The base arrives multiplied by alpha and is divided first, because the modes expect plain
 * colours. Mode 1 compares the source's alpha with grain, so a pixel is taken wholly or not at
 * all. A source with alpha 0.5 over an opaque base gives half of each colour and an alpha of 0.5 +
 * 1 * 0.5 = 1.
 */
const LAID = `
void main() {
  vec4 base = texture(u_stage, v_uv);
  base.rgb /= max(base.a, 0.00001);
  vec4 source = stageBInput();
  int mode = int(clamp(u_blendMode, 0.0, 26.0) + 0.5);
  float a = source.a * (1.0 - u_fade);
  if (mode == 1) {
    ${grainAt('v_uv * RES / PIXELS(1.0)', 'TIME')}
    a = grain.x < a ? 1.0 : 0.0;
  }
  vec3 mixed = blendOver(base, source.rgb, mode);
  fragColor = vec4(mixed * a + base.rgb * base.a * (1.0 - a), a + base.a * (1.0 - a));
}
`;

/**
 * Unlike the program above, this one doesn't divide the base by its alpha and hands its result to
 * finished. Mode 1 has no grain here and simply yields the adjusted colour.
 */
const ADJUSTED = `
uniform float u_share;
void main() {
  vec4 plain = stageInput(), adjusted = stageBInput();
  adjusted.rgb = blendOver(plain, adjusted.rgb, int(clamp(u_blendMode, 0.0, 26.0) + 0.5));
  fragColor = finished(${faded('plain', 'adjusted', 'u_share')});
}
`;

/** One program serves all modes; `u_blendMode` is the mode's place in the list. */
function blending(main: string): (space?: string) => string {
  // Each call of blending has its own map, so the two programs can't return each other's text for
  // the same colour space.
  const texts = new Map<string, string>();
  return (space = 'rec709') => {
    let text = texts.get(space);
    if (text === undefined) texts.set(space, text = shaderPrelude(space) + MODES + main);
    return text;
  };
}

/**
 * Lays the layer on `u_stageB` over the picture so far on `u_stage`. Both the base and the result are multiplied by
 * their alpha.
 */
export const blendShader = blending(LAID);

/** A picture on `u_stage` with itself under effects on `u_stageB`, by `u_share`. */
export const adjustedShader = blending(ADJUSTED);
