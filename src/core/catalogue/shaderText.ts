/** GLSL that several bodies share. Arguments are GLSL expressions, written out where they are used. */

/** A matrix that turns the plane by an angle in radians: clockwise, as y grows downwards. */
export const rotation = (angle: string): string =>
  `mat2(cos(${angle}), sin(${angle}), -sin(${angle}), cos(${angle}))`;

/**
 * The mix of two colours by a share. Colours are weighted by their alpha, so that a picture fades into nothing
 * without darkening.
 */
export const faded = (from: string, to: string, share: string): string =>
  `vec4(mix(${from}.rgb * ${from}.a, ${to}.rgb * ${to}.a, ${share}) / max(0.0001, mix(${from}.a, ${to}.a, ${share})), `
  + `mix(${from}.a, ${to}.a, ${share}))`;

/**
 * Declares `cover`: how much of this pixel shows the input, whose place here is `src`. Turned pictures get smooth edges.
 * Stands before any `return`, since it compares neighbouring pixels.
 */
export const COVER = `vec2 near = clamp(min(src, 1.0 - src) / clamp(fwidth(src), 0.000001, 0.1) + 0.5, 0.0, 1.0);
      float cover = near.x * near.y;`;

/** `top` laid over `bottom`, both variables; neither is multiplied by its alpha. */
export const over = (top: string, bottom: string): string => {
  const alpha = `(${top}.a + ${bottom}.a * (1.0 - ${top}.a))`;
  return `vec4(mix(${bottom}.rgb, ${top}.rgb, ${top}.a / max(0.00001, ${alpha})), ${alpha})`;
};

/**
 * Declares `grain`: three random numbers from 0 to 1 for a place in pixels and a moment. Counted in whole numbers, since
 * the sines of `hash12` show stripes at a picture's large coordinates.
 */
export const grainAt = (place: string, moment: string): string =>
  `uvec3 bits = uvec3(uvec2(ivec2(${place})), floatBitsToUint(${moment})) * 1664525u + 1013904223u;
      bits.x += bits.y * bits.z; bits.y += bits.z * bits.x; bits.z += bits.x * bits.y;
      bits ^= bits >> 16u;
      bits.x += bits.y * bits.z; bits.y += bits.z * bits.x; bits.z += bits.x * bits.y;
      vec3 grain = vec3(bits >> 8u) / 16777216.0;`;

/**
 * Finds the colour of every pixel of the full frame that this one covers, and returns their mean: a reduced preview is as
 * grainy as the film. `body` changes `o`, at first the input, by `grain` at its `pixel`; see {@link grainAt}.
 */
export const grained = (moment: string, body: string, place = 'pixel'): string => `
      int side = int(clamp(1.0 / PIXELS(1.0) + 0.5, 1.0, 4.0));
      vec4 sum = vec4(0.0);
      for (int j = 0; j < side; j++) {
        for (int i = 0; i < side; i++) {
          vec2 pixel = floor(uv * RES) * float(side) + vec2(i, j) + 0.5;
          ${grainAt(place, moment)}
          vec4 o = c;
          ${body}
          sum += o;
        }
      }
      return sum / float(side * side);
    `;

/**
 * Declares `jitter`: a shift of taps that lie so many pixels apart, in such distances. From pixel to pixel it is another,
 * so that fine detail between wide taps becomes a little grain and isn't repeated as a pattern.
 */
export const jitterBy = (spacing: string): string =>
  `${grainAt('uv * RES', '0.0')}
      vec2 jitter = (grain.xy - 0.5) * clamp(${spacing} - 1.0, 0.0, 1.0);`;

/**
 * Declares `around`: the mean colour of four neighbours, given as places. What is transparent has no colour, so that a
 * title's edge isn't sharpened against it.
 */
export const colorAround = (places: readonly string[]): string =>
  `vec4 neighbours = vec4(c.rgb, 1.0) * 0.0001;
      for (int k = 0; k < 4; k++) {
        vec4 tap = SAMPLE(vec2[4](${places.join(', ')})[k]);
        neighbours += vec4(tap.rgb * tap.a, tap.a);
      }
      vec3 around = neighbours.rgb / neighbours.a;`;

/** The four pixels beside this one, `px` away. */
export const BESIDE = ['uv + vec2(px.x, 0.0)', 'uv - vec2(px.x, 0.0)', 'uv + vec2(0.0, px.y)', 'uv - vec2(0.0, px.y)'];

/** In 360° pictures: how long this row's circle of latitude is, 1 at the equator and 0 at the poles. */
export const LATITUDE_WIDTH = 'cos((uv.y - 0.5) * 3.14159)';

/** How much wider things are drawn in this row than at the equator. */
export const POLE_STRETCH = `(1.0 / max(0.15, ${LATITUDE_WIDTH}))`;

/** A place that may lie beyond a side edge of a 360° picture, brought back in from the other side. */
export const wrapped = (place: string): string => `vec2(fract(${place}.x), ${place}.y)`;

/** Where a 360° picture shows a direction, a unit vector with x to the right, y up and z ahead. */
export const placeOnSphere = (view: string): string =>
  `vec2(fract(safeAtan(${view}.x, ${view}.z) / 6.28318 + 0.5), 0.5 - asin(clamp(${view}.y, -1.0, 1.0)) / 3.14159)`;
