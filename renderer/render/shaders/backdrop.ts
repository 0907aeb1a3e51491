import { SHADER_PRELUDE } from './prelude';

/** The picture filling the frame, blurred. Drawn small: nothing of it is sharp. `u_cover` is its size in the frame. */
export const BACKDROP_SHADER = `${SHADER_PRELUDE}
uniform vec2 u_cover;
void main() {
  vec2 q = (v_uv - 0.5) / u_cover + 0.5;
  vec3 sum = vec3(0.0);
  for (int j = -4; j <= 4; j++) {
    for (int i = -4; i <= 4; i++) sum += textureLod(u_stage, clamp(q + vec2(i, j) * 0.014, 0.0, 1.0), 0.0).rgb;
  }
  fragColor = vec4(sum / 81.0, 1.0);
}
`;

/** A fitted picture on its own backdrop, which is darkened. */
export const ON_BACKDROP_SHADER = `${SHADER_PRELUDE}
void main() {
  vec4 c = stageInput();
  fragColor = finished(vec4(mix(stageBInput().rgb * 0.78, c.rgb, c.a), 1.0));
}
`;
