import { faded } from '../../../src/core/catalogue/shaderText';
import { LUMA_COEFFICIENTS, lumaWeights } from '../../../src/core/color/workingSpace';

/** The vertex shader of every program: a shape over the whole target, `v_uv` from 0 to 1 across it. */
export const VERTEX_SHADER = `#version 300 es
precision highp float;
layout(location = 0) in vec2 a_pos;
// 1 draws upside down: pictures begin with their top row, the canvas with its bottom row.
uniform float u_flip;
out vec2 v_uv;
void main() {
  v_uv = a_pos * 0.5 + 0.5;
  gl_Position = vec4(a_pos.x, u_flip > 0.5 ? -a_pos.y : a_pos.y, 0.0, 1.0);
}
`;

/**
 * For GLSL whose own result is undefined: `smoothstep` between equal edges (here a hard step), `pow` of a negative (0),
 * `atan` and `normalize` of nothing (0).
 */
const GUARDED_GLSL = `
float softStep(float lo, float hi, float x) {
  float width = hi - lo;
  float t = abs(width) < 1e-9 ? step(lo, x) : clamp((x - lo) / width, 0.0, 1.0);
  return t * t * (3.0 - 2.0 * t);
}
vec3 softStep(float lo, float hi, vec3 x) {
  return vec3(softStep(lo, hi, x.r), softStep(lo, hi, x.g), softStep(lo, hi, x.b));
}
float safePow(float x, float y) { return x > 0.0 ? pow(x, y) : (y == 0.0 ? 1.0 : 0.0); }
vec3 safePow(vec3 x, float y) { return vec3(safePow(x.r, y), safePow(x.g, y), safePow(x.b, y)); }
vec3 safePow(vec3 x, vec3 y) { return vec3(safePow(x.r, y.r), safePow(x.g, y.g), safePow(x.b, y.b)); }
float safeAtan(float y, float x) { return x == 0.0 && y == 0.0 ? 0.0 : atan(y, x); }
vec2 safeNormalize(vec2 v) { float l = length(v); return l > 0.0 ? v / l : vec2(0.0); }
vec3 safeNormalize(vec3 v) { float l = length(v); return l > 0.0 ? v / l : vec3(0.0); }
`;

/**
 * Soft edges of transitions: `d` is a signed distance in picture widths, `a` lies below 0 and `b` above. `border`
 * counts the target's pixels.
 */
const EDGE_MIX_GLSL = `
float aaWidth(float q) { return q < 0.5 ? 0.0 : q < 1.5 ? 1.0 : q < 2.5 ? 2.0 : 4.0; }
vec4 edgeMix(vec4 a, vec4 b, float d, float border, vec3 bcol, float q) {
  float width = max(RES.x, 1.0);
  float w = max(PIXELS(aaWidth(q)), 0.5) / width;
  float share = smoothstep(-w, w, d);
  vec4 o = ${faded('a', 'b', 'share')};
  if (border > 0.0) {
    float bw = border / width, drawn = 1.0 - smoothstep(bw * 0.5, bw, abs(d));
    vec4 line = vec4(bcol, 1.0);
    o = ${faded('o', 'line', 'drawn')};
  }
  return o;
}
`;

/**
 * How a pass reads its inputs at its own pixel and hands on its result. With PLACED defined, they lie somewhere in the
 * frame instead of filling it. Each then has four rows: the first two turn a place in the frame into one in the
 * texture; the third is the window of the texture that shows; the fourth holds the pixels of the frame that the
 * texture's sides would cover. `u_samples` a side are averaged where the picture is drawn much smaller than it is.
 */
const PLACEMENT_GLSL = `
uniform vec4 u_place[4];
uniform vec4 u_placeB[4];
uniform float u_samples;
uniform float u_samplesB;
uniform float u_multiplied;
uniform float u_multipliedB;
uniform float u_fade;
uniform float u_premultiply;
uniform float u_read;
vec2 placeIn(vec4 across, vec4 down) {
  return vec2(dot(across.xyz, vec3(v_uv, 1.0)), dot(down.xyz, vec3(v_uv, 1.0)));
}
// How much of this pixel a picture covers that reaches so many pixels beyond its sides.
float coverage(vec2 p, vec4 window, vec2 sides, float margin) {
  vec2 inside = clamp((p - window.xy) * sides + margin + 0.5, 0.0, 1.0) * clamp((window.zw - p) * sides + margin + 0.5, 0.0, 1.0);
  return inside.x * inside.y;
}
#ifdef PLACED
vec4 shown(sampler2D picture, vec4 across, vec4 down, vec4 window, vec2 sides, float samples, float multiplied) {
  vec2 p = placeIn(across, down);
  vec4 c = vec4(0.0);
  vec2 right = vec2(across.x, down.x) / (RES.x * samples), below = vec2(across.y, down.y) / (RES.y * samples);
  if (samples > 1.5) {
    // Colours count by their alpha: what is transparent has none.
    float middle = (samples - 1.0) * 0.5;
    for (float j = 0.0; j < samples; j++) {
      for (float i = 0.0; i < samples; i++) {
        vec4 tap = textureLod(picture, p + (i - middle) * right + (j - middle) * below, 0.0);
        if (multiplied < 0.5) tap.rgb *= tap.a;
        c += tap;
      }
    }
    c /= samples * samples;
  } else {
    c = textureLod(picture, p, 0.0);
  }
  if (multiplied > 0.5 || samples > 1.5) c.rgb /= max(c.a, 0.00001);
  // Whoever reads the result between its pixels must not meet black beside the edge of a title.
  if (u_read > 0.5 && multiplied > 0.5 && c.a < 0.002) {
    vec4 near = vec4(0.0);
    for (float j = -1.0; j < 1.5; j++) {
      for (float i = -1.0; i < 1.5; i++) near += textureLod(picture, p + samples * (i * right + j * below), 0.0);
    }
    c.rgb = near.rgb / max(near.a, 0.00001);
  }
  float colored = coverage(p, window, sides, u_read);
  return vec4(c.rgb * step(0.00001, colored), c.a * coverage(p, window, sides, 0.0));
}
vec4 stageInput() {
  return shown(u_stage, u_place[0], u_place[1], u_place[2], u_place[3].xy, u_samples, u_multiplied);
}
vec4 stageBInput() {
  return shown(u_stageB, u_placeB[0], u_placeB[1], u_placeB[2], u_placeB[3].xy, u_samplesB, u_multipliedB);
}
#else
vec4 stageInput() { return texture(u_stage, v_uv); }
vec4 stageBInput() { return texture(u_stageB, v_uv); }
#endif
// The layer's last pass applies its opacity, and multiplies by alpha for a target that is blended into: with 2 that is
// done already.
vec4 finished(vec4 c) {
  if (u_premultiply > 1.5) return c * (1.0 - u_fade);
  c.a *= 1.0 - u_fade;
  if (u_premultiply > 0.5) {
    c = clamp(c, 0.0, 1.0);
    c.rgb *= c.a;
  }
  return c;
}
`;

const lumaLine = (space?: string) => `const vec3 LUMA_COEFF = vec3(${lumaWeights(space).join(', ')});`;

/**
 * The head of every fragment shader, and the vocabulary of effect and transition bodies. Texture coordinates run from
 * (0, 0), the picture's top left, to (1, 1); colours are straight, not multiplied by alpha.
 */
export const SHADER_PRELUDE = `#version 300 es
precision highp float;
precision highp sampler2D;
in vec2 v_uv;
out vec4 fragColor;
uniform sampler2D u_stage;
uniform sampler2D u_stageB;
uniform sampler2D u_curves;
uniform sampler2D u_lut;
uniform sampler2D u_look;
uniform sampler2D u_history0;
uniform sampler2D u_history1;
uniform sampler2D u_overlay;
uniform vec2 u_resolution;
uniform float u_pixelAspect;
uniform float u_time;
uniform float u_pass;
uniform float u_lutSize;
uniform float u_lookSize;
uniform float u_scale;
uniform float u_curveRows;

#define RES u_resolution
// How wide the picture is seen for its height: pixels needn't be square.
#define ASPECT (u_resolution.x * u_pixelAspect / max(1.0, u_resolution.y))
#define TIME u_time
#define PASS int(u_pass + 0.5)
// Sizes that people set in pixels of the full frame become pixels of this target, so a reduced preview looks the same.
#define PIXELS(x) ((x) * u_scale)
#define SAMPLE(x) texture(u_stage, clamp(x, 0.0, 1.0))
#define SAMPLE_A(x) texture(u_stage, clamp(x, 0.0, 1.0))
#define SAMPLE_B(x) texture(u_stageB, clamp(x, 0.0, 1.0))
#define MATTE(x) texture(u_stageB, clamp(x, 0.0, 1.0))
#define HISTORY(x, n) (int(n) <= 1 ? texture(u_history0, clamp(x, 0.0, 1.0)) : texture(u_history1, clamp(x, 0.0, 1.0)))
#define OVERLAY_TEXT(c, x) overText(c, texture(u_overlay, x))

${lumaLine()}
float luma(vec3 c) { return dot(c, LUMA_COEFF); }

// The text's colours are multiplied by its alpha. Its soft edges leave an opaque picture opaque.
vec4 overText(vec4 c, vec4 text) {
  float below = c.a * (1.0 - text.a), alpha = text.a + below;
  return vec4((text.rgb + c.rgb * below) / max(alpha, 0.00001), alpha);
}
${GUARDED_GLSL}
// Without branches, which the processor would all follow where it draws.
vec3 rgb2hsl(vec3 c) {
  float mx = max(c.r, max(c.g, c.b));
  float mn = min(c.r, min(c.g, c.b));
  float sum = mx + mn, d = mx - mn, colored = step(0.00001, d);
  float s = d / max(0.00001, min(sum, 2.0 - sum));
  vec3 turns = vec3(c.g - c.b, c.b - c.r, c.r - c.g) / max(0.00001, d) + vec3(0.0, 2.0, 4.0);
  float h = mix(mix(turns.z, turns.y, step(mx, c.g)), turns.x, step(mx, c.r));
  return vec3(fract(h / 6.0 + 1.0) * colored, s * colored, sum * 0.5);
}
vec3 hsl2rgb(vec3 hsl) {
  vec3 hue = clamp(abs(mod(hsl.x * 6.0 + vec3(0.0, 4.0, 2.0), 6.0) - 3.0) - 1.0, 0.0, 1.0);
  return hsl.z + (hue - 0.5) * hsl.y * (1.0 - abs(2.0 * hsl.z - 1.0));
}
vec3 rgb2ycbcr(vec3 c) {
  float y = dot(c, vec3(${LUMA_COEFFICIENTS.rec709.join(', ')}));
  return vec3(y, (c.b - y) / 1.8556, (c.r - y) / 1.5748);
}

float hash11(float p) { return fract(sin(127.1 * p) * 43758.5453); }
float hash12(vec2 p) { return fract(sin(127.1 * p.x + 311.7 * p.y) * 43758.5453); }
float valueNoise(vec2 p) {
  vec2 i = floor(p), f = fract(p);
  vec2 u = f * f * (3.0 - 2.0 * f);
  return mix(mix(hash12(i), hash12(i + vec2(1.0, 0.0)), u.x),
    mix(hash12(i + vec2(0.0, 1.0)), hash12(i + vec2(1.0, 1.0)), u.x), u.y);
}
// 0 to 0.5.
float fbm(vec2 p, int octaves) {
  float sum = 0.0, weight = 0.5;
  for (int k = 0; k < 8; k++) {
    if (k >= octaves) break;
    sum += weight * valueNoise(p);
    weight *= 0.5;
    p *= 2.0;
  }
  return clamp(sum / (1.0 - exp2(-float(clamp(octaves, 1, 8)))) * 0.5, 0.0, 1.0);
}

// Rows that change nothing have no bit in u_curveRows and cost nothing. The others' 256 samples lie at texel centres,
// so that 0 and 1 read the first and the last exactly.
float curveRow(int row, float x) {
  x = clamp(x, 0.0, 1.0);
  if ((int(u_curveRows) >> row & 1) == 0) return row < 4 ? x : 0.5;
  return textureLod(u_curves, vec2((x * 255.0 + 0.5) / 256.0, (float(row) + 0.5) / 9.0), 0.0).r;
}
#define CURVE_MASTER(x) curveRow(0, x)
#define CURVE_RED(x) curveRow(1, x)
#define CURVE_GREEN(x) curveRow(2, x)
#define CURVE_BLUE(x) curveRow(3, x)
#define HUE_CURVE(i, x) curveRow(4 + int(i), x)

// Blue slices stand side by side: red runs along each, green down the rows.
vec3 sampleAtlas(sampler2D tex, vec3 rgb, float size) {
  float n = max(2.0, size);
  vec3 c = clamp(rgb, 0.0, 1.0) * (n - 1.0);
  float lo = floor(c.b);
  float hi = min(n - 1.0, lo + 1.0);
  float y = (c.g + 0.5) / n;
  vec3 below = texture(tex, vec2((lo * n + c.r + 0.5) / (n * n), y)).rgb;
  vec3 above = texture(tex, vec2((hi * n + c.r + 0.5) / (n * n), y)).rgb;
  return mix(below, above, c.b - lo);
}
#define LUT3D(x) sampleAtlas(u_lut, x, u_lutSize)
#define LOOK3D(x) sampleAtlas(u_look, x, u_lookSize)
${EDGE_MIX_GLSL}
${PLACEMENT_GLSL}`;

/**
 * For an effect on a frame that was moved along with its picture: `uv`, settings and lengths are those of that frame, and what
 * it reads there is read where it lies now. `u_enlarged`: how many times as large that frame is.
 */
export const CARRIED_GLSL = `
uniform vec3 u_ownAcross;
uniform vec3 u_ownDown;
uniform vec3 u_seenAcross;
uniform vec3 u_seenDown;
uniform float u_enlarged;
vec2 ownPlace(vec2 p) { return vec2(dot(u_ownAcross, vec3(p, 1.0)), dot(u_ownDown, vec3(p, 1.0))); }
vec2 seenPlace(vec2 p) { return vec2(dot(u_seenAcross, vec3(p, 1.0)), dot(u_seenDown, vec3(p, 1.0))); }
#undef RES
#undef PIXELS
#undef SAMPLE
#undef SAMPLE_A
#undef SAMPLE_B
#define RES (u_resolution * u_enlarged)
#define PIXELS(x) ((x) * u_scale * u_enlarged)
#define SAMPLE(x) texture(u_stage, clamp(seenPlace(x), 0.0, 1.0))
#define SAMPLE_A(x) SAMPLE(x)
#define SAMPLE_B(x) texture(u_stageB, clamp(seenPlace(x), 0.0, 1.0))
`;

const preludes = new Map<string, string>([['rec709', SHADER_PRELUDE]]);

/** The prelude with the luma weights of a working colour space. */
export function shaderPrelude(space = 'rec709'): string {
  let text = preludes.get(space);
  if (text === undefined) {
    text = SHADER_PRELUDE.replace(lumaLine(), lumaLine(space));
    preludes.set(space, text);
  }
  return text;
}

/** A shader's text with its inputs placed in the frame. Only for texts that read them at their own pixel alone. */
export const placedVariant = (fragment: string): string => fragment.replace('\n', '\n#define PLACED\n');
