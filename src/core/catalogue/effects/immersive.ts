import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { angleParam, boolParam, colorParam, enumParam, numberParam, percentParam } from '../../model/params';
import { videoEffectDef } from '../define';
import { colorAround, LATITUDE_WIDTH, placeOnSphere, POLE_STRETCH, rotation, wrapped } from '../shaderText';

/**
 * Effects for 360° pictures whose width spans the longitudes and whose height the latitudes: what leaves at one side
 * comes in at the other, and rows are stretched towards the poles.
 */
export const IMMERSIVE_EFFECTS: readonly EffectDef[] = [
  videoEffectDef({
    id: 'vr-blur',
    name: t('VR Blur'),
    category: markMessage('Immersive Video'),
    params: [
      numberParam('blurriness', t('Blurriness'), 0, 0, 500),
      boolParam('equirect', t('Frame Layout: Equirectangular'), true),
    ],
    glsl: `
      if (@blurriness < 0.01) return c;
      bool sphere = @equirect > 0.5;
      vec2 spacing = PIXELS(@blurriness) / 8.0 / RES * vec2(sphere ? ${POLE_STRETCH} : 1.0, 1.0);
      vec4 sum = vec4(0.0);
      for (int j = -4; j <= 4; j++) {
        for (int i = -8; i <= 8; i++) {
          vec2 place = uv + vec2(i, j) * spacing;
          vec4 tap = SAMPLE(sphere ? ${wrapped('place')} : place);
          sum += vec4(tap.rgb * tap.a, tap.a);
        }
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / 153.0);
    `,
  }),
  videoEffectDef({
    id: 'vr-sharpen',
    name: t('VR Sharpen'),
    category: markMessage('Immersive Video'),
    params: [
      percentParam('amount', t('Sharpen Amount'), 0, 0, 500),
    ],
    glsl: `
      vec2 px = PIXELS(1.0) / RES * vec2(${POLE_STRETCH}, 1.0);
      vec2 left = uv - vec2(px.x, 0.0), right = uv + vec2(px.x, 0.0);
      ${colorAround([wrapped('left'), wrapped('right'), 'uv - vec2(0.0, px.y)', 'uv + vec2(0.0, px.y)'])}
      return vec4(clamp(c.rgb + (c.rgb - around) * @amount / 100.0, 0.0, 1.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'vr-glow',
    name: t('VR Glow'),
    category: markMessage('Immersive Video'),
    params: [
      percentParam('threshold', t('Luminance Threshold'), 70),
      numberParam('radius', t('Glow Radius'), 20, 0, 400),
      percentParam('brightness', t('Glow Brightness'), 50),
    ],
    glsl: `
      vec2 spacing = PIXELS(@radius) / 6.0 / RES * vec2(${POLE_STRETCH}, 1.0);
      vec3 glow = vec3(0.0);
      for (int j = -3; j <= 3; j++) {
        for (int i = -6; i <= 6; i++) {
          vec2 place = uv + vec2(i, j) * spacing;
          glow += max(vec3(0.0), SAMPLE_B(${wrapped('place')}).rgb - @threshold / 100.0);
        }
      }
      return vec4(clamp(c.rgb + glow / 91.0 * @brightness / 50.0, 0.0, 1.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'vr-chromatic-aberrations',
    name: t('VR Chromatic Aberrations'),
    category: markMessage('Immersive Video'),
    params: [
      percentParam('amount', t('Amount'), 10),
      angleParam('fieldOfView', t('Field of View'), 120),
    ],
    glsl: `
      // The wider the lens, the further the colours part towards the sides.
      float shift = (uv.x - 0.5) * @amount / 1000.0 * @fieldOfView / 120.0;
      float red = SAMPLE(vec2(fract(uv.x + shift), uv.y)).r;
      float blue = SAMPLE(vec2(fract(uv.x - shift), uv.y)).b;
      return vec4(red, c.g, blue, c.a);
    `,
  }),
  videoEffectDef({
    id: 'vr-color-gradients',
    name: t('VR Color Gradients'),
    category: markMessage('Immersive Video'),
    params: [
      colorParam('colorA', t('Color A'), '#ff8800'),
      colorParam('colorB', t('Color B'), '#0044ff'),
      percentParam('blend', t('Blend'), 50),
      angleParam('rotation', t('Rotation')),
    ],
    glsl: `
      float turn = sin(6.28318 * uv.x + radians(@rotation)) * ${LATITUDE_WIDTH};
      return vec4(mix(c.rgb, mix(@colorA, @colorB, 0.5 + 0.5 * turn), @blend / 100.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'vr-digital-glitch',
    name: t('VR Digital Glitch'),
    category: markMessage('Immersive Video'),
    params: [
      percentParam('amount', t('Amount'), 20),
      numberParam('blockHeight', t('Block Height'), 8, 1, 200),
      percentParam('colorShift', t('Color Shift'), 30),
      numberParam('seed', t('Random Seed'), 1, 0, 1000),
    ],
    glsl: `
      // Bands of rows jump sideways, a new choice twelve times a second.
      float row = floor(uv.y * RES.y / PIXELS(max(1.0, @blockHeight)));
      float chance = hash12(vec2(row, floor(TIME * 12.0) + @seed));
      if (chance < 0.6) return c;
      float x = uv.x + (chance - 0.5) * @amount / 100.0;
      float split = @colorShift / 1000.0;
      return vec4(
        SAMPLE(vec2(fract(x + split), uv.y)).r,
        SAMPLE(vec2(fract(x), uv.y)).g,
        SAMPLE(vec2(fract(x - split), uv.y)).b,
        c.a
      );
    `,
  }),
  videoEffectDef({
    id: 'vr-fractal-noise',
    name: t('VR Fractal Noise'),
    category: markMessage('Immersive Video'),
    params: [
      numberParam('scale', t('Scale'), 100, 1, 2000),
      numberParam('complexity', t('Complexity'), 3, 1, 6),
      percentParam('blend', t('Blend'), 50),
      numberParam('evolution', t('Evolution'), 0, -3600, 3600),
    ],
    glsl: `
      vec2 place = uv * vec2(6.28318 * ${LATITUDE_WIDTH}, 3.14159) * RES.y / PIXELS(max(1.0, @scale));
      float noise = fbm(place + radians(@evolution), int(clamp(@complexity, 1.0, 5.0)));
      return vec4(mix(c.rgb, vec3(noise), @blend / 100.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'vr-rotate-sphere',
    name: t('VR Rotate Sphere'),
    category: markMessage('Immersive Video'),
    params: [
      angleParam('tilt', t('Tilt (X axis)')),
      angleParam('pan', t('Pan (Y axis)')),
      angleParam('roll', t('Roll (Z axis)')),
    ],
    glsl: `
      float longitude = (uv.x - 0.5) * 6.28318, latitude = (0.5 - uv.y) * 3.14159;
      vec3 view = vec3(cos(latitude) * sin(longitude), sin(latitude), cos(latitude) * cos(longitude));
      view.yz = ${rotation('radians(@tilt)')} * view.yz;
      view.zx = ${rotation('radians(@pan)')} * view.zx;
      view.xy = ${rotation('radians(@roll)')} * view.xy;
      return SAMPLE(${placeOnSphere('view')});
    `,
  }),
  videoEffectDef({
    id: 'vr-plane-to-sphere',
    name: t('VR Plane to Sphere'),
    category: markMessage('Immersive Video'),
    params: [
      percentParam('sourceSize', t('Source Size'), 50, 1, 200),
      angleParam('rotationLon', t('Rotation (Longitude)')),
      angleParam('rotationLat', t('Rotation (Latitude)')),
      percentParam('featherEdges', t('Feather Edges'), 10),
    ],
    glsl: `
      // Longitude is wrapped, so a turned picture goes on behind the seam.
      vec2 turned = uv - vec2(@rotationLon / 360.0, -@rotationLat / 180.0);
      vec2 src = (vec2(fract(turned.x), turned.y) - 0.5) / max(0.05, @sourceSize / 100.0) + 0.5;
      if (src != clamp(src, 0.0, 1.0)) return vec4(0.0);
      float feather = max(0.0001, @featherEdges / 100.0);
      vec2 kept = smoothstep(0.0, feather, src) * (1.0 - smoothstep(1.0 - feather, 1.0, src));
      vec4 o = SAMPLE(src);
      return vec4(o.rgb, o.a * kept.x * kept.y);
    `,
  }),
  videoEffectDef({
    id: 'vr-denoise',
    name: t('VR De-Noise'),
    category: markMessage('Immersive Video'),
    params: [
      percentParam('amount', t('Amount'), 50),
      numberParam('radius', t('Radius'), 2, 1, 8, { step: 1 }),
      percentParam('edgePreservation', t('Edge Preservation'), 60),
      boolParam('equirect', t('Frame Layout: Equirectangular'), true),
    ],
    glsl: `
      if (@amount < 1.0) return c;
      bool sphere = @equirect > 0.5;
      float radius = max(1.0, @radius);
      float stretch = sphere ? ${POLE_STRETCH} : 1.0;
      float tolerance = mix(0.6, 0.03, @edgePreservation / 100.0);
      vec4 sum = vec4(0.0);
      float total = 0.0;
      for (int j = -3; j <= 3; j++) {
        for (int i = -3; i <= 3; i++) {
          vec2 offset = vec2(float(i) * stretch, j) * radius / 3.0;
          vec2 place = uv + PIXELS(offset) / RES;
          vec4 tap = SAMPLE(sphere ? ${wrapped('place')} : place);
          vec3 difference = tap.rgb - c.rgb;
          float weight = exp(-dot(offset, offset) / (2.0 * radius * radius)
            - dot(difference, difference) / (2.0 * tolerance * tolerance));
          sum += weight * tap;
          total += weight;
        }
      }
      return mix(c, sum / total, @amount / 100.0);
    `,
  }),
  videoEffectDef({
    id: 'vr-projection',
    name: t('VR Projection'),
    category: markMessage('Immersive Video'),
    params: [
      enumParam('sourceProjection', t('Source'), 'equirectangular', [
        { value: 'equirectangular', label: t('Equirectangular') }, { value: 'fisheye', label: t('Fisheye') },
      ]),
      angleParam('fieldOfView', t('Field of View'), 180),
      angleParam('pan', t('Pan')),
      angleParam('tilt', t('Tilt')),
    ],
    glsl: `
      float lens = radians(clamp(@fieldOfView, 1.0, 359.0));
      // A flat view can't show half the sphere or more: from 170° on it stays as it is.
      vec3 view = normalize(vec3((uv - 0.5) * 2.0 * vec2(ASPECT, 1.0), 1.0 / tan(min(lens, radians(170.0)) / 2.0)));
      view.zx = ${rotation('radians(@pan)')} * view.zx;
      view.yz = ${rotation('radians(@tilt)')} * view.yz;
      if (int(@sourceProjection) == 0) {
        // The view's y points down, that of the sphere up.
        view.y = -view.y;
        return SAMPLE(${placeOnSphere('view')});
      }
      float apart = acos(clamp(view.z, -1.0, 1.0)) / (lens / 2.0);
      if (apart > 1.0) return vec4(0.0);
      return SAMPLE(0.5 + 0.5 * safeNormalize(view.xy) * apart);
    `,
  }),
];
