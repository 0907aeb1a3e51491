import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { boolParam, colorParam, enumParam, numberParam, percentParam, pointParam } from '../../model/params';
import { videoEffectDef } from '../define';
import { grained, over } from '../shaderText';

/** Paints `pattern` the way the blending menu says: alone, over the picture, added to it or multiplied with it. */
const PAINT = `int mode = int(@blendMode);
      if (mode == 0) return pattern;
      if (mode == 1) return ${over('pattern', 'c')};
      vec3 painted = mode == 2
        ? clamp(c.rgb + pattern.rgb * pattern.a, 0.0, 1.0)
        : mix(c.rgb, c.rgb * pattern.rgb, pattern.a);
      return vec4(painted, c.a);`;

/** Effects that paint a pattern, a ramp or a light onto a layer. */
export const GENERATE_EFFECTS: readonly EffectDef[] = [
  videoEffectDef({
    id: 'checkerboard',
    name: t('Checkerboard'),
    category: markMessage('Generate'),
    params: [
      pointParam('anchor', t('Anchor'), [0, 0]),
      enumParam('sizeFrom', t('Size From'), 'corner-point', [
        { value: 'corner-point', label: t('Corner Point') }, { value: 'width-slider', label: t('Width Slider') },
        { value: 'width-height-sliders', label: t('Width & Height Sliders') },
      ]),
      numberParam('width', t('Width'), 50, 1, 2000),
      numberParam('height', t('Height'), 50, 1, 2000),
      colorParam('color', t('Color'), '#ffffff'),
      percentParam('opacity', t('Opacity'), 100),
      enumParam('blendMode', t('Blending Mode'), 'normal', [
        { value: 'normal', label: t('None') }, { value: 'over', label: t('Normal') }, { value: 'add', label: t('Add') },
        { value: 'multiply', label: t('Multiply') },
      ]),
    ],
    glsl: `
      vec2 size = PIXELS(max(vec2(1.0), int(@sizeFrom) == 1 ? vec2(@width) : vec2(@width, @height)));
      vec2 cell = floor((uv - @anchor) * RES / size);
      vec4 pattern = vec4(@color, mod(cell.x + cell.y, 2.0) * @opacity / 100.0);
      ${PAINT}
    `,
  }),
  videoEffectDef({
    id: 'gradient',
    name: t('Gradient'),
    category: markMessage('Generate'),
    params: [
      pointParam('startPoint', t('Start of Ramp'), [0.5, 0]),
      colorParam('startColor', t('Start Color'), '#000000'),
      pointParam('endPoint', t('End of Ramp'), [0.5, 1]),
      colorParam('endColor', t('End Color'), '#ffffff'),
      enumParam('rampShape', t('Ramp Shape'), 'linear', [
        { value: 'linear', label: t('Linear Ramp') }, { value: 'radial', label: t('Radial Ramp') },
      ]),
      percentParam('rampScatter', t('Ramp Scatter'), 0),
      percentParam('blendWithOriginal', t('Blend With Original'), 0),
    ],
    glsl: `
      vec2 ramp = @endPoint - @startPoint;
      float t = int(@rampShape) == 0
        ? dot(uv - @startPoint, ramp) / max(0.00001, dot(ramp, ramp))
        : length(uv - @startPoint) / max(0.00001, length(ramp));
      ${grained('0.0', `
          float scattered = clamp(t, 0.0, 1.0) + (grain.x - 0.5) * @rampScatter / 100.0;
          vec3 ramped = mix(@startColor, @endColor, clamp(scattered, 0.0, 1.0));
          o.rgb = mix(ramped, c.rgb, @blendWithOriginal / 100.0);`)}
    `,
  }),
  videoEffectDef({
    id: 'lens-flare',
    name: t('Lens Flare'),
    category: markMessage('Generate'),
    params: [
      pointParam('flareCenter', t('Flare Center'), [0.5, 0.5]),
      percentParam('flareBrightness', t('Flare Brightness'), 100, 0, 300),
      percentParam('blendWithOriginal', t('Blend With Original'), 0),
    ],
    glsl: `
      vec2 p = (uv - @flareCenter) * vec2(ASPECT, 1.0);
      float apart = length(p);
      float core = 1.2 * exp(-60.0 * apart * apart);
      float halo = 0.35 * exp(-20.0 * abs(apart - 0.18));
      float streak = 0.5 * exp(-220.0 * abs(p.y)) * exp(-2.5 * abs(p.x));
      float ghosts = 0.0;
      for (int i = 1; i <= 4; i++) {
        float x = 14.0 * apart * abs(1.0 - 0.35 * float(i));
        ghosts += 0.25 / float(i) * exp(-x * x);
      }
      vec3 flare = vec3(1.0, 0.97, 0.9) * (core + streak) + vec3(0.6, 0.8, 1.0) * (halo + ghosts);
      vec3 o = clamp(c.rgb + flare * @flareBrightness / 100.0, 0.0, 1.0);
      return vec4(mix(o, c.rgb, @blendWithOriginal / 100.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'lightning',
    name: t('Lightning'),
    category: markMessage('Generate'),
    params: [
      pointParam('startPoint', t('Start Point'), [0.2, 0.2]),
      pointParam('endPoint', t('End Point'), [0.8, 0.8]),
      numberParam('segments', t('Segments'), 6, 1, 20),
      percentParam('amplitude', t('Amplitude'), 5),
      numberParam('detailLevel', t('Detail Level'), 2, 1, 6),
      percentParam('detailAmplitude', t('Detail Amplitude'), 30),
      numberParam('width', t('Width'), 4, 1, 50),
      percentParam('coreWidth', t('Core Width'), 20),
      colorParam('outsideColor', t('Outside Color'), '#6688ff'),
      colorParam('insideColor', t('Inside Color'), '#ffffff'),
      percentParam('pullingForce', t('Pulling Force'), 0, -100, 100),
      percentParam('glow', t('Glow'), 40),
      percentParam('speed', t('Speed'), 100, 0, 400),
      percentParam('stability', t('Stability'), 50),
    ],
    glsl: `
      vec2 bolt = @endPoint - @startPoint;
      float reach = max(0.0001, length(bolt));
      vec2 along = bolt / reach;
      float place = dot(uv - @startPoint, along) / reach, t = clamp(place, 0.0, 1.0);
      float side = dot(uv - @startPoint, vec2(-along.y, along.x));

      // Each detail is finer and weaker than the one before; a steady bolt moves more slowly.
      float wobble = 0.0;
      float pace = TIME * @speed / 100.0 * (1.5 - @stability / 100.0) * 1.7;
      for (int i = 1; i <= int(min(@detailLevel, 6.0)); i++) {
        float n = float(i);
        float wave = sin(6.28318 * t * @segments * n + pace * n + 10.0 * hash11(n));
        wobble += wave * @amplitude / 1000.0 * safePow(@detailAmplitude / 100.0, n - 1.0) / n;
      }
      wobble = (wobble + @pullingForce / 400.0) * sin(3.14159 * t);

      float apart = length(vec2(side - wobble, (place - t) * reach));
      float width = PIXELS(@width) / RES.y;
      float core = 1.0 - smoothstep(0.0, width * @coreWidth / 100.0 + 0.00001, apart);
      float outer = 1.0 - smoothstep(0.0, width, apart);
      float glow = exp(-apart / max(0.0001, width * (1.0 + @glow / 20.0))) * @glow / 100.0;
      vec3 light = @insideColor * core + @outsideColor * (outer - core + glow);
      float alpha = max(c.a, clamp(core + outer + glow, 0.0, 1.0));
      return vec4(clamp((c.rgb * c.a + light) / max(0.0001, alpha), 0.0, 1.0), alpha);
    `,
  }),
  videoEffectDef({
    id: 'circle',
    name: t('Circle'),
    category: markMessage('Generate'),
    params: [
      pointParam('center', t('Center'), [0.5, 0.5]),
      numberParam('radius', t('Radius'), 100, 0, 4000),
      enumParam('edge', t('Edge'), 'none', [
        { value: 'none', label: t('None') }, { value: 'edge-radius', label: t('Edge Radius') },
        { value: 'thickness', label: t('Thickness') },
      ]),
      numberParam('thickness', t('Thickness'), 10, 0, 1000),
      percentParam('feather', t('Feather'), 0),
      boolParam('invert', t('Invert Circle')),
      colorParam('color', t('Color'), '#ffffff'),
      percentParam('opacity', t('Opacity'), 100),
      enumParam('blendMode', t('Blending Mode'), 'over', [
        { value: 'none', label: t('None') }, { value: 'over', label: t('Normal') }, { value: 'add', label: t('Add') },
        { value: 'multiply', label: t('Multiply') },
      ]),
    ],
    glsl: `
      float apart = length((uv - @center) * RES);
      float radius = PIXELS(@radius), inner = PIXELS(@radius - @thickness);
      // Never harder than a pixel, so that the edge isn't jagged.
      float feather = max(1.0, @feather / 100.0 * radius);
      float cover = 1.0 - smoothstep(radius - feather, radius, apart);
      if (int(@edge) > 0) cover *= smoothstep(inner - feather, inner, apart);
      if (@invert > 0.5) cover = 1.0 - cover;
      vec4 pattern = vec4(@color, cover * @opacity / 100.0);
      ${PAINT}
    `,
  }),
  videoEffectDef({
    id: 'grid',
    name: t('Grid'),
    category: markMessage('Generate'),
    params: [
      pointParam('anchor', t('Anchor'), [0.5, 0.5]),
      numberParam('width', t('Width'), 100, 1, 2000),
      numberParam('height', t('Height'), 100, 1, 2000),
      numberParam('border', t('Border'), 2, 0, 100),
      boolParam('invert', t('Invert Grid')),
      colorParam('color', t('Color'), '#ffffff'),
      percentParam('opacity', t('Opacity'), 100),
    ],
    glsl: `
      vec2 place = mod((uv - @anchor) * RES, PIXELS(max(vec2(1.0), vec2(@width, @height))));
      float cover = min(place.x, place.y) < PIXELS(@border) ? 1.0 : 0.0;
      if (@invert > 0.5) cover = 1.0 - cover;
      vec4 lines = vec4(@color, cover * @opacity / 100.0);
      return ${over('lines', 'c')};
    `,
  }),
];
