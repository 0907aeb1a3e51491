import { SHADER_PRELUDE } from './prelude';

/**
 * Packs a picture into the planes that video encoders read, four bytes to a pixel of the target: the rows of luma, then
 * rows of half the height whose left half holds blue and whose right half red differences. Rec.709, limited range.
 */
export const I420_SHADER = `${SHADER_PRELUDE}
uniform vec2 u_size;
vec3 colorAt(vec2 pixel) { return texture(u_stage, pixel / u_size).rgb; }
void main() {
  vec2 at = floor(gl_FragCoord.xy);
  if (at.y < u_size.y) {
    for (int i = 0; i < 4; i++) {
      fragColor[i] = (16.0 + 219.0 * rgb2ycbcr(colorAt(vec2(at.x * 4.0 + float(i) + 0.5, at.y + 0.5))).x) / 255.0;
    }
    return;
  }
  float half_ = u_resolution.x * 0.5;
  bool isRed = at.x >= half_;
  for (int i = 0; i < 4; i++) {
    // One sample in the middle of four pixels is their mean.
    vec3 c = rgb2ycbcr(colorAt(vec2(((isRed ? at.x - half_ : at.x) * 4.0 + float(i)) * 2.0 + 1.0, (at.y - u_size.y) * 2.0 + 1.0)));
    fragColor[i] = (128.0 + 224.0 * (isRed ? c.z : c.y)) / 255.0;
  }
}
`;
