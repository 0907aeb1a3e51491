import { SHADER_PRELUDE } from './prelude';

/**
 * Packs a picture of `u_size` pixels into the planes that video encoders read, four bytes to a pixel of the target:
 * `u_chroma` 0 writes the rows of luma. 1 writes the rows of blue differences and then those of red ones, each half as
 * wide and two to a row of the target. Rec.709, limited range.
 */
export const I420_SHADER = `${SHADER_PRELUDE}
uniform vec2 u_size;
uniform float u_chroma;
vec3 differences(vec2 pixel) { return rgb2ycbcr(texture(u_stage, pixel / u_size).rgb); }
float luma(vec2 at) { return (16.0 + 219.0 * differences(at + 0.5).x) / 255.0; }
// One sample in the middle of four pixels is their mean.
float chroma(vec2 at, float red) {
  vec3 c = differences(at * 2.0 + 1.0);
  return (128.0 + 224.0 * mix(c.y, c.z, red)) / 255.0;
}
void main() {
  vec2 at = floor(gl_FragCoord.xy) * vec2(4.0, 1.0), next = vec2(1.0, 0.0);
  if (u_chroma > 0.5) {
    float width = RES.x * 2.0, rows = RES.y * 0.5;
    float red = step(rows, at.y), second = step(width, at.x);
    at = vec2(at.x - second * width, (at.y - red * rows) * 2.0 + second);
    fragColor = vec4(
      chroma(at, red), chroma(at + next, red), chroma(at + 2.0 * next, red), chroma(at + 3.0 * next, red));
  } else {
    fragColor = vec4(luma(at), luma(at + next), luma(at + 2.0 * next), luma(at + 3.0 * next));
  }
}
`;
