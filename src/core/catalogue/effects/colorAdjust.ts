import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { angleParam, boolParam, colorParam, enumParam, numberParam, percentParam } from '../../model/params';
import { videoEffectDef } from '../define';

/** Effects that recolour each pixel by itself. */
export const COLOR_ADJUST_EFFECTS: readonly EffectDef[] = [
  videoEffectDef({
    id: 'brightness-contrast',
    name: t('Brightness & Contrast'),
    category: markMessage('Adjust'),
    params: [
      numberParam('brightness', t('Brightness'), 0, -100, 100),
      numberParam('contrast', t('Contrast'), 0, -100, 100),
    ],
    glsl: `
      float gain = 1.0 + @contrast / 100.0;
      return vec4((c.rgb + @brightness / 100.0 - 0.5) * gain + 0.5, c.a);
    `,
  }),
  videoEffectDef({
    id: 'levels',
    name: t('Levels'),
    category: markMessage('Adjust'),
    params: [
      numberParam('inBlack', t('Input Black'), 0, 0, 255),
      numberParam('inWhite', t('Input White'), 255, 0, 255),
      numberParam('gamma', t('Gamma'), 1, 0.1, 10, { step: 0.01 }),
      numberParam('outBlack', t('Output Black'), 0, 0, 255),
      numberParam('outWhite', t('Output White'), 255, 0, 255),
    ],
    glsl: `
      vec3 x = clamp((c.rgb - @inBlack / 255.0) / max(0.0001, (@inWhite - @inBlack) / 255.0), 0.0, 1.0);
      x = safePow(x, 1.0 / max(0.01, @gamma));
      return vec4(mix(vec3(@outBlack), vec3(@outWhite), x) / 255.0, c.a);
    `,
  }),
  videoEffectDef({
    id: 'color-balance-hls',
    name: t('Color Balance (HLS)'),
    category: markMessage('Adjust'),
    params: [
      angleParam('hue', t('Hue')),
      percentParam('lightness', t('Lightness'), 0, -100, 100),
      percentParam('saturation', t('Saturation'), 0, -100, 100),
    ],
    glsl: `
      vec3 hsl = rgb2hsl(c.rgb);
      hsl.x = fract(hsl.x + @hue / 360.0);
      hsl.y = clamp(hsl.y * (1.0 + @saturation / 100.0), 0.0, 1.0);
      hsl.z = clamp(hsl.z + @lightness / 100.0, 0.0, 1.0);
      return vec4(hsl2rgb(hsl), c.a);
    `,
  }),
  videoEffectDef({
    id: 'color-balance-rgb',
    name: t('Color Balance (RGB)'),
    category: markMessage('Image Control'),
    params: [
      percentParam('red', t('Red'), 100, 0, 200),
      percentParam('green', t('Green'), 100, 0, 200),
      percentParam('blue', t('Blue'), 100, 0, 200),
      boolParam('preserveLuminosity', t('Preserve Luminosity')),
    ],
    glsl: `
      vec3 balanced = c.rgb * vec3(@red, @green, @blue) / 100.0;
      if (@preserveLuminosity > 0.5) balanced *= luma(c.rgb) / max(0.0001, luma(balanced));
      return vec4(balanced, c.a);
    `,
  }),
  videoEffectDef({
    id: 'channel-mixer',
    name: t('Channel Mixer'),
    category: markMessage('Channel'),
    params: [
      percentParam('rr', t('Red-Red'), 100, -200, 200),
      percentParam('rg', t('Red-Green'), 0, -200, 200),
      percentParam('rb', t('Red-Blue'), 0, -200, 200),
      percentParam('gr', t('Green-Red'), 0, -200, 200),
      percentParam('gg', t('Green-Green'), 100, -200, 200),
      percentParam('gb', t('Green-Blue'), 0, -200, 200),
      percentParam('br', t('Blue-Red'), 0, -200, 200),
      percentParam('bg', t('Blue-Green'), 0, -200, 200),
      percentParam('bb', t('Blue-Blue'), 100, -200, 200),
      boolParam('monochrome', t('Monochrome')),
    ],
    glsl: `
      vec3 mixed = vec3(
        dot(c.rgb, vec3(@rr, @rg, @rb)),
        dot(c.rgb, vec3(@gr, @gg, @gb)),
        dot(c.rgb, vec3(@br, @bg, @bb))
      ) / 100.0;
      return vec4(@monochrome > 0.5 ? mixed.rrr : mixed, c.a);
    `,
  }),
  videoEffectDef({
    id: 'tint',
    name: t('Tint'),
    category: markMessage('Color Correction'),
    params: [
      colorParam('mapBlack', t('Map Black To'), '#000000'),
      colorParam('mapWhite', t('Map White To'), '#ffffff'),
      percentParam('amount', t('Amount to Tint'), 100),
    ],
    glsl: `
      vec3 tinted = mix(@mapBlack, @mapWhite, luma(c.rgb));
      return vec4(mix(c.rgb, tinted, @amount / 100.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'black-and-white',
    name: t('Black & White'),
    category: markMessage('Image Control'),
    params: [],
    glsl: `
      return vec4(vec3(luma(c.rgb)), c.a);
    `,
  }),
  videoEffectDef({
    id: 'gamma-correction',
    name: t('Gamma Correction'),
    category: markMessage('Image Control'),
    params: [
      numberParam('gamma', t('Gamma'), 1, 0.1, 10, { step: 0.01 }),
    ],
    glsl: `
      return vec4(safePow(c.rgb, 1.0 / max(0.01, @gamma)), c.a);
    `,
  }),
  videoEffectDef({
    id: 'color-pass',
    name: t('Color Pass'),
    category: markMessage('Image Control'),
    params: [
      colorParam('color', t('Color'), '#ff0000'),
      percentParam('similarity', t('Similarity'), 20),
      boolParam('reverse', t('Reverse')),
    ],
    glsl: `
      // 0 for equal hues, 1 for opposite ones.
      float apart = 2.0 * abs(fract(rgb2hsl(c.rgb).x - rgb2hsl(@color).x + 0.5) - 0.5);
      bool keep = (apart <= @similarity / 100.0) != (@reverse > 0.5);
      return vec4(keep ? c.rgb : vec3(luma(c.rgb)), c.a);
    `,
  }),
  videoEffectDef({
    id: 'color-replace',
    name: t('Color Replace'),
    category: markMessage('Image Control'),
    params: [
      colorParam('target', t('Target Color'), '#ff0000'),
      colorParam('replace', t('Replace Color'), '#00ff00'),
      percentParam('similarity', t('Similarity'), 20),
      boolParam('solidColors', t('Solid Colors')),
    ],
    glsl: `
      float match = 1.0 - smoothstep(0.0, max(0.001, @similarity / 100.0), distance(c.rgb, @target));
      vec3 replacement = @solidColors > 0.5 ? @replace : clamp(c.rgb + @replace - @target, 0.0, 1.0);
      return vec4(mix(c.rgb, replacement, match), c.a);
    `,
  }),
  videoEffectDef({
    id: 'proc-amp',
    name: t('ProcAmp'),
    category: markMessage('Adjust'),
    params: [
      percentParam('brightness', t('Brightness'), 0, -100, 100),
      percentParam('contrast', t('Contrast'), 100, 0, 200),
      angleParam('hue', t('Hue')),
      percentParam('saturation', t('Saturation'), 100, 0, 200),
      boolParam('splitScreen', t('Split Screen')),
      percentParam('split', t('Split %'), 50),
    ],
    glsl: `
      if (@splitScreen > 0.5 && uv.x > @split / 100.0) return c;
      vec3 hsl = rgb2hsl(c.rgb);
      hsl.x = fract(hsl.x + @hue / 360.0);
      hsl.y = clamp(hsl.y * @saturation / 100.0, 0.0, 1.0);
      return vec4((hsl2rgb(hsl) - 0.5) * @contrast / 100.0 + 0.5 + @brightness / 100.0, c.a);
    `,
  }),
  videoEffectDef({
    id: 'extract',
    name: t('Extract'),
    category: markMessage('Adjust'),
    params: [
      numberParam('blackInput', t('Black Input'), 0, 0, 255),
      numberParam('whiteInput', t('White Input'), 255, 0, 255),
      percentParam('softness', t('Softness'), 0),
      boolParam('invert', t('Invert')),
    ],
    glsl: `
      // Softness reaches into the range at both ends. Without any, its brightest tone is still inside.
      float dark = @blackInput / 255.0, bright = @whiteInput / 255.0, softness = @softness / 100.0;
      float l = luma(c.rgb);
      float inside = smoothstep(dark, dark + softness + 0.0001, l) * (1.0 - smoothstep(bright - softness, bright + 0.0001, l));
      return vec4(vec3(@invert > 0.5 ? 1.0 - inside : inside), c.a);
    `,
  }),
  videoEffectDef({
    id: 'fast-color-corrector',
    name: t('Fast Color Corrector'),
    category: markMessage('Color Correction'),
    params: [
      percentParam('whiteBalance', t('White Balance'), 0, -100, 100),
      percentParam('saturation', t('Saturation'), 100, 0, 200),
      numberParam('blackLevel', t('Black Level'), 0, -100, 100),
      numberParam('grayLevel', t('Gray Level'), 0, -100, 100),
      numberParam('whiteLevel', t('White Level'), 0, -100, 100),
      enumParam('output', t('Output'), 'composite', [
        { value: 'composite', label: t('Composite') }, { value: 'luma', label: t('Luma') },
        { value: 'mask', label: t('Mask') },
      ]),
    ],
    glsl: `
      vec3 o = c.rgb * vec3(1.0 + @whiteBalance / 200.0, 1.0, 1.0 - @whiteBalance / 200.0);
      o = (o - 0.5) * (1.0 + (@whiteLevel - @blackLevel) / 200.0) + 0.5 + @grayLevel / 200.0;
      o = mix(vec3(luma(o)), o, @saturation / 100.0);
      int show = int(@output);
      if (show == 1) o = vec3(luma(o));
      if (show == 2) o = vec3(softStep(@blackLevel / 100.0 + 0.001, 1.0 + @whiteLevel / 100.0, luma(o)));
      return vec4(o, c.a);
    `,
  }),
  videoEffectDef({
    id: 'video-limiter',
    name: t('Video Limiter'),
    category: markMessage('Color Correction'),
    params: [
      numberParam('minLuma', t('Min Luma'), 0, 0, 100),
      numberParam('maxLuma', t('Max Luma'), 100, 0, 100),
      numberParam('minSignal', t('Min Signal'), 0, -20, 120),
      numberParam('maxSignal', t('Max Signal'), 100, -20, 120),
      percentParam('reduction', t('Reduction Axis'), 100),
    ],
    glsl: `
      vec2 range = vec2(@minLuma, @maxLuma) / 100.0;
      vec2 signal = vec2(@minSignal, @maxSignal) / 100.0;
      vec3 o = clamp(c.rgb, min(range.x, range.y), max(range.x, range.y));
      float l = luma(o);
      vec3 chroma = o - l;
      float swing = max(abs(chroma.r), max(abs(chroma.g), abs(chroma.b)));
      float peak = l + swing;
      float trough = l - swing;
      if (peak > signal.y && peak > 0.0001) {
        // The chroma is pulled back first, the luma only for the rest.
        float over = peak - signal.y;
        float take = min(over, swing);
        chroma *= swing > 0.0001 ? (swing - take) / swing : 0.0;
        l -= over - take;
      }
      if (trough < signal.x) l = signal.x + swing;
      return vec4(mix(c.rgb, clamp(l + chroma, 0.0, 1.0), @reduction / 100.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'cineon-converter',
    name: t('Cineon Converter'),
    category: markMessage('Utility'),
    params: [
      enumParam('conversion', t('Conversion Type'), 'log-to-lin', [
        { value: 'log-to-lin', label: t('Log to Linear') }, { value: 'lin-to-log', label: t('Linear to Log') },
        { value: 'log-to-log', label: t('Log to Log') },
      ]),
      numberParam('tenBitBlackPoint', t('10 Bit Black Point'), 95, 0, 1023),
      numberParam('internalBlackPoint', t('Internal Black Point'), 0, 0, 1, { step: 0.001 }),
      numberParam('tenBitWhitePoint', t('10 Bit White Point'), 685, 0, 1023),
      numberParam('internalWhitePoint', t('Internal White Point'), 1, 0, 1, { step: 0.001 }),
      numberParam('gamma', t('Gamma'), 1, 0.1, 4, { step: 0.01 }),
      numberParam('highlightRolloff', t('Highlight Rolloff'), 20, 0, 100),
    ],
    glsl: `
      // Printing density: 0.002 for each 10-bit code value, seen with a display gamma of 0.6.
      const float DENSITY = 0.002 / 0.6;
      float span = max(1.0, @tenBitWhitePoint - @tenBitBlackPoint);
      float black = pow(10.0, -span * DENSITY);
      float range = @internalWhitePoint - @internalBlackPoint;
      int conversion = int(@conversion);
      vec3 o;
      if (conversion == 0) {
        vec3 linear = pow(vec3(10.0), (c.rgb * 1023.0 - @tenBitWhitePoint) * DENSITY);
        o = @internalBlackPoint + (linear - black) * range / max(0.000001, 1.0 - black);
      } else if (conversion == 1) {
        vec3 linear = black + (c.rgb - @internalBlackPoint) * (1.0 - black) / max(0.000001, range);
        o = (log2(max(linear, 0.000001)) / log2(10.0) / DENSITY + @tenBitWhitePoint) / 1023.0;
      } else {
        o = @internalBlackPoint + (c.rgb - @tenBitBlackPoint / 1023.0) * range * 1023.0 / span;
      }
      o = clamp(o, 0.0, 1.0);
      o = mix(o, 1.0 - (1.0 - o) * (1.0 - o), @highlightRolloff / 200.0);
      return vec4(safePow(o, 1.0 / max(0.01, @gamma)), c.a);
    `,
  }),
  videoEffectDef({
    id: 'sdr-conform',
    name: t('SDR Conform'),
    category: markMessage('Video'),
    params: [
      percentParam('brightness', t('Brightness'), 0, -100, 100),
      percentParam('contrast', t('Contrast'), 0, -100, 100),
      numberParam('softness', t('Soft Knee'), 20, 0, 100),
    ],
    glsl: `
      vec3 o = c.rgb * (1.0 + @brightness / 100.0);
      o = (o - 0.5) * (1.0 + @contrast / 100.0) + 0.5;
      // What lies above the knee is rolled into the rest of the range.
      float knee = 1.0 - 0.5 * clamp(@softness / 100.0, 0.0, 1.0);
      float span = max(0.001, 1.0 - knee);
      vec3 over = max(vec3(0.0), o - knee);
      return vec4(clamp(min(o, knee) + span * over / (over + span), 0.0, 1.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'solarize',
    name: t('Solarize'),
    category: markMessage('Stylize'),
    params: [
      percentParam('threshold', t('Threshold'), 50),
    ],
    glsl: `
      return luma(c.rgb) >= @threshold / 100.0 ? vec4(1.0 - c.rgb, c.a) : c;
    `,
  }),
  videoEffectDef({
    id: 'threshold',
    name: t('Threshold'),
    category: markMessage('Stylize'),
    params: [
      numberParam('level', t('Level{tone}', { tone: null }), 128, 0, 255),
    ],
    glsl: `
      // A hair's breadth of tolerance: a grey of exactly this level is white, however its luma was rounded.
      return vec4(vec3(step(@level / 255.0 - 0.0001, luma(c.rgb))), c.a);
    `,
  }),
  videoEffectDef({
    id: 'posterize',
    name: t('Posterize'),
    category: markMessage('Stylize'),
    params: [
      numberParam('levels', t('Level{tone}', { tone: null }), 4, 2, 64),
    ],
    glsl: `
      float count = max(2.0, floor(@levels));
      return vec4(floor(c.rgb * count) / (count - 1.0), c.a);
    `,
  }),
];
