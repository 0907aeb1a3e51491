import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { boolParam, colorParam, enumParam, numberParam, percentParam, pointParam } from '../../model/params';
import { videoEffectDef } from '../define';
import { jitterBy, over } from '../shaderText';

/**
 * The mean over a square of taps, weighted like a bell around the pixel. `radius` is in pixels; the taps are at least a
 * pixel apart and spread with it. Colours are weighted by their alpha.
 */
const gaussian = (taps: number) => `if (radius < 0.01) return c;
      radius = PIXELS(radius);
      float sigma = max(0.5, radius / 3.0);
      float spacing = max(1.0, radius / ${taps}.0);
      ${jitterBy('spacing')}
      vec4 sum = vec4(0.0);
      float total = 0.0;
      for (int j = -${taps}; j <= ${taps}; j++) {
        for (int i = -${taps}; i <= ${taps}; i++) {
          vec2 offset = (vec2(i, j) + jitter) * spacing;
          float weight = exp(-dot(offset, offset) / (2.0 * sigma * sigma));
          vec4 tap = SAMPLE(uv + offset / RES);
          sum += weight * vec4(tap.rgb * tap.a, tap.a);
          total += weight;
        }
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / total);`;

/** Further video effects of several categories. */
export const MORE_VIDEO_EFFECTS: readonly EffectDef[] = [
  videoEffectDef({
    id: 'bokeh-blur',
    name: t('Bokeh Blur'),
    category: markMessage('Blur & Sharpen'),
    params: [
      numberParam('blurRadius', t('Blur Radius'), 10, 0, 200, { step: 0.5 }),
      percentParam('highlightGain', t('Highlight Gain'), 20),
      numberParam('highlightThreshold', t('Highlight Threshold'), 70, 0, 100),
      numberParam('blades', t('Iris Blades'), 6, 3, 12, { step: 1 }),
      percentParam('aspect', t('Iris Aspect'), 100, 25, 400),
    ],
    glsl: `
      if (@blurRadius < 0.01) return c;
      float radius = PIXELS(@blurRadius);
      float gain = 1.0 + @highlightGain / 25.0;
      float segment = 3.14159265 / max(3.0, @blades);
      float aspect = max(0.25, @aspect / 100.0);
      vec4 sum = vec4(c.rgb * c.a, c.a);
      float total = 1.0;
      for (int k = 1; k <= 4; k++) {
        for (int i = 0; i < 12; i++) {
          float angle = float(i) / 12.0 * 6.2831853;
          // Draws the ring in to the straight edges between the blades.
          float polygon = cos(segment) / max(0.001, cos(mod(angle, 2.0 * segment) - segment));
          vec2 offset = vec2(cos(angle) * aspect, sin(angle)) * radius * float(k) / 4.0 * polygon;
          vec4 tap = SAMPLE(uv + offset / RES);
          float weight = rgb2ycbcr(tap.rgb).x > @highlightThreshold / 100.0 ? gain : 1.0;
          sum += weight * vec4(tap.rgb * tap.a, tap.a);
          total += weight;
        }
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / total);
    `,
  }),
  videoEffectDef({
    id: 'compound-blur',
    name: t('Compound Blur'),
    category: markMessage('Blur & Sharpen'),
    params: [
      numberParam('maximumBlur', t('Maximum Blur'), 20, 0, 200, { step: 0.5 }),
      enumParam('blurLayer', t('Blur Layer'), 'luma', [
        { value: 'luma', label: t('Luminance') }, { value: 'alpha', label: t('Alpha') },
        { value: 'inverse', label: t('Inverse Luminance') },
      ]),
      boolParam('stretchToFit', t('Stretch Map to Fit'), true),
      boolParam('invert', t('Invert Blur')),
    ],
    glsl: `
      if (@maximumBlur < 0.01) return c;
      int map = int(@blurLayer);
      float light = rgb2ycbcr(c.rgb).x;
      float strength = map == 0 ? light : map == 1 ? c.a : 1.0 - light;
      if (@invert > 0.5) strength = 1.0 - strength;
      float radius = @maximumBlur * clamp(strength, 0.0, 1.0);
      ${gaussian(8)}
    `,
  }),
  videoEffectDef({
    id: 'focus-blur',
    name: t('Focus Blur'),
    category: markMessage('Blur & Sharpen'),
    params: [
      numberParam('blurriness', t('Blurriness'), 25, 0, 200, { step: 0.5 }),
      pointParam('focusPoint', t('Focus Point'), [0.5, 0.5]),
      percentParam('focusSize', t('Focus Size'), 30, 0, 200),
      percentParam('feather', t('Feather'), 50),
      enumParam('shape', t('Focus Shape'), 'radial', [
        { value: 'radial', label: t('Radial') }, { value: 'linear', label: t('Linear (tilt-shift)') },
      ]),
      boolParam('invert', t('Invert Focus')),
    ],
    glsl: `
      if (@blurriness < 0.01) return c;
      vec2 q = uv - @focusPoint;
      float apart = int(@shape) == 0 ? length(q * vec2(ASPECT, 1.0)) : abs(q.y);
      float feather = max(0.001, @feather / 100.0);
      float blurred = smoothstep(1.0 - feather, 1.0 + feather, apart / max(0.001, @focusSize / 100.0));
      float radius = @blurriness * (@invert > 0.5 ? 1.0 - blurred : blurred);
      ${gaussian(10)}
    `,
  }),
  videoEffectDef({
    id: 'reduce-interlace-flicker',
    name: t('Reduce Interlace Flicker'),
    category: markMessage('Blur & Sharpen'),
    params: [
      numberParam('softness', t('Softness'), 1, 0, 10, { step: 0.1 }),
    ],
    glsl: `
      if (@softness < 0.01) return c;
      vec2 line = vec2(0.0, PIXELS(@softness) / RES.y);
      vec4 above = SAMPLE(uv - line), below = SAMPLE(uv + line);
      float alpha = (above.a + 2.0 * c.a + below.a) / 4.0;
      vec3 sum = above.rgb * above.a + 2.0 * c.rgb * c.a + below.rgb * below.a;
      return vec4(sum / 4.0 / max(0.0001, alpha), alpha);
    `,
  }),
  videoEffectDef({
    id: 'logo-cutout',
    name: t('Logo Cutout'),
    category: markMessage('Keying'),
    params: [
      colorParam('keyColor', t('Logo Color'), '#ffffff'),
      percentParam('tolerance', t('Tolerance'), 15),
      percentParam('softness', t('Softness'), 10),
      boolParam('invert', t('Invert Cutout')),
      boolParam('keepLogo', t('Keep Logo Only')),
    ],
    glsl: `
      float tolerance = max(0.001, @tolerance / 100.0);
      float kept = smoothstep(tolerance, tolerance + @softness / 100.0 + 0.001, distance(c.rgb, @keyColor));
      // Keeping only the logo inverts the cut-out, and so does the switch.
      if ((@invert > 0.5) != (@keepLogo > 0.5)) kept = 1.0 - kept;
      return vec4(c.rgb, c.a * kept);
    `,
  }),
  videoEffectDef({
    id: 'asc-cdl',
    name: t('ASC CDL'),
    category: markMessage('Color Correction'),
    params: [
      numberParam('slopeR', t('Red Slope'), 1, 0, 4, { step: 0.01 }),
      numberParam('slopeG', t('Green Slope'), 1, 0, 4, { step: 0.01 }),
      numberParam('slopeB', t('Blue Slope'), 1, 0, 4, { step: 0.01 }),
      numberParam('offsetR', t('Red Offset'), 0, -1, 1, { step: 0.001 }),
      numberParam('offsetG', t('Green Offset'), 0, -1, 1, { step: 0.001 }),
      numberParam('offsetB', t('Blue Offset'), 0, -1, 1, { step: 0.001 }),
      numberParam('powerR', t('Red Power'), 1, 0.1, 4, { step: 0.01 }),
      numberParam('powerG', t('Green Power'), 1, 0.1, 4, { step: 0.01 }),
      numberParam('powerB', t('Blue Power'), 1, 0.1, 4, { step: 0.01 }),
      numberParam('saturation', t('Saturation'), 1, 0, 4, { step: 0.01 }),
    ],
    glsl: `
      vec3 o = c.rgb * vec3(@slopeR, @slopeG, @slopeB) + vec3(@offsetR, @offsetG, @offsetB);
      o = safePow(o, vec3(@powerR, @powerG, @powerB));
      return vec4(mix(vec3(rgb2ycbcr(o).x), o, @saturation), c.a);
    `,
  }),
  videoEffectDef({
    id: 'invert-video',
    name: t('Invert'),
    category: markMessage('Image Control'),
    params: [
      enumParam('channel', t('Channel'), 'rgb', [
        { value: 'rgb', label: 'RGB' }, { value: 'red', label: t('Red') }, { value: 'green', label: t('Green') },
        { value: 'blue', label: t('Blue') }, { value: 'hue', label: t('Hue') },
        { value: 'lightness', label: t('Lightness') }, { value: 'alpha', label: t('Alpha') },
      ]),
      percentParam('blendWithOriginal', t('Blend With Original'), 0),
    ],
    glsl: `
      const int RGB = 0, HUE = 4, LIGHTNESS = 5, ALPHA = 6;
      int channel = int(@channel);
      vec4 o = c;
      if (channel == RGB) o.rgb = 1.0 - c.rgb;
      else if (channel == ALPHA) o.a = 1.0 - c.a;
      else if (channel < HUE) o[channel - 1] = 1.0 - c[channel - 1];
      else {
        vec3 hsl = rgb2hsl(c.rgb);
        if (channel == HUE) hsl.x = fract(hsl.x + 0.5);
        if (channel == LIGHTNESS) hsl.z = 1.0 - hsl.z;
        o.rgb = hsl2rgb(hsl);
      }
      return mix(o, c, @blendWithOriginal / 100.0);
    `,
  }),
  videoEffectDef({
    id: 'rounded-crop',
    name: t('Rounded Crop'),
    category: markMessage('Image Control'),
    params: [
      percentParam('left', t('Left'), 0),
      percentParam('top', t('Top'), 0),
      percentParam('right', t('Right'), 0),
      percentParam('bottom', t('Bottom'), 0),
      percentParam('cornerRadius', t('Corner Radius'), 10),
      percentParam('feather', t('Feather'), 0),
      boolParam('invert', t('Invert Crop')),
    ],
    glsl: `
      vec2 low = vec2(@left, @top) / 100.0;
      vec2 high = 1.0 - vec2(@right, @bottom) / 100.0;
      vec2 size = max(high - low, 0.0001);
      float side = min(size.x, size.y) * 0.5;
      float radius = @cornerRadius / 100.0 * side;
      vec2 q = abs(uv - (low + high) * 0.5) - (size * 0.5 - radius);
      float outside = length(max(q, 0.0)) + min(max(q.x, q.y), 0.0) - radius;
      // Never harder than a pixel, so that the corners aren't jagged.
      float feather = max(0.5 / max(RES.x, RES.y), @feather / 100.0 * side);
      float kept = 1.0 - smoothstep(-feather, feather, outside);
      return vec4(c.rgb, c.a * (@invert > 0.5 ? 1.0 - kept : kept));
    `,
  }),
  videoEffectDef({
    id: 'four-color-gradient',
    name: t('4-Color Gradient'),
    category: markMessage('Generate'),
    params: [
      pointParam('point1', t('Point 1'), [0.25, 0.25]),
      colorParam('color1', t('Color 1'), '#ff2a2a'),
      pointParam('point2', t('Point 2'), [0.75, 0.25]),
      colorParam('color2', t('Color 2'), '#2aff6a'),
      pointParam('point3', t('Point 3'), [0.25, 0.75]),
      colorParam('color3', t('Color 3'), '#2a6aff'),
      pointParam('point4', t('Point 4'), [0.75, 0.75]),
      colorParam('color4', t('Color 4'), '#ffd42a'),
      numberParam('blend', t('Blend'), 100, 1, 1000, { step: 1 }),
      percentParam('opacity', t('Opacity'), 100),
      enumParam('blendingMode', t('Blending Mode'), 'normal', [
        { value: 'normal', label: t('None') }, { value: 'multiply', label: t('Multiply') },
        { value: 'screen', label: t('Screen') }, { value: 'overlay', label: t('Overlay') },
      ]),
    ],
    glsl: `
      vec4 apart = max(vec4(0.0001), vec4(
        distance(uv, @point1), distance(uv, @point2), distance(uv, @point3), distance(uv, @point4)
      ));
      // Measured against the nearest point, the weights keep within 0 and 1 however steep they are.
      float nearest = min(min(apart.x, apart.y), min(apart.z, apart.w));
      vec4 weight = pow(nearest / apart, vec4(max(1.0, @blend / 25.0)));
      weight /= weight.x + weight.y + weight.z + weight.w;
      vec3 ramp = mat4x3(@color1, @color2, @color3, @color4) * weight;
      int mode = int(@blendingMode);
      float opacity = @opacity / 100.0;
      vec4 alone = vec4(ramp, opacity);
      if (mode == 0) return ${over('alone', 'c')};
      vec3 o = c.rgb * ramp;
      if (mode == 2) o = 1.0 - (1.0 - c.rgb) * (1.0 - ramp);
      if (mode == 3) o = mix(2.0 * c.rgb * ramp, 1.0 - 2.0 * (1.0 - c.rgb) * (1.0 - ramp), step(0.5, c.rgb));
      return vec4(mix(c.rgb, o, opacity), c.a);
    `,
  }),
];
