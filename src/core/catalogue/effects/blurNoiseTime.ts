import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { angleParam, boolParam, colorParam, enumParam, numberParam, percentParam } from '../../model/params';
import { videoEffectDef } from '../define';
import { BESIDE, colorAround, grained, jitterBy } from '../shaderText';

/**
 * Both HLS noise effects spread this list and add one parameter of their own, which drives the
 * phase given to hlsNoise. The ids must match the @ names in that shader, and the options must
 * stay in this order because it tests kind as 0, 1 and 2. Grain size counts only for the third
 * option; the others use a cell of 1. At 0 percent a channel gets no noise. With a grain value of
 * 0.9 and hue at 50, uniform noise is 0.9 - 0.5 = 0.4 and turns the hue by 0.2 of the circle;
 * squared gives 0.81 - 0.5 = 0.31, so 0.155.
 */
const HLS_NOISE_PARAMS = [
  enumParam('kind', t('Noise'), 'uniform', [
    { value: 'uniform', label: t('Uniform') }, { value: 'squared', label: t('Squared') },
    { value: 'grain', label: t('Grain') },
  ]),
  percentParam('hue', t('Hue'), 0),
  percentParam('lightness', t('Lightness'), 0),
  percentParam('saturation', t('Saturation'), 0),
  numberParam('grainSize', t('Grain Size'), 1, 0.1, 4, { step: 0.1 }),
];

/** Noise on hue, lightness and saturation. The phase is a GLSL number that moves the pattern. */
const hlsNoise = (phase: string) => `
      int kind = int(@kind);
      // Grain is one value for each cell, the others vary from pixel to pixel.
      float cell = kind == 2 ? max(0.1, @grainSize) : 1.0;
      ${grained(phase, `
          float noise = (kind == 1 ? grain.x * grain.x : grain.x) - 0.5;
          vec3 hsl = rgb2hsl(c.rgb);
          hsl.x = fract(hsl.x + noise * @hue / 100.0);
          hsl.yz = clamp(hsl.yz + noise * vec2(@saturation, @lightness) / 100.0, 0.0, 1.0);
          o.rgb = hsl2rgb(hsl);`, 'pixel / cell')}
    `;

/** Finds the `mean` of the square of pixels that reaches so far around this one. */
const meanWithin = (reach: string) => `int reach = ${reach};
      vec4 sum = vec4(0.0);
      for (int j = -reach; j <= reach; j++) {
        for (int i = -reach; i <= reach; i++) {
          vec4 tap = SAMPLE(uv + PIXELS(vec2(i, j)) / RES);
          sum += vec4(tap.rgb * tap.a, tap.a);
        }
      }
      float side = float(2 * reach + 1);
      vec4 mean = vec4(sum.rgb / max(0.0001, sum.a), sum.a / (side * side));`;

/**
 * Effects that read a pixel's neighbours, add noise or depend on time. Means over neighbours weigh colours by their
 * alpha, so that what is transparent around a title doesn't darken its edge.
 */
export const BLUR_NOISE_TIME_EFFECTS: readonly EffectDef[] = [
  videoEffectDef({
    id: 'gaussian-blur',
    name: t('Gaussian Blur'),
    category: markMessage('Blur & Sharpen'),
    passes: 2,
    params: [
      numberParam('blurriness', t('Blurriness'), 0, 0, 1000, { step: 0.1 }),
      enumParam('dimensions', t('Blur Dimensions'), 'both', [
        { value: 'both', label: t('Horizontal and Vertical') }, { value: 'horizontal', label: t('Horizontal') },
        { value: 'vertical', label: t('Vertical') },
      ]),
      boolParam('repeatEdge', t('Repeat Edge Pixels')),
    ],
    glsl: `
      // Pass 0 blurs along the rows, pass 1 down the columns; a menu entry leaves one of them out.
      int only = int(@dimensions);
      float radius = PIXELS(@blurriness);
      if (@blurriness < 0.01 || only == (PASS == 0 ? 2 : 1)) return c;
      float sigma = max(0.5, radius / 3.0);
      float spacing = max(1.0, radius / 16.0);
      vec2 axis = (PASS == 0 ? vec2(1.0, 0.0) : vec2(0.0, 1.0)) / RES;
      vec4 sum = vec4(0.0);
      float total = 0.0;
      for (int i = -16; i <= 16; i++) {
        float offset = float(i) * spacing;
        float weight = exp(-offset * offset / (2.0 * sigma * sigma));
        vec4 tap = SAMPLE(uv + axis * offset);
        sum += weight * vec4(tap.rgb * tap.a, tap.a);
        total += weight;
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / total);
    `,
  }),
  videoEffectDef({
    id: 'camera-blur',
    name: t('Camera Blur'),
    category: markMessage('Blur & Sharpen'),
    params: [
      percentParam('blur', t('Percent Blur'), 0),
    ],
    glsl: `
      float radius = PIXELS(@blur / 100.0 * 20.0);
      if (@blur < 0.01) return c;
      // Two turns of a spiral that fills the disc evenly.
      vec4 sum = vec4(0.0);
      for (int i = 0; i < 32; i++) {
        float angle = float(i) * 0.19634954 * 2.0;
        vec4 tap = SAMPLE(uv + vec2(cos(angle), sin(angle)) * radius * sqrt(float(i) / 32.0) / RES);
        sum += vec4(tap.rgb * tap.a, tap.a);
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / 32.0);
    `,
  }),
  videoEffectDef({
    id: 'directional-blur',
    name: t('Directional Blur'),
    category: markMessage('Blur & Sharpen'),
    params: [
      angleParam('direction', t('Direction')),
      numberParam('length', t('Blur Length'), 0, 0, 500, { step: 0.1 }),
    ],
    glsl: `
      if (@length < 0.01) return c;
      float angle = radians(@direction);
      vec2 reach = vec2(sin(angle), -cos(angle)) * PIXELS(@length) * 0.5 / RES;
      ${jitterBy('PIXELS(@length) / 24.0')}
      vec4 sum = vec4(0.0);
      for (int i = -12; i <= 12; i++) {
        vec4 tap = SAMPLE(uv + reach * (float(i) + jitter.x) / 12.0);
        sum += vec4(tap.rgb * tap.a, tap.a);
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / 25.0);
    `,
  }),
  videoEffectDef({
    id: 'channel-blur',
    name: t('Channel Blur'),
    category: markMessage('Blur & Sharpen'),
    params: [
      numberParam('red', t('Red Blurriness'), 0, 0, 200),
      numberParam('green', t('Green Blurriness'), 0, 0, 200),
      numberParam('blue', t('Blue Blurriness'), 0, 0, 200),
      numberParam('alpha', t('Alpha Blurriness'), 0, 0, 200),
      boolParam('repeatEdge', t('Repeat Edge Pixels')),
    ],
    glsl: `
      // Each channel is the mean of a horizontal and a vertical blur of its own radius.
      vec4 radius = vec4(@red, @green, @blue, @alpha);
      vec4 blurred = c;
      for (int k = 0; k < 4; k++) {
        if (radius[k] < 0.01) continue;
        float r = PIXELS(radius[k]);
        float sigma = max(0.5, r / 3.0);
        float sum = 0.0, total = 0.0;
        for (int i = -10; i <= 10; i++) {
          float offset = float(i) * max(1.0, r / 10.0);
          float weight = exp(-offset * offset / (2.0 * sigma * sigma));
          sum += weight * 0.5 * (SAMPLE(uv + vec2(offset / RES.x, 0.0))[k] + SAMPLE(uv + vec2(0.0, offset / RES.y))[k]);
          total += weight;
        }
        blurred[k] = sum / total;
      }
      return blurred;
    `,
  }),
  videoEffectDef({
    id: 'sharpen',
    name: t('Sharpen'),
    category: markMessage('Blur & Sharpen'),
    params: [
      numberParam('amount', t('Sharpen Amount'), 0, 0, 500),
    ],
    glsl: `
      if (@amount < 0.1) return c;
      vec2 px = PIXELS(1.0) / RES;
      ${colorAround(BESIDE)}
      return vec4(clamp(c.rgb + (c.rgb - around) * @amount / 100.0, 0.0, 1.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'unsharp-mask',
    name: t('Unsharp Mask'),
    category: markMessage('Blur & Sharpen'),
    params: [
      percentParam('amount', t('Amount'), 50, 0, 500),
      numberParam('radius', t('Radius'), 1, 0.1, 50, { step: 0.1 }),
      numberParam('threshold', t('Threshold'), 0, 0, 255),
    ],
    glsl: `
      float radius = PIXELS(@radius);
      vec4 sum = vec4(0.0);
      for (int j = -6; j <= 6; j++) {
        for (int i = -6; i <= 6; i++) {
          vec2 offset = vec2(i, j) * radius / 6.0;
          vec4 tap = SAMPLE(uv + offset / RES);
          sum += exp(-dot(offset, offset) / (2.0 * radius * radius + 0.0001)) * vec4(tap.rgb * tap.a, tap.a);
        }
      }
      vec3 detail = c.rgb - sum.rgb / max(0.0001, sum.a);
      vec3 mask = step(@threshold / 255.0, abs(detail));
      return vec4(clamp(c.rgb + detail * mask * @amount / 100.0, 0.0, 1.0), c.a);
    `,
  }),
  videoEffectDef({
    id: 'median',
    name: t('Median'),
    category: markMessage('Noise & Grain'),
    params: [
      numberParam('radius', t('Radius'), 1, 0, 5),
      boolParam('alphaOnly', t('Operate on Alpha Only')),
    ],
    glsl: `
      ${meanWithin('int(clamp(@radius, 0.0, 3.0))')}
      return @alphaOnly > 0.5 ? vec4(c.rgb, mean.a) : vec4(mean.rgb, c.a);
    `,
  }),
  videoEffectDef({
    id: 'noise',
    name: t('Noise'),
    category: markMessage('Noise & Grain'),
    params: [
      percentParam('amount', t('Amount of Noise'), 0, 0, 400),
      boolParam('colorNoise', t('Use Color Noise')),
      boolParam('clip', t('Clip Result Values'), true),
    ],
    glsl: grained('TIME', `
          o.rgb += ((@colorNoise > 0.5 ? grain : grain.rrr) - 0.5) * @amount / 100.0;
          if (@clip > 0.5) o = clamp(o, 0.0, 1.0);`),
  }),
  videoEffectDef({
    id: 'noise-alpha',
    name: t('Noise Alpha'),
    category: markMessage('Noise & Grain'),
    params: [
      enumParam('kind', t('Noise'), 'uniform-random', [
        { value: 'uniform-random', label: t('Uniform Random') },
        { value: 'squared-random', label: t('Squared Random') },
        { value: 'uniform-animation', label: t('Uniform Animation') },
        { value: 'squared-animation', label: t('Squared Animation') },
      ]),
      percentParam('amount', t('Amount'), 0, 0, 400),
      percentParam('originalAlpha', t('Original Alpha'), 50),
      enumParam('overflow', t('Overflow'), 'clip', [
        { value: 'clip', label: t('Clip{values}', { values: null }) }, { value: 'wrap-back', label: t('Wrap Back') },
        { value: 'wrap', label: t('Wrap') },
      ]),
    ],
    glsl: `
      int kind = int(@kind), overflow = int(@overflow);
      bool animated = kind >= 2, squared = kind == 1 || kind == 3;
      // Noise enters only where the clip's own alpha reaches the chosen level.
      float gate = clamp((c.a - @originalAlpha / 100.0) * 4.0 + 1.0, 0.0, 1.0);
      ${grained('(animated ? TIME : 0.0)', `
          float noise = squared ? grain.x * grain.x : grain.x;
          float alpha = c.a + (noise - 0.5) * 2.0 * @amount / 100.0 * gate;
          if (overflow == 0) alpha = clamp(alpha, 0.0, 1.0);
          if (overflow == 1) alpha = 1.0 - abs(fract(alpha * 0.5) * 2.0 - 1.0);
          if (overflow == 2 && alpha != clamp(alpha, 0.0, 1.0)) alpha = fract(alpha);
          o.a = alpha;`)}
    `,
  }),
  videoEffectDef({
    id: 'noise-hls',
    name: t('Noise HLS'),
    category: markMessage('Noise & Grain'),
    params: [
      ...HLS_NOISE_PARAMS,
      percentParam('noisePhase', t('Noise Phase'), 0, 0, 360),
    ],
    glsl: hlsNoise('@noisePhase'),
  }),
  videoEffectDef({
    id: 'noise-hls-auto',
    name: t('Noise HLS Auto'),
    category: markMessage('Noise & Grain'),
    params: [
      ...HLS_NOISE_PARAMS,
      numberParam('noiseAnimationSpeed', t('Noise Animation Speed'), 1, 0, 10, { step: 0.1 }),
    ],
    glsl: hlsNoise('floor(TIME * 30.0 * @noiseAnimationSpeed)'),
  }),
  videoEffectDef({
    id: 'dust-and-scratches',
    name: t('Dust & Scratches'),
    category: markMessage('Noise & Grain'),
    params: [
      numberParam('radius', t('Radius'), 1, 1, 10),
      numberParam('threshold', t('Threshold'), 10, 0, 255),
    ],
    glsl: `
      ${meanWithin('int(clamp(@radius, 1.0, 4.0))')}
      return vec4(mix(c.rgb, mean.rgb, step(@threshold / 255.0, abs(c.rgb - mean.rgb))), c.a);
    `,
  }),
  videoEffectDef({
    id: 'echo',
    name: t('Echo'),
    category: markMessage('Time'),
    temporal: true,
    params: [
      numberParam('echoTime', t('Echo Time (seconds)'), -0.033, -2, 2, { step: 0.001 }),
      numberParam('numberOfEchoes', t('Number Of Echoes'), 1, 0, 32),
      percentParam('startingIntensity', t('Starting Intensity'), 100),
      percentParam('decay', t('Decay'), 50),
      enumParam('operator', t('Echo Operator'), 'add', [
        { value: 'add', label: t('Add') }, { value: 'maximum', label: t('Maximum') },
        { value: 'minimum', label: t('Minimum') }, { value: 'screen', label: t('Screen') },
        { value: 'composite-back', label: t('Composite In Back') },
        { value: 'composite-front', label: t('Composite In Front') }, { value: 'blend', label: t('Blend') },
      ]),
    ],
    glsl: `
      const int ADD = 0, MAXIMUM = 1, MINIMUM = 2, SCREEN = 3, BLEND = 6;
      int mode = int(@operator);
      float total = @startingIntensity / 100.0;
      vec4 sum = total * vec4(c.rgb * c.a, c.a);
      int echoes = int(clamp(@numberOfEchoes, 0.0, 8.0));
      for (int k = 1; k <= echoes; k++) {
        float strength = pow(@decay / 100.0, float(k));
        vec4 earlier = HISTORY(uv, k);
        earlier.rgb *= earlier.a;
        if (mode == MAXIMUM) sum = max(sum, strength * earlier);
        else if (mode == MINIMUM) sum = min(sum, strength * earlier);
        else if (mode == SCREEN) sum = 1.0 - (1.0 - sum) * (1.0 - strength * earlier);
        else if (mode == BLEND) sum = mix(sum, earlier, strength * 0.5);
        else sum += strength * earlier;
        total += strength;
      }
      if (mode == ADD) sum /= max(0.0001, total);
      sum = clamp(sum, 0.0, 1.0);
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a);
    `,
  }),
  videoEffectDef({
    id: 'posterize-time',
    name: t('Posterize Time'),
    category: markMessage('Time'),
    params: [
      numberParam('frameRate', t('Frame Rate'), 24, 1, 120),
    ],
    glsl: `
      return c;
    `,
  }),
  videoEffectDef({
    id: 'strobe-light',
    name: t('Strobe Light'),
    category: markMessage('Stylize'),
    params: [
      colorParam('color', t('Strobe Color'), '#ffffff'),
      percentParam('blendWithOriginal', t('Blend With Original'), 0),
      numberParam('duration', t('Strobe Duration (secs)'), 0.05, 0.01, 10, { step: 0.01 }),
      numberParam('period', t('Strobe Period (secs)'), 1, 0.02, 30, { step: 0.01 }),
      boolParam('randomStrobe', t('Random Strobe Probability')),
      enumParam('strobe', t('Strobe'), 'operates-on-color', [
        { value: 'operates-on-color', label: t('Operates On Color Only') },
        { value: 'makes-transparent', label: t('Makes Layer Transparent') },
      ]),
      enumParam('operator', t('Strobe Operator'), 'copy', [
        { value: 'copy', label: t('Copy') }, { value: 'add', label: t('Add') },
        { value: 'difference', label: t('Difference') },
      ]),
    ],
    glsl: `
      float period = max(0.02, @period);
      if (mod(TIME, period) > @duration) return c;
      // At random, every other flash is left out.
      if (@randomStrobe > 0.5 && hash11(floor(TIME / period) + 1.0) < 0.5) return c;
      if (int(@strobe) == 1) return vec4(c.rgb, 0.0);
      int how = int(@operator);
      vec3 flash = how == 0 ? @color : how == 1 ? clamp(c.rgb + @color, 0.0, 1.0) : abs(c.rgb - @color);
      return vec4(mix(flash, c.rgb, @blendWithOriginal / 100.0), c.a);
    `,
  }),
];
