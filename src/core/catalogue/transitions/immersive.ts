import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { ParamDef } from '../../model/params';
import { angleParam, colorParam, numberParam, percentParam } from '../../model/params';
import type { TransitionDef } from '../../model/transitions';
import { faded, LATITUDE_WIDTH, POLE_STRETCH, wrapped } from '../shaderText';
import { centerParam, defineVideoTransition, SMEAR } from './common';

/**
 * The loop counts down so that the first tap, i = 6, is the sharp one at full zoom; it stays out
 * of `sum`. The other six lie between no zoom and full zoom, shifted by `smear`: with strength 40
 * at p = 0.5 the sharp tap enlarges by 1.4, and i = 3 with a smear of 0.5 by about 1.23. Their
 * colours are weighted by alpha, hence the two divisions; the 6.0 must follow the number of
 * blurred taps. `near` is 0 at both ends, which leaves the picture untouched, and 1 in the middle,
 * where only the blur shows as the pictures switch.
 */
export const ZOOM_TRANSITIONS: readonly TransitionDef[] = [
  defineVideoTransition({
    id: 'cross-zoom',
    name: t('Cross Zoom'),
    category: markMessage('Zoom'),
    params: [centerParam(), numberParam('strength', t('Zoom Strength'), 40, 0, 200)],
    glsl: `
      // Zooms in and blurs up to the middle, where the pictures change places, and back out.
      float near = 1.0 - abs(2.0 * p - 1.0);
      vec4 sum = vec4(0.0);
      vec4 sharp = vec4(0.0);
      ${SMEAR}
      for (int i = 6; i >= 0; i--) {
        float way = i == 6 ? 1.0 : (float(i) + smear.x) / 6.0;
        vec2 place = (uv - @center) / (1.0 + near * @strength / 100.0 * way) + @center;
        vec4 tap = p < 0.5 ? SAMPLE_A(place) : SAMPLE_B(place);
        if (i == 6) sharp = tap;
        else sum += vec4(tap.rgb * tap.a, tap.a);
      }
      vec4 blurred = vec4(sum.rgb / max(0.0001, sum.a), sum.a / 6.0);
      return ${faded('sharp', 'blurred', 'near')};
    `,
  }),
];

/**
 * The bodies passed in here allow for rows that shrink towards the poles. Random blocks takes the
 * cosine at the middle of a row, so that a whole row has one count: of 24 by 12 blocks, the top
 * row keeps about 3.1 across and a row beside the equator 23.8. A block's random number doesn't
 * depend on `p`, so once changed it stays changed. The spherical blur takes 5 rows of 9 taps,
 * hence the 45.0, which must follow the loop bounds. In the iris, `apart` is 0 at the centre, so
 * the incoming picture opens from there.
 */
const immersive = (id: string, name: string, params: ParamDef[], glsl: string): TransitionDef =>
  defineVideoTransition({ id, name, category: markMessage('Immersive Video'), params, glsl });

/** A pattern without a seam that widens towards the poles; `scale` is in pixels. */
const sphereNoise = (scale: string, offset: string) => `
      vec2 place = uv * vec2(6.28318 * max(0.05, ${LATITUDE_WIDTH}), 3.14159) * RES.y / PIXELS(max(1.0, ${scale}));
      float noise = fbm(place + ${offset}, 3);`;

/** For 360° pictures: what leaves at one side comes in at the other. */
export const IMMERSIVE_TRANSITIONS: readonly TransitionDef[] = [
  immersive('vr-chroma-leaks', t('VR Chroma Leaks'), [
    percentParam('leak', t('Leak Amount'), 50), angleParam('fieldOfView', t('Field of View'), 120),
  ], `
      float leak = @leak / 100.0 * sin(3.14159 * p) * 0.05;
      vec2 right = vec2(fract(uv.x + leak), uv.y), left = vec2(fract(uv.x - leak), uv.y);
      vec4 from = vec4(SAMPLE_A(right).r, a.g, SAMPLE_A(left).b, a.a);
      vec4 to = vec4(SAMPLE_B(left).r, b.g, SAMPLE_B(right).b, b.a);
      return ${faded('from', 'to', 'p')};
    `),
  immersive('vr-gradient-wipe', t('VR Gradient Wipe'), [
    percentParam('softness', t('Gradient Softness'), 20), numberParam('scale', t('Noise Scale'), 120, 1, 1000),
  ], `${sphereNoise('@scale', '0.0')}
      float softness = max(0.001, @softness / 100.0);
      float share = smoothstep(noise - softness, noise + softness, p);
      return ${faded('a', 'b', 'share')};
    `),
  immersive('vr-iris-wipe', t('VR Iris Wipe'), [centerParam(), percentParam('feather', t('Feather'), 10)], `
      // The angle on the sphere between this place and the centre, 1 for its opposite.
      vec2 turn = (uv - @center) * vec2(6.28318, 3.14159);
      float apart = acos(clamp(cos(turn.y) * cos(turn.x), -1.0, 1.0)) / 3.14159;
      float feather = max(0.001, @feather / 100.0);
      float share = smoothstep(p - feather, p + feather, apart);
      return ${faded('b', 'a', 'share')};
    `),
  immersive('vr-light-leaks', t('VR Light Leaks'), [
    percentParam('intensity', t('Intensity'), 60), colorParam('leakColor', t('Leak Color'), '#ffd9a0'),
    numberParam('scale', t('Scale'), 200, 1, 2000),
  ], `${sphereNoise('@scale', '4.0 * p')}
      float glow = noise * noise * sin(3.14159 * p) * @intensity / 50.0;
      vec4 o = ${faded('a', 'b', 'p')};
      return vec4(clamp(o.rgb + @leakColor * glow, 0.0, 1.0), o.a);
    `),
  immersive('vr-light-rays', t('VR Light Rays'), [
    percentParam('intensity', t('Intensity'), 60), numberParam('rays', t('Ray Count'), 24, 1, 200), centerParam(),
  ], `
      vec2 q = uv - @center;
      float rays = 0.5 + 0.5 * sin(safeAtan(q.y, q.x) * max(1.0, floor(@rays)));
      float glow = rays * (1.0 - clamp(1.6 * length(q), 0.0, 1.0)) * sin(3.14159 * p) * @intensity / 100.0 * 1.5;
      vec4 o = ${faded('a', 'b', 'p')};
      return vec4(clamp(o.rgb + glow, 0.0, 1.0), o.a);
    `),
  immersive('vr-mobius-zoom', t('VR Mobius Zoom'), [
    numberParam('strength', t('Zoom Strength'), 50, 0, 200), centerParam(),
  ], `
      float zoom = 1.0 + sin(3.14159 * p) * @strength / 100.0;
      vec2 place = (uv - @center) / zoom + @center;
      vec4 from = SAMPLE_A(${wrapped('place')}), to = SAMPLE_B((uv - @center) * zoom + @center);
      float share = smoothstep(0.35, 0.65, p);
      return ${faded('from', 'to', 'share')};
    `),
  immersive('vr-random-blocks', t('VR Random Blocks'), [
    numberParam('width', t('Block Width'), 24, 1, 256), numberParam('height', t('Block Height'), 12, 1, 256),
    numberParam('seed', t('Random Seed'), 1, 0, 999),
  ], `
      vec2 counts = max(vec2(1.0), floor(vec2(@width, @height)));
      // Fewer and wider blocks towards the poles, all of a row alike.
      float row = floor(uv.y * counts.y);
      counts.x *= max(0.05, cos(((row + 0.5) / counts.y - 0.5) * 3.14159));
      return hash12(vec2(floor(uv.x * counts.x), row) + @seed) < p ? b : a;
    `),
  immersive('vr-spherical-blur', t('VR Spherical Blur'), [numberParam('blurriness', t('Blurriness'), 60, 0, 400)], `
      vec2 spacing = PIXELS(sin(3.14159 * p) * @blurriness) / 4.0 / RES * vec2(${POLE_STRETCH}, 1.0);
      ${SMEAR}
      vec4 sum = vec4(0.0);
      for (int j = -2; j <= 2; j++) {
        for (int i = -4; i <= 4; i++) {
          vec2 place = uv + (vec2(i, j) + smear - 0.5) * spacing;
          vec4 from = SAMPLE_A(${wrapped('place')}), to = SAMPLE_B(${wrapped('place')});
          sum += mix(vec4(from.rgb * from.a, from.a), vec4(to.rgb * to.a, to.a), p);
        }
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / 45.0);
    `),
];
