import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import {
  angleParam, boolParam, colorParam, enumParam, numberParam, percentParam, pointParam,
} from '../../model/params';
import { geometricEffectDef } from '../define';
import { COVER, faded, over, rotation } from '../shaderText';

/** Declares `free`: how far the picture moves here, 0 to 1. Pinned, its edges stay where they are. */
const PINNED = `vec2 near = min(uv, 1.0 - uv);
      float free = softStep(0.0, @pinning / 200.0, min(near.x, near.y));`;

/**
 * The layer over the soft shadow of its alpha, moved by `offset`. The shadow is read at (2 * reach + 1)² places,
 * `spacing` softnesses apart. `color` may use the layer's own color there, `sum.rgb / sum.a`.
 */
const shadow = (reach: number, spacing: string, color = '@shadowColor') => `
      float spread = PIXELS(max(0.001, @softness)) / RES.x;
      vec4 sum = vec4(0.0);
      float total = 0.0;
      for (int j = -${reach}; j <= ${reach}; j++) {
        for (int i = -${reach}; i <= ${reach}; i++) {
          vec2 tap = vec2(i, j) * spread * ${spacing};
          float weight = exp(-dot(tap, tap) / (2.0 * spread * spread + 0.000001));
          sum += weight * SAMPLE_B(uv - offset + tap);
          total += weight;
        }
      }
      vec4 shade = vec4(${color}, sum.a / total * @opacity / 100.0);
      return @shadowOnly > 0.5 ? shade : ${over('c', 'shade')};`;

/**
 * Effects that move pixels. Each body finds `src`, the place of the input that this pixel shows; what lies outside the
 * input is transparent.
 */
export const GEOMETRIC_EFFECTS: readonly EffectDef[] = [
  geometricEffectDef({
    id: 'motion',
    name: t('Motion'),
    category: markMessage('Fixed'),
    intrinsic: true,
    params: [
      pointParam('position', t('Position'), [0.5, 0.5]),
      percentParam('scale', t('Scale'), 100, 0, 1000),
      percentParam('scaleWidth', t('Scale Width'), 100, 0, 1000),
      boolParam('uniformScale', t('Uniform Scale'), true),
      angleParam('rotation', t('Rotation')),
      pointParam('anchorPoint', t('Anchor Point'), [0.5, 0.5]),
      percentParam('antiFlicker', t('Anti-flicker Filter'), 0),
    ],
    glsl: `
      vec2 size = max(vec2(0.0001), vec2(@uniformScale > 0.5 ? @scale : @scaleWidth, @scale) / 100.0);
      vec2 q = (uv - @position) * vec2(ASPECT, 1.0);
      q = ${rotation('-radians(@rotation)')} * q / size;
      vec2 src = q / vec2(ASPECT, 1.0) + @anchorPoint;
      ${COVER}
      vec4 o = SAMPLE(src);
      // Softened vertically, fine detail that was scaled down doesn't flicker from line to line.
      if (@antiFlicker > 0.1) {
        vec2 line = vec2(0.0, PIXELS(1.0) / RES.y);
        o = mix(o, (SAMPLE(src - line) + 2.0 * o + SAMPLE(src + line)) / 4.0, @antiFlicker / 100.0);
      }
      return vec4(o.rgb, o.a * cover);
    `,
  }),
  geometricEffectDef({
    id: 'transform',
    name: t('Transform'),
    category: markMessage('Distort'),
    temporal: true,
    params: [
      pointParam('anchorPoint', t('Anchor Point'), [0.5, 0.5]),
      pointParam('position', t('Position'), [0.5, 0.5]),
      boolParam('uniformScale', t('Uniform Scale'), true),
      percentParam('scaleHeight', t('Scale Height'), 100, 0, 1000),
      percentParam('scaleWidth', t('Scale Width'), 100, 0, 1000),
      angleParam('skew', t('Skew')),
      angleParam('skewAxis', t('Skew Axis')),
      angleParam('rotation', t('Rotation')),
      percentParam('opacity', t('Opacity'), 100),
      boolParam('useCompositionShutterAngle', t('Use Composition Shutter Angle')),
      numberParam('shutterAngle', t('Shutter Angle'), 0, 0, 720),
    ],
    glsl: `
      vec2 size = max(vec2(0.0001), vec2(@uniformScale > 0.5 ? @scaleHeight : @scaleWidth, @scaleHeight) / 100.0);
      vec2 q = (uv - @position) * vec2(ASPECT, 1.0);
      q = ${rotation('-radians(@rotation)')} * q;
      vec2 axis = vec2(cos(radians(@skewAxis)), sin(radians(@skewAxis)));
      q -= axis * dot(q, vec2(-axis.y, axis.x)) * tan(radians(@skew));
      vec2 src = q / size / vec2(ASPECT, 1.0) + @anchorPoint;
      ${COVER}
      vec4 o = SAMPLE_B(src);
      o.a *= cover * @opacity / 100.0;
      float shutter = @useCompositionShutterAngle > 0.5 ? 180.0 : @shutterAngle;
      if (shutter <= 1.0) return o;
      // Motion blur is made of what the transform showed in the two frames before.
      vec4 last = HISTORY(uv, 1), earlier = HISTORY(uv, 2);
      vec4 trail = ${faded('last', 'earlier', '0.4')};
      float share = clamp(shutter / 720.0, 0.0, 0.5);
      return ${faded('o', 'trail', 'share')};
    `,
  }),
  geometricEffectDef({
    id: 'crop',
    name: t('Crop'),
    category: markMessage('Transform'),
    params: [
      percentParam('left', t('Left'), 0),
      percentParam('top', t('Top'), 0),
      percentParam('right', t('Right'), 0),
      percentParam('bottom', t('Bottom'), 0),
      boolParam('zoom', t('Zoom')),
      percentParam('edgeFeather', t('Edge Feather'), 0),
    ],
    glsl: `
      vec2 low = vec2(@left, @top) / 100.0;
      vec2 high = 1.0 - vec2(@right, @bottom) / 100.0;
      if (@zoom > 0.5) return SAMPLE(mix(low, high, uv));
      float feather = max(0.00001, @edgeFeather / 100.0);
      vec2 kept = smoothstep(low - 0.00001, low + feather, uv) * (1.0 - smoothstep(high - feather, high + 0.00001, uv));
      return vec4(c.rgb, c.a * kept.x * kept.y);
    `,
  }),
  geometricEffectDef({
    id: 'edge-feather',
    name: t('Edge Feather'),
    category: markMessage('Transform'),
    params: [
      numberParam('amount', t('Amount'), 0, 0, 500),
    ],
    glsl: `
      vec2 feather = PIXELS(@amount) / RES + 0.00001;
      vec2 kept = smoothstep(vec2(0.0), feather, uv) * (1.0 - smoothstep(1.0 - feather, vec2(1.0), uv));
      return vec4(c.rgb, c.a * kept.x * kept.y);
    `,
  }),
  geometricEffectDef({
    id: 'horizontal-flip',
    name: t('Horizontal Flip'),
    category: markMessage('Transform'),
    params: [],
    glsl: `
      return SAMPLE(vec2(1.0 - uv.x, uv.y));
    `,
  }),
  geometricEffectDef({
    id: 'vertical-flip',
    name: t('Vertical Flip'),
    category: markMessage('Transform'),
    params: [],
    glsl: `
      return SAMPLE(vec2(uv.x, 1.0 - uv.y));
    `,
  }),
  geometricEffectDef({
    id: 'mirror',
    name: t('Mirror'),
    category: markMessage('Distort'),
    params: [
      pointParam('reflectionCenter', t('Reflection Center'), [0.5, 0.5]),
      angleParam('reflectionAngle', t('Reflection Angle')),
    ],
    glsl: `
      float angle = radians(@reflectionAngle);
      vec2 normal = vec2(cos(angle), sin(angle));
      float beyond = max(0.0, dot(uv - @reflectionCenter, normal));
      return SAMPLE(uv - 2.0 * beyond * normal);
    `,
  }),
  geometricEffectDef({
    id: 'offset',
    name: t('Offset'),
    category: markMessage('Distort'),
    params: [
      pointParam('shiftCenterTo', t('Shift Center To'), [0.5, 0.5]),
      percentParam('blendWithOriginal', t('Blend With Original'), 0),
    ],
    glsl: `
      return mix(SAMPLE(fract(uv - @shiftCenterTo + 0.5)), c, @blendWithOriginal / 100.0);
    `,
  }),
  geometricEffectDef({
    id: 'corner-pin',
    name: t('Corner Pin'),
    category: markMessage('Distort'),
    params: [
      pointParam('upperLeft', t('Upper Left'), [0, 0]),
      pointParam('upperRight', t('Upper Right'), [1, 0]),
      pointParam('lowerLeft', t('Lower Left'), [0, 1]),
      pointParam('lowerRight', t('Lower Right'), [1, 1]),
    ],
    glsl: `
      // Newton's method finds the place of the source that the four corners put here.
      vec2 src = uv;
      float miss = 0.0;
      for (int i = 0; i < 12; i++) {
        vec2 top = mix(@upperLeft, @upperRight, src.x);
        vec2 bottom = mix(@lowerLeft, @lowerRight, src.x);
        vec2 error = mix(top, bottom, src.y) - uv;
        vec2 dx = mix(@upperRight - @upperLeft, @lowerRight - @lowerLeft, src.y);
        vec2 dy = bottom - top;
        float det = dx.x * dy.y - dx.y * dy.x;
        if (abs(det) < 0.0000001) break;
        miss = length(error);
        src -= vec2(error.x * dy.y - error.y * dy.x, dx.x * error.y - dx.y * error.x) / det;
      }
      ${COVER}
      // Beside the picture there may be no such place, and the search ends anywhere.
      if (miss > 0.001) return vec4(0.0);
      vec4 o = SAMPLE(src);
      return vec4(o.rgb, o.a * cover);
    `,
  }),
  geometricEffectDef({
    id: 'lens-distortion',
    name: t('Lens Distortion'),
    category: markMessage('Distort'),
    params: [
      numberParam('curvature', t('Curvature'), 0, -100, 100),
      percentParam('verticalDecentering', t('Vertical Decentering'), 0, -100, 100),
      percentParam('horizontalDecentering', t('Horizontal Decentering'), 0, -100, 100),
      percentParam('verticalPrismFX', t('Vertical Prism FX'), 0, -100, 100),
      percentParam('horizontalPrismFX', t('Horizontal Prism FX'), 0, -100, 100),
      colorParam('fillColor', t('Fill Color'), '#000000'),
      boolParam('fillAlpha', t('Fill Alpha'), true),
    ],
    glsl: `
      vec2 p = (uv - 0.5) * 2.0 + vec2(@horizontalDecentering, @verticalDecentering) / 100.0;
      vec2 src = p * (1.0 + @curvature / 100.0 * dot(p, p)) * 0.5 + 0.5;
      // The prism shifts red and blue apart.
      vec2 prism = vec2(@horizontalPrismFX, @verticalPrismFX) / 1000.0;
      vec4 middle = SAMPLE(src);
      vec3 seen = vec3(SAMPLE(src + prism).r, middle.g, SAMPLE(src - prism).b);
      ${COVER}
      if (@fillAlpha > 0.5) return vec4(cover > 0.0 ? seen : @fillColor, middle.a * cover);
      return vec4(mix(@fillColor, seen, cover), 1.0);
    `,
  }),
  geometricEffectDef({
    id: 'spherize',
    name: t('Spherize'),
    category: markMessage('Distort'),
    params: [
      numberParam('radius', t('Radius'), 0, 0, 2000),
      pointParam('centerOfSphere', t('Center of Sphere'), [0.5, 0.5]),
    ],
    glsl: `
      float radius = max(1.0, PIXELS(@radius));
      vec2 q = (uv - @centerOfSphere) * RES;
      float apart = length(q);
      if (apart > radius) return c;
      float height = sqrt(max(0.0, radius * radius - apart * apart));
      return SAMPLE(@centerOfSphere + q * (1.0 - 0.5 * height / radius) / RES);
    `,
  }),
  geometricEffectDef({
    id: 'twirl',
    name: t('Twirl'),
    category: markMessage('Distort'),
    params: [
      angleParam('angle', t('Angle')),
      percentParam('twirlRadius', t('Twirl Radius'), 50),
      pointParam('twirlCenter', t('Twirl Center'), [0.5, 0.5]),
    ],
    glsl: `
      vec2 q = (uv - @twirlCenter) * vec2(ASPECT, 1.0);
      float strength = clamp(1.0 - length(q) / max(0.0001, @twirlRadius / 100.0), 0.0, 1.0);
      q = ${rotation('-radians(@angle) * strength * strength')} * q;
      return SAMPLE(q / vec2(ASPECT, 1.0) + @twirlCenter);
    `,
  }),
  geometricEffectDef({
    id: 'wave-warp',
    name: t('Wave Warp'),
    category: markMessage('Distort'),
    params: [
      enumParam('waveType', t('Wave Type'), 'sine', [
        { value: 'sine', label: t('Sine') }, { value: 'square', label: t('Square') },
        { value: 'triangle', label: t('Triangle') }, { value: 'sawtooth', label: t('Sawtooth') },
        { value: 'noise', label: t('Noise') },
      ]),
      numberParam('waveHeight', t('Wave Height'), 10, -1000, 1000),
      numberParam('waveWidth', t('Wave Width'), 40, 1, 1000),
      angleParam('direction', t('Direction'), 90),
      numberParam('waveSpeed', t('Wave Speed'), 1, -10, 10, { step: 0.1 }),
      percentParam('pinning', t('Pinning'), 0),
      numberParam('phase', t('Phase'), 0, -3600, 3600),
      enumParam('antialiasing', t('Antialiasing'), 'low', [
        { value: 'low', label: t('Low') }, { value: 'medium', label: t('Medium') }, { value: 'high', label: t('High') },
      ]),
    ],
    glsl: `
      const int SQUARE = 1, TRIANGLE = 2, SAWTOOTH = 3, NOISE = 4;
      int shape = int(@waveType);
      float angle = radians(@direction);
      ${PINNED}
      vec2 reach = vec2(cos(angle), sin(angle)) * PIXELS(@waveHeight) / RES * free;
      // Smoother edges are the mean of 4 or 16 places within the pixel.
      int side = 1 << int(@antialiasing);
      vec4 sum = vec4(0.0);
      for (int k = 0; k < side * side; k++) {
        vec2 place = uv + ((vec2(k % side, k / side) + 0.5) / float(side) - 0.5) / RES;
        float count = dot(place * RES, vec2(-sin(angle), cos(angle))) / PIXELS(max(1.0, @waveWidth));
        float phase = (count + TIME * @waveSpeed) * 6.28318 + radians(@phase);
        float wave = sin(phase);
        if (shape == SQUARE) wave = sign(wave);
        if (shape == TRIANGLE) wave = asin(clamp(wave, -1.0, 1.0)) * 2.0 / 3.14159;
        if (shape == SAWTOOTH) wave = fract(phase / 6.28318) * 2.0 - 1.0;
        if (shape == NOISE) wave = hash12(vec2(floor(count), floor(TIME * 24.0))) * 2.0 - 1.0;
        vec4 tap = SAMPLE(place + reach * wave);
        sum += vec4(tap.rgb * tap.a, tap.a);
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / float(side * side));
    `,
  }),
  geometricEffectDef({
    id: 'turbulent-displace',
    name: t('Turbulent Displace'),
    category: markMessage('Distort'),
    params: [
      enumParam('displacement', t('Displacement'), 'turbulent', [
        { value: 'turbulent', label: t('Turbulent') }, { value: 'bulge', label: t('Bulge') },
        { value: 'twist', label: t('Twist') }, { value: 'turbulent-smoother', label: t('Turbulent Smoother') },
        { value: 'vertical-displacement', label: t('Vertical Displacement') },
        { value: 'horizontal-displacement', label: t('Horizontal Displacement') },
      ]),
      numberParam('amount', t('Amount'), 50, 0, 1000),
      numberParam('size', t('Size'), 100, 1, 1000),
      pointParam('offsetTurbulence', t('Offset (Turbulence)'), [0.5, 0.5]),
      numberParam('complexity', t('Complexity'), 1, 1, 10),
      numberParam('evolution', t('Evolution'), 0, -3600, 3600),
      percentParam('pinning', t('Pinning'), 0),
    ],
    glsl: `
      const int BULGE = 1, TWIST = 2, VERTICAL = 4, HORIZONTAL = 5;
      int kind = int(@displacement);
      vec2 q = uv * RES / PIXELS(max(1.0, @size)) + @offsetTurbulence * 10.0;
      float evolution = radians(@evolution);
      int octaves = int(clamp(@complexity, 1.0, 5.0));
      // Doubled, the noise lies around 0.5 and the picture keeps its place.
      vec2 noise = 2.0 * vec2(fbm(q + vec2(evolution, 0.0), octaves), fbm(q + vec2(0.0, evolution) + 31.7, octaves));
      ${PINNED}
      float amount = @amount * free;
      vec2 shift = (noise - 0.5) * amount;
      if (kind == TWIST) return SAMPLE(${rotation('-0.02 * shift.x')} * (uv - 0.5) + 0.5);
      if (kind == BULGE) shift = safeNormalize(uv - 0.5) * noise.x * amount;
      if (kind == VERTICAL) shift.x = 0.0;
      if (kind == HORIZONTAL) shift.y = 0.0;
      return SAMPLE(uv + PIXELS(shift) / RES);
    `,
  }),
  geometricEffectDef({
    id: 'basic-3d',
    name: t('Basic 3D'),
    category: markMessage('Perspective'),
    params: [
      angleParam('swivel', t('Swivel')),
      angleParam('tilt', t('Tilt')),
      numberParam('distanceToImage', t('Distance to Image'), 0, -1000, 1000),
      percentParam('specularHighlight', t('Specular Highlight'), 0),
      boolParam('preview', t('Draw Preview Wireframe')),
    ],
    glsl: `
      // The eye is one picture height away. Its ray through this pixel meets the turned plane at src.
      float swivel = radians(@swivel), tilt = radians(@tilt);
      vec3 right = vec3(cos(swivel), -sin(swivel) * sin(tilt), sin(swivel) * cos(tilt));
      vec3 down = vec3(0.0, cos(tilt), sin(tilt));
      vec3 normal = cross(right, down);
      vec3 ray = vec3((uv - 0.5) * vec2(ASPECT, 1.0), 1.0);
      vec3 centre = vec3(0.0, 0.0, 1.0 + @distanceToImage / 1000.0);
      float facing = dot(ray, normal);
      float depth = abs(facing) < 0.00001 ? 0.0 : dot(centre, normal) / facing;
      vec3 hit = ray * depth - centre;
      vec2 src = vec2(dot(hit, right) / ASPECT, dot(hit, down)) + 0.5;
      ${COVER}
      if (depth <= 0.01) return vec4(0.0);
      vec2 edge = min(src, 1.0 - src);
      if (@preview > 0.5 && min(edge.x, edge.y) * min(RES.x, RES.y) < 1.5) return vec4(1.0, 0.85, 0.2, cover);
      vec4 o = SAMPLE(src);
      float highlight = pow(max(0.0, normal.z), 16.0) * @specularHighlight / 100.0;
      return vec4(clamp(o.rgb + highlight, 0.0, 1.0), o.a * cover);
    `,
  }),
  geometricEffectDef({
    id: 'drop-shadow',
    name: t('Drop Shadow'),
    category: markMessage('Perspective'),
    params: [
      colorParam('shadowColor', t('Shadow Color'), '#000000'),
      percentParam('opacity', t('Opacity'), 50),
      angleParam('direction', t('Direction'), 135),
      numberParam('distance', t('Distance'), 10, 0, 1000),
      numberParam('softness', t('Softness'), 0, 0, 500),
      boolParam('shadowOnly', t('Shadow Only')),
    ],
    glsl: `
      float angle = radians(@direction);
      vec2 offset = vec2(sin(angle), -cos(angle)) * PIXELS(@distance) / RES;
      ${shadow(4, '0.5')}
    `,
  }),
  geometricEffectDef({
    id: 'radial-shadow',
    name: t('Radial Shadow'),
    category: markMessage('Perspective'),
    params: [
      colorParam('shadowColor', t('Shadow Color'), '#000000'),
      percentParam('opacity', t('Opacity'), 50),
      pointParam('lightSource', t('Light Source'), [0.25, 0.25]),
      numberParam('projectionDistance', t('Projection Distance'), 20, 0, 1000),
      numberParam('softness', t('Softness'), 10, 0, 500),
      enumParam('renderMode', t('Render{shadow}', { shadow: null }), 'regular', [
        { value: 'regular', label: t('Regular') }, { value: 'glass-edge', label: t('Glass Edge') },
      ]),
      boolParam('shadowOnly', t('Shadow Only')),
    ],
    glsl: `
      vec2 offset = safeNormalize(uv - @lightSource) * PIXELS(@projectionDistance) / RES;
      ${shadow(3, '1.0', '(int(@renderMode) == 1 ? sum.rgb / max(0.0001, sum.a) : @shadowColor)')}
    `,
  }),
  geometricEffectDef({
    id: 'bevel-alpha',
    name: t('Bevel Alpha'),
    category: markMessage('Perspective'),
    params: [
      numberParam('edgeThickness', t('Edge Thickness'), 2, 0, 50),
      angleParam('lightAngle', t('Light Angle'), -60),
      colorParam('lightColor', t('Light Color'), '#ffffff'),
      percentParam('lightIntensity', t('Light Intensity'), 50),
    ],
    glsl: `
      vec2 reach = PIXELS(max(0.5, @edgeThickness)) / RES;
      vec2 slope = vec2(
        SAMPLE(uv + vec2(reach.x, 0.0)).a - SAMPLE(uv - vec2(reach.x, 0.0)).a,
        SAMPLE(uv + vec2(0.0, reach.y)).a - SAMPLE(uv - vec2(0.0, reach.y)).a
      );
      float angle = radians(@lightAngle);
      float light = -dot(slope, vec2(cos(angle), sin(angle)));
      return vec4(clamp(c.rgb + @lightColor * light * @lightIntensity / 100.0, 0.0, 1.0), c.a);
    `,
  }),
  geometricEffectDef({
    id: 'bevel-edges',
    name: t('Bevel Edges'),
    category: markMessage('Perspective'),
    params: [
      numberParam('edgeThickness', t('Edge Thickness'), 0.1, 0, 1, { step: 0.01 }),
      angleParam('lightAngle', t('Light Angle'), -60),
      colorParam('lightColor', t('Light Color'), '#ffffff'),
      percentParam('lightIntensity', t('Light Intensity'), 40),
    ],
    glsl: `
      float thickness = clamp(@edgeThickness, 0.0, 0.5);
      vec2 near = min(uv, 1.0 - uv);
      float edge = min(near.x, near.y);
      if (edge > thickness) return c;
      vec2 normal = near.x < near.y ? vec2(uv.x < 0.5 ? 1.0 : -1.0, 0.0) : vec2(0.0, uv.y < 0.5 ? 1.0 : -1.0);
      float angle = radians(@lightAngle);
      float light = dot(normal, vec2(cos(angle), sin(angle))) * (1.0 - edge / max(0.0001, thickness));
      return vec4(clamp(c.rgb + @lightColor * light * @lightIntensity / 100.0, 0.0, 1.0), c.a);
    `,
  }),
  geometricEffectDef({
    id: 'warp-stabilizer',
    name: t('Warp Stabilizer'),
    category: markMessage('Distort'),
    params: [
      percentParam('smoothness', t('Smoothness'), 50),
      enumParam('method', t('Method'), 'position-scale-rotation', [
        { value: 'position', label: t('Position') },
        { value: 'position-scale-rotation', label: t('Position, Scale, Rotation') },
      ]),
      enumParam('framing', t('Framing'), 'stabilize-crop-auto-scale', [
        { value: 'stabilize-only', label: t('Stabilize Only') },
        { value: 'stabilize-crop', label: t('Stabilize, Crop') },
        { value: 'stabilize-crop-auto-scale', label: t('Stabilize, Crop, Auto-scale') },
      ]),
      percentParam('maxScalePercent', t('Maximum Scale'), 10),
      numberParam('offsetX', t('Offset X'), 0, -1, 1, { step: 0.0001 }),
      numberParam('offsetY', t('Offset Y'), 0, -1, 1, { step: 0.0001 }),
      angleParam('correctionRotation', t('Correction Rotation')),
      percentParam('correctionScale', t('Correction Scale'), 100, 10, 400),
    ],
    glsl: `
      // The analysis writes one correction for every frame.
      vec2 q = (uv - 0.5 - vec2(@offsetX, @offsetY)) * vec2(ASPECT, 1.0);
      q = ${rotation('-radians(@correctionRotation)')} * q / max(0.01, @correctionScale / 100.0);
      vec2 src = q / vec2(ASPECT, 1.0) + 0.5;
      ${COVER}
      vec4 o = SAMPLE(src);
      return vec4(o.rgb, o.a * cover);
    `,
  }),
  geometricEffectDef({
    id: 'camera-view',
    name: t('Camera View'),
    category: markMessage('Transform'),
    params: [
      angleParam('latitude', t('Latitude')),
      angleParam('longitude', t('Longitude')),
      angleParam('roll', t('Roll')),
      numberParam('focalLength', t('Focal Length'), 35, 1, 500),
      numberParam('distance', t('Distance'), 100, 1, 1000),
      percentParam('zoom', t('Zoom'), 100, 1, 1000),
      boolParam('fillAlphaChannel', t('Fill Alpha Channel'), true),
      colorParam('fillColor', t('Fill Color'), '#000000'),
    ],
    glsl: `
      // The camera circles the middle of the picture, which the ray through this pixel meets at src.
      float lon = radians(@longitude), lat = radians(@latitude);
      mat3 turn = mat3(1.0, 0.0, 0.0, 0.0, cos(lat), sin(lat), 0.0, -sin(lat), cos(lat))
        * mat3(cos(lon), 0.0, -sin(lon), 0.0, 1.0, 0.0, sin(lon), 0.0, cos(lon));
      vec2 p = ${rotation('-radians(@roll)')} * ((uv - 0.5) * vec2(ASPECT, 1.0)) / max(0.01, @zoom / 100.0);
      vec3 ray = turn * vec3(p, @focalLength / 35.0);
      vec3 eye = turn * vec3(0.0, 0.0, -@distance / 100.0);
      vec2 src = (eye.xy - ray.xy * eye.z / max(0.01, ray.z)) / vec2(ASPECT, 1.0) + 0.5;
      ${COVER}
      if (ray.z <= 0.01 || eye.z >= 0.0) cover = 0.0;
      vec4 o = SAMPLE(src);
      vec4 fill = vec4(@fillColor, @fillAlphaChannel > 0.5 ? 0.0 : 1.0);
      return ${faded('fill', 'o', 'cover')};
    `,
  }),
  geometricEffectDef({
    id: 'replicate',
    name: t('Replicate'),
    category: markMessage('Stylize'),
    params: [
      numberParam('count', t('Count'), 2, 1, 16),
    ],
    glsl: `
      return SAMPLE_B(fract(uv * max(1.0, floor(@count))));
    `,
  }),
  geometricEffectDef({
    id: 'mosaic',
    name: t('Mosaic'),
    category: markMessage('Stylize'),
    params: [
      numberParam('horizontalBlocks', t('Horizontal Blocks'), 10, 1, 2000),
      numberParam('verticalBlocks', t('Vertical Blocks'), 10, 1, 2000),
      boolParam('sharpColors', t('Sharp Colors')),
    ],
    glsl: `
      vec2 blocks = max(vec2(1.0), vec2(@horizontalBlocks, @verticalBlocks));
      vec4 block = SAMPLE((floor(uv * blocks) + 0.5) / blocks);
      return @sharpColors > 0.5 ? vec4(floor(block.rgb * 8.0) / 7.0, block.a) : block;
    `,
  }),
];
