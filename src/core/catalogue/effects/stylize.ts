/*
 * Lists the stylising and text effects, each pairing its controls with a GLSL body that gets the
 * pixel `c` at `uv` and returns the new one. Distances are set in pixels and divided by `RES`
 * after `PIXELS`, because sampling works in fractions of the frame. Parameter ids and the `@`
 * names in a body must agree, and so must option order and constants: `ROUGHEN_COLOR` = 1 and
 * `RUSTY` = 4 are positions in `edgeType`. Brush strokes weight each tap by its alpha, then divide
 * by the summed alpha, so transparent pixels don't darken the stroke. The text effects leave their
 * drawing to `OVERLAY_TEXT`.
 */
import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import {
  angleParam, boolParam, colorParam, enumParam, numberParam, percentParam, pointParam,
} from '../../model/params';
import { videoEffectDef } from '../define';
import { grainAt, over } from '../shaderText';

/**
 * Shared by both emboss effects, so a change here reaches both; `RELIEF` reads `direction` and
 * `relief`, and each body reads the other two. The samples lie on opposite sides of the pixel: at
 * 45 degrees and a relief of 1, each is about 0.71 pixels away on both axes. Turning the direction
 * by 180 degrees swaps them and flips the sign. In a flat area, or with a relief of 0, the
 * difference is 0: emboss then gives mid-grey 0.5 and colour emboss the original colour. At a
 * contrast of 100, a luma difference of 0.2 makes emboss 0.7.
 */
const RELIEF_PARAMS = [
  angleParam('direction', t('Direction'), 45),
  numberParam('relief', t('Relief'), 1, 0, 50, { step: 0.1 }),
  percentParam('contrast', t('Contrast'), 100, 0, 500),
  percentParam('blendWithOriginal', t('Blend With Original'), 0),
];

/** Finds `relief`: how much the colour changes along the light's direction. */
const RELIEF = `float angle = radians(@direction);
      vec2 reach = vec2(cos(angle), sin(angle)) * PIXELS(@relief) / RES;
      vec3 relief = SAMPLE(uv + reach).rgb - SAMPLE(uv - reach).rgb;`;

/** Effects that draw a layer in another style, and those that write on it. */
export const STYLIZE_EFFECTS: readonly EffectDef[] = [
  videoEffectDef({
    id: 'alpha-glow',
    name: t('Alpha Glow'),
    category: markMessage('Stylize'),
    params: [
      numberParam('glow', t('Glow'), 10, 0, 200),
      numberParam('brightness', t('Brightness'), 255, 0, 255),
      colorParam('startColor', t('Start Color'), '#ff0000'),
      colorParam('endColor', t('End Color'), '#ffff00'),
      boolParam('fadeOut', t('Fade Out'), true),
    ],
    glsl: `
      float reach = PIXELS(max(0.5, @glow));
      float sum = 0.0, total = 0.0;
      for (int j = -6; j <= 6; j++) {
        for (int i = -6; i <= 6; i++) {
          vec2 offset = vec2(i, j) * reach / 6.0;
          float weight = exp(-dot(offset, offset) / (2.0 * reach * reach + 0.0001));
          sum += weight * SAMPLE_B(uv + offset / RES).a;
          total += weight;
        }
      }
      // The halo lies where the blurred alpha exceeds the layer's own.
      float ring = clamp(sum / total - c.a, 0.0, 1.0);
      vec3 color = mix(@startColor, @endColor, @fadeOut > 0.5 ? 1.0 - ring : ring);
      vec4 halo = vec4(color, ring * @brightness / 255.0);
      return ${over('halo', 'c')};
    `,
  }),
  videoEffectDef({
    id: 'find-edges',
    name: t('Find Edges'),
    category: markMessage('Stylize'),
    params: [
      boolParam('invert', t('Invert')),
      percentParam('blendWithOriginal', t('Blend With Original'), 0),
    ],
    glsl: `
      vec2 px = PIXELS(1.0) / RES;
      vec3 across = SAMPLE(uv + vec2(px.x, 0.0)).rgb - SAMPLE(uv - vec2(px.x, 0.0)).rgb;
      vec3 down = SAMPLE(uv + vec2(0.0, px.y)).rgb - SAMPLE(uv - vec2(0.0, px.y)).rgb;
      vec3 edge = clamp(2.0 * sqrt(across * across + down * down), 0.0, 1.0);
      return vec4(mix(@invert > 0.5 ? edge : 1.0 - edge, c.rgb, @blendWithOriginal / 100.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'emboss',
    name: t('Emboss'),
    category: markMessage('Stylize'),
    params: RELIEF_PARAMS,
    glsl: `
      ${RELIEF}
      vec3 o = vec3(0.5 + dot(relief, vec3(0.299, 0.587, 0.114)) * @contrast / 100.0);
      return vec4(mix(o, c.rgb, @blendWithOriginal / 100.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'color-emboss',
    name: t('Color Emboss'),
    category: markMessage('Stylize'),
    params: RELIEF_PARAMS,
    glsl: `
      ${RELIEF}
      vec3 o = clamp(c.rgb + relief * @contrast / 100.0, 0.0, 1.0);
      return vec4(mix(o, c.rgb, @blendWithOriginal / 100.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'roughen-edges',
    name: t('Roughen Edges'),
    category: markMessage('Stylize'),
    params: [
      enumParam('edgeType', t('Edge Type'), 'roughen', [
        { value: 'roughen', label: t('Roughen') }, { value: 'roughen-color', label: t('Roughen Color') },
        { value: 'cut', label: t('Cut{edge}', { edge: null }) }, { value: 'spiky', label: t('Spiky') }, { value: 'rusty', label: t('Rusty') },
      ]),
      colorParam('edgeColor', t('Edge Color'), '#000000'),
      numberParam('border', t('Border'), 20, 0, 500),
      percentParam('edgeSharpness', t('Edge Sharpness'), 100, 0, 1000),
      percentParam('fractalInfluence', t('Fractal Influence'), 100),
      numberParam('scale', t('Scale'), 100, 1, 1000),
      angleParam('complexity', t('Complexity'), 2),
      numberParam('evolution', t('Evolution'), 0, -3600, 3600),
    ],
    glsl: `
      const int ROUGHEN_COLOR = 1, RUSTY = 4;
      int kind = int(@edgeType);
      int octaves = int(clamp(@complexity, 1.0, 5.0));
      float noise = fbm(uv * RES / PIXELS(max(1.0, @scale)) + radians(@evolution), octaves);
      float border = PIXELS(@border) / RES.x;
      vec2 near = min(uv, 1.0 - uv);
      float rough = min(near.x, near.y) + (noise - 0.5) * border * @fractalInfluence / 100.0;
      float kept = smoothstep(0.0, max(0.0001, border), rough);
      kept = clamp((kept - 0.5) * (1.0 + 3.0 * @edgeSharpness / 100.0) + 0.5, 0.0, 1.0);
      vec3 o = kind == ROUGHEN_COLOR || kind == RUSTY ? mix(@edgeColor, c.rgb, kept) : c.rgb;
      return vec4(o, c.a * kept);
    `,
  }),
  videoEffectDef({
    id: 'brush-strokes',
    name: t('Brush Strokes'),
    category: markMessage('Stylize'),
    params: [
      angleParam('strokeAngle', t('Stroke Angle'), 45),
      numberParam('brushSize', t('Brush Size'), 2, 0, 50, { step: 0.1 }),
      numberParam('strokeLength', t('Stroke Length'), 10, 0, 200),
      percentParam('strokeDensity', t('Stroke Density'), 100),
      percentParam('strokeRandomness', t('Stroke Randomness'), 50),
      percentParam('blendWithOriginal', t('Blend With Original'), 0),
    ],
    glsl: `
      float angle = radians(@strokeAngle);
      // One stroke for each square of the brush's size; with less density some squares are left unpainted.
      ${grainAt('uv * RES / PIXELS(max(1.0, @brushSize))', '0.0')}
      if (grain.y > @strokeDensity / 100.0) return c;
      float jitter = (grain.x - 0.5) * @strokeRandomness / 100.0;
      vec2 reach = vec2(cos(angle), sin(angle)) * PIXELS(@strokeLength) * 0.5 / RES;
      vec4 sum = vec4(0.0);
      for (int i = -6; i <= 6; i++) {
        vec4 tap = SAMPLE(uv + reach * (float(i) / 6.0 + jitter));
        sum += vec4(tap.rgb * tap.a, tap.a);
      }
      vec4 stroke = vec4(sum.rgb / max(0.0001, sum.a), sum.a / 13.0);
      return mix(stroke, c, @blendWithOriginal / 100.0);
    `,
  }),
  videoEffectDef({
    id: 'timecode',
    name: t('Timecode'),
    category: markMessage('Video'),
    note: t('Rasterised by the overlay stage (text is drawn on the CPU/2D canvas and composited).'),
    params: [
      pointParam('position', t('Position'), [0.5, 0.9]),
      numberParam('size', t('Size'), 5, 1, 50, { step: 0.1 }),
      percentParam('opacity', t('Opacity'), 100),
      enumParam('field', t('Field Symbol'), 'off', [
        { value: 'off', label: t('Off') }, { value: 'on', label: t('On') },
      ]),
      enumParam('format', t('Format'), 'smpte', [
        { value: 'smpte', label: 'SMPTE' }, { value: 'frames', label: t('Frame Numbers') },
        { value: 'feet-35', label: t('Feet + Frames 35mm') }, { value: 'feet-16', label: t('Feet + Frames 16mm') },
      ]),
      enumParam('source', t('Timecode Source'), 'clip', [
        { value: 'clip', label: t('Clip') }, { value: 'media', label: t('Media') },
        { value: 'generate', label: t('Generate') },
      ]),
      numberParam('offset', t('Time Offset'), 0, -108000, 108000),
      colorParam('textColor', t('Text Color'), '#ffffff'),
      boolParam('showBox', t('Show Box'), true),
      colorParam('boxColor', t('Box Color'), '#000000'),
    ],
    glsl: `
      return OVERLAY_TEXT(c, uv);
    `,
  }),
  videoEffectDef({
    id: 'clip-name',
    name: t('Clip Name'),
    category: markMessage('Video'),
    params: [
      pointParam('position', t('Position'), [0.5, 0.08]),
      numberParam('size', t('Size'), 5, 1, 50, { step: 0.1 }),
      percentParam('opacity', t('Opacity'), 100),
      enumParam('source', t('Source Track'), 'current', [
        { value: 'current', label: t('Current') }, { value: 'all', label: t('All') },
      ]),
      colorParam('textColor', t('Text Color'), '#ffffff'),
      boolParam('showBox', t('Show Box'), true),
      colorParam('boxColor', t('Box Color'), '#000000'),
    ],
    glsl: `
      return OVERLAY_TEXT(c, uv);
    `,
  }),
  videoEffectDef({
    id: 'simple-text',
    name: t('Simple Text'),
    category: markMessage('Video'),
    params: [
      { id: 'text', name: t('Text'), type: 'text', default: 'Text', keyframable: false },
      pointParam('position', t('Position'), [0.5, 0.5]),
      numberParam('size', t('Size'), 8, 1, 60, { step: 0.1 }),
      colorParam('textColor', t('Text Color'), '#ffffff'),
      percentParam('opacity', t('Opacity'), 100),
      boolParam('showBox', t('Show Box')),
      colorParam('boxColor', t('Box Color'), '#000000'),
    ],
    glsl: `
      return OVERLAY_TEXT(c, uv);
    `,
  }),
];
