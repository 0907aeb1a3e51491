import { SHADER_PRELUDE } from './prelude';

/**
 * The picture filling the frame, blurred. Drawn small: nothing of it is sharp. `u_cover` is its size in the frame, by
 * which the blur grows.
 */
export const BACKDROP_SHADER = `${SHADER_PRELUDE}
uniform vec2 u_cover;
void main() {
  vec3 sum = vec3(0.0);
  for (int j = -4; j <= 4; j++) {
    for (int i = -4; i <= 4; i++) {
      vec3 at = vec3(v_uv + vec2(i, j) * 0.014 * u_cover, 1.0);
      vec2 p = vec2(dot(u_place[0].xyz, at), dot(u_place[1].xyz, at));
      sum += textureLod(u_stage, clamp(p, 0.0, 1.0), 0.0).rgb;
    }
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
