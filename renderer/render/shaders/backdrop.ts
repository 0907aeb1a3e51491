import { SHADER_PRELUDE } from './prelude';

/**
 * A picture of little detail filling the frame, blurred. Drawn small: nothing of it is sharp. Nothing of one that is transparent along its
 * sides, such as a logo: only strips of it would show.
 */
export const BACKDROP_SHADER = `${SHADER_PRELUDE}
void main() {
  vec2 middle = placeIn(u_place[0], u_place[1]);
  vec4 sum = vec4(0.0);
  for (int j = -4; j <= 4; j++) {
    for (int i = -4; i <= 4; i++) {
      vec4 c = SAMPLE(middle + vec2(i, j) * 0.014);
      sum += vec4(c.rgb * c.a, c.a);
    }
  }
  float sides = 1.0;
  for (int i = 0; i < 4; i++) {
    vec2 at = vec2(i < 2 ? 0.005 : 0.995, i % 2 == 0 ? 0.25 : 0.75);
    sides = min(sides, min(SAMPLE(at).a, SAMPLE(at.yx).a));
  }
  fragColor = vec4(sum.rgb / max(sum.a, 0.00001), sum.a / 81.0 * step(0.5, sides));
}
`;

/** A picture beside which its backdrop shows, darkened. Where it is transparent itself, it stays so. */
export const ON_BACKDROP_SHADER = `${SHADER_PRELUDE}
void main() {
  vec4 c = stageInput(), backdrop = stageBInput();
  backdrop.a *= 1.0 - coverage(placeIn(u_place[0], u_place[1]), u_place[2], u_place[3].xy, 0.0);
  float alpha = c.a + backdrop.a;
  fragColor = finished(vec4((c.rgb * c.a + backdrop.rgb * 0.78 * backdrop.a) / max(alpha, 0.00001), alpha));
}
`;
