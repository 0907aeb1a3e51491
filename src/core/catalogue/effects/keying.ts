import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { boolParam, colorParam, enumParam, numberParam, percentParam } from '../../model/params';
import { videoEffectDef } from '../define';

/** Effects that make parts of a layer transparent: each body finds a `matte`, 1 where the layer stays. */
export const KEYING_EFFECTS: readonly EffectDef[] = [
  videoEffectDef({
    id: 'ultra-key',
    name: t('Roroz Odu'),
    category: markMessage('Keying'),
    params: [
      enumParam('output', t('Output'), 'composite', [
        { value: 'composite', label: t('Composite') }, { value: 'alpha-channel', label: t('Alpha Channel') },
        { value: 'color-channel', label: t('Color Channel') },
      ]),
      enumParam('setting', t('Setting'), 'default', [
        { value: 'custom', label: t('Custom') }, { value: 'default', label: t('Default') },
        { value: 'relaxed', label: t('Relaxed') }, { value: 'aggressive', label: t('Aggressive') },
      ]),
      colorParam('keyColor', t('Key Color'), '#00ff00'),
      percentParam('transparency', t('Transparency'), 45, 0, 100, { group: t('Matte Generation') }),
      percentParam('highlight', t('Highlight'), 10, 0, 100, { group: t('Matte Generation') }),
      percentParam('shadow', t('Shadow'), 50, 0, 100, { group: t('Matte Generation') }),
      percentParam('tolerance', t('Tolerance'), 50, 0, 100, { group: t('Matte Generation') }),
      percentParam('pedestal', t('Pedestal'), 10, 0, 100, { group: t('Matte Generation') }),
      percentParam('chokeMatte', t('Choke'), 0, 0, 100, { group: t('Matte Cleanup') }),
      percentParam('softenMatte', t('Soften'), 0, 0, 100, { group: t('Matte Cleanup') }),
      percentParam('contrastMatte', t('Contrast'), 0, 0, 100, { group: t('Matte Cleanup') }),
      percentParam('midpointMatte', t('Mid Point'), 50, 0, 100, { group: t('Matte Cleanup') }),
      percentParam('spillSaturation', t('Desaturate'), 25, 0, 100, { group: t('Spill Suppression') }),
      percentParam('rangeSpill', t('Range'), 50, 0, 100, { group: t('Spill Suppression') }),
      percentParam('spillLuma', t('Luma'), 0, -100, 100, { group: t('Spill Suppression') }),
      percentParam('colorCorrectSaturation', t('Saturation'), 100, 0, 200, { group: t('Color Correction') }),
      percentParam('colorCorrectContrast', t('Contrast'), 0, -100, 100, { group: t('Color Correction') }),
      percentParam('colorCorrectBrightness', t('Brightness'), 0, -100, 100, { group: t('Color Correction') }),
    ],
    glsl: `
      const int RELAXED = 2, AGGRESSIVE = 3;
      int setting = int(@setting), show = int(@output);
      vec3 seen = rgb2ycbcr(c.rgb), key = rgb2ycbcr(@keyColor);
      // Drawn screens are purer than cloth: what only has more colour than the key goes with it.
      float purest = length(key.yz);
      float apart = distance(seen.yz * min(1.0, purest / max(0.0001, length(seen.yz))), key.yz);

      // What is as far from the key colour as grey is stays opaque, however wide the tolerance.
      float tolerance = mix(0.02, 0.5, @tolerance / 100.0);
      if (setting == RELAXED) tolerance *= 0.7;
      if (setting == AGGRESSIVE) tolerance *= 1.4;
      float start = 0.3 * @pedestal / 100.0;
      float end = max(start + 0.02, min(start + tolerance, purest));
      float matte = smoothstep(start, end, apart);

      // Highlight, shadow and transparency act on what is half keyed: the subject stays whole, the screen clear.
      float tilt = (seen.x - 0.5) * (@highlight - @shadow) / 200.0 - (@transparency - 45.0) / 400.0;
      matte += clamp(tilt, -0.25, 0.25) * 4.0 * matte * (1.0 - matte);
      float middle = @midpointMatte / 100.0;
      matte = clamp((matte - middle) * (1.0 + 4.0 * @contrastMatte / 100.0) + middle, 0.0, 1.0);
      float choke = 0.5 * @chokeMatte / 100.0;
      matte = clamp((matte - choke) / (1.0 - choke), 0.0, 1.0);
      if (@softenMatte > 0.5) {
        vec2 spacing = PIXELS(3.0 * @softenMatte / 100.0) / RES;
        float sum = 0.0;
        for (int j = -2; j <= 2; j++) {
          for (int i = -2; i <= 2; i++) {
            vec2 chroma = rgb2ycbcr(SAMPLE(uv + vec2(i, j) * spacing).rgb).yz;
            sum += smoothstep(start, end, distance(chroma * min(1.0, purest / max(0.0001, length(chroma))), key.yz));
          }
        }
        matte = mix(matte, sum / 25.0, 0.7);
      }

      float spill = 1.0 - smoothstep(0.0, mix(0.05, 0.6, @rangeSpill / 100.0), apart);
      vec3 o = mix(c.rgb, vec3(luma(c.rgb)), spill * @spillSaturation / 100.0) + spill * @spillLuma / 100.0;
      o = mix(vec3(luma(o)), o, @colorCorrectSaturation / 100.0);
      o = (o - 0.5) * (1.0 + @colorCorrectContrast / 100.0) + 0.5 + @colorCorrectBrightness / 100.0;
      if (show == 1) return vec4(vec3(matte), 1.0);
      if (show == 2) return vec4(o, 1.0);
      return vec4(clamp(o, 0.0, 1.0), c.a * matte);
    `,
  }),
  videoEffectDef({
    id: 'color-key',
    name: t('Color Key'),
    category: markMessage('Keying'),
    params: [
      colorParam('keyColor', t('Key Color'), '#0000ff'),
      percentParam('colorTolerance', t('Color Tolerance'), 0),
      numberParam('edgeThin', t('Edge Thin'), 0, -10, 10),
      numberParam('edgeFeather', t('Edge Feather'), 0, 0, 100),
    ],
    glsl: `
      float tolerance = 1.2 * @colorTolerance / 100.0;
      float feather = max(0.0001, @edgeFeather / 100.0);
      float matte = smoothstep(tolerance, tolerance + feather, distance(c.rgb, @keyColor));
      return vec4(c.rgb, c.a * clamp(matte - @edgeThin / 20.0, 0.0, 1.0));
    `,
  }),
  videoEffectDef({
    id: 'luma-key',
    name: t('Luma Key'),
    category: markMessage('Keying'),
    params: [
      percentParam('threshold', t('Threshold'), 0),
      percentParam('cutoff', t('Cutoff'), 0),
    ],
    glsl: `
      float cutoff = @cutoff / 100.0;
      float matte = smoothstep(cutoff, cutoff + max(0.0001, @threshold / 100.0), luma(c.rgb));
      return vec4(c.rgb, c.a * matte);
    `,
  }),
  videoEffectDef({
    id: 'track-matte-key',
    name: t('Track Matte Key'),
    category: markMessage('Keying'),
    note: t('The matte layer is bound by the compositor from the track selected in Effect Controls.'),
    params: [
      numberParam('matte', t('Matte{mask}', { mask: null }), 0, 0, 100, { cpuOnly: true }),
      enumParam('composite', t('Composite Using'), 'matte-alpha', [
        { value: 'matte-alpha', label: t('Matte Alpha') }, { value: 'matte-luma', label: t('Matte Luma') },
      ]),
      boolParam('reverse', t('Reverse')),
    ],
    glsl: `
      vec4 other = MATTE(uv);
      float matte = int(@composite) == 0 ? other.a : luma(other.rgb);
      return vec4(c.rgb, c.a * (@reverse > 0.5 ? 1.0 - matte : matte));
    `,
  }),
  videoEffectDef({
    id: 'non-red-key',
    name: t('Non Red Key'),
    category: markMessage('Keying'),
    params: [
      percentParam('threshold', t('Threshold'), 0),
      percentParam('cutoff', t('Cutoff'), 0),
      boolParam('defringing', t('Defringing')),
      percentParam('smoothing', t('Smoothing'), 0),
    ],
    glsl: `
      float ratio = c.r / max(0.0001, max(c.g, c.b));
      float cutoff = @cutoff / 100.0, softness = @smoothing / 200.0;
      float matte = smoothstep(cutoff - softness, max(cutoff + 0.0001, @threshold / 100.0) + softness, ratio);
      vec3 o = c.rgb;
      if (@defringing > 0.5) o.g = min(c.g, mix(c.g, (c.r + c.b) * 0.5, 1.0 - matte));
      return vec4(o, c.a * matte);
    `,
  }),
  videoEffectDef({
    id: 'alpha-adjust',
    name: t('Alpha Adjust'),
    category: markMessage('Keying'),
    params: [
      percentParam('opacity', t('Opacity'), 100),
      boolParam('ignoreAlpha', t('Ignore Alpha')),
      boolParam('invertAlpha', t('Invert Alpha')),
      boolParam('maskOnly', t('Mask Only')),
    ],
    glsl: `
      float alpha = @ignoreAlpha > 0.5 ? 1.0 : c.a;
      if (@invertAlpha > 0.5) alpha = 1.0 - alpha;
      alpha *= @opacity / 100.0;
      return @maskOnly > 0.5 ? vec4(vec3(alpha), 1.0) : vec4(c.rgb, alpha);
    `,
  }),
];
