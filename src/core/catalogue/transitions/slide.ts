/*
 * Supplies transitions whose pictures move, part or curl like paper. Each entry hands
 * `defineVideoTransition` its labels, its parameters and a GLSL body that returns the colour at
 * `uv` for progress `p`, where `a` and `b` are the outgoing and incoming colours there. Bodies
 * that displace a picture sample it again at a shifted place. Enum choices reach the shader as
 * indices, so the order of options is part of the contract with the GLSL.
 */
import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { ParamDef } from '../../model/params';
import { enumParam, numberParam } from '../../model/params';
import type { TransitionDef } from '../../model/transitions';
import { defineVideoTransition, SMEAR } from './common';

const directionParam = (): ParamDef => enumParam('direction', t('Direction'), 'west-east', [
  { value: 'west-east', label: t('West to East') }, { value: 'east-west', label: t('East to West') },
  { value: 'north-south', label: t('North to South') }, { value: 'south-north', label: t('South to North') },
]);

/**
 * Horizontal has to stay first: the shaders test for index 0 and take anything else as vertical.
 */
const orientationParam = (): ParamDef => enumParam('orientation', t('Orientation'), 'horizontal', [
  { value: 'horizontal', label: t('Horizontal') }, { value: 'vertical', label: t('Vertical') },
]);

/** `way`: where the chosen direction points. */
const WAY = `const vec2 WAYS[4] = vec2[](vec2(1.0, 0.0), vec2(-1.0, 0.0), vec2(0.0, 1.0), vec2(0.0, -1.0));
      vec2 way = WAYS[int(@direction)];`;

/**
 * Both pages mirror the outgoing picture at the fold: a pixel behind it reads from `2 * edge - x`.
 * In `page-turn` at `p` 0.5 the fold is at 0.575, so a pixel at 0.4 shows the page from 0.75 at
 * half brightness, while one at 0.1 would need 1.05, past the page, and shows `b`. The peel's
 * slanted `x` runs up to 1.3, hence `1.3 * p`.
 */
export const PAGE_PEEL_TRANSITIONS: readonly TransitionDef[] = [
  defineVideoTransition({
    id: 'page-peel',
    name: t('Page Peel'),
    category: markMessage('Page Peel'),
    glsl: `
      float x = uv.x + 0.3 * uv.y, edge = 1.3 * p;
      if (x > edge) return a;
      // The curled strip shows the page's back, darkest at the fold.
      float curl = clamp(6.0 * (edge - x), 0.0, 1.0);
      float behind = 2.0 * edge - x;
      if (behind > 1.0 || curl >= 0.35) return b;
      vec4 back = SAMPLE_A(vec2(behind, uv.y));
      return vec4(back.rgb * (0.45 + curl), back.a);
    `,
  }),
  defineVideoTransition({
    id: 'page-turn',
    name: t('Page Turn'),
    category: markMessage('Page Peel'),
    glsl: `
      float edge = 1.15 * p;
      if (uv.x > edge) {
        // The turning page casts a narrow shadow on what still lies flat.
        float light = softStep(edge, edge + min(0.04, edge), uv.x);
        return vec4(a.rgb * mix(0.65, 1.0, light), a.a);
      }
      float behind = 2.0 * edge - uv.x;
      return behind <= 1.0 ? vec4(SAMPLE_A(vec2(behind, uv.y)).rgb * 0.5, 1.0) : b;
    `,
  }),
];

/**
 * `dot(uv - 0.5, way) + 0.5` measures 0 to 1 along whichever direction is chosen. For `slide`
 * going east at `p` 0.25, pixels left of 0.25 read `b` from 0.75 further right, so its right edge
 * leads. `push` uses the same seam but moves `a` as well. `whip` treats the pictures as
 * neighbours: a tap outside `a` reads `b` one frame back. Its colours are weighted by alpha and
 * divided by the summed alpha, with a floor of 0.0001 against division by zero.
 */
export const SLIDE_TRANSITIONS: readonly TransitionDef[] = [
  defineVideoTransition({
    id: 'slide',
    name: t('Slide'),
    category: markMessage('Slide'),
    params: [directionParam()],
    glsl: `
      ${WAY}
      return dot(uv - 0.5, way) + 0.5 < p ? SAMPLE_B(uv + way * (1.0 - p)) : a;
    `,
  }),
  defineVideoTransition({
    id: 'push',
    name: t('Push'),
    category: markMessage('Slide'),
    params: [directionParam()],
    glsl: `
      ${WAY}
      return dot(uv - 0.5, way) + 0.5 < p ? SAMPLE_B(uv + way * (1.0 - p)) : SAMPLE_A(uv - way * p);
    `,
  }),
  defineVideoTransition({
    id: 'band-slide',
    name: t('Band Slide'),
    category: markMessage('Slide'),
    params: [numberParam('bands', t('Bands'), 6, 1, 64), orientationParam()],
    glsl: `
      bool horizontal = int(@orientation) == 0;
      vec2 place = horizontal ? uv : uv.yx;
      bool forward = mod(floor(place.y * max(1.0, floor(@bands))), 2.0) < 0.5;
      if ((forward ? place.x : 1.0 - place.x) >= p) return a;
      place.x += forward ? 1.0 - p : p - 1.0;
      return SAMPLE_B(horizontal ? place : place.yx);
    `,
  }),
  defineVideoTransition({
    id: 'center-split',
    name: t('Center Split'),
    category: markMessage('Slide'),
    glsl: `
      // The four quarters move apart and are cut off at the frame.
      vec2 q = uv - 0.5, shift = sign(q) * p * 0.5;
      bool gone = uv + shift != clamp(uv + shift, 0.0, 1.0);
      return gone || min(abs(q.x), abs(q.y)) < p * 0.5 ? b : SAMPLE_A(uv - shift);
    `,
  }),
  defineVideoTransition({
    id: 'split',
    name: t('Split'),
    category: markMessage('Slide'),
    params: [orientationParam()],
    glsl: `
      vec2 across = int(@orientation) == 0 ? vec2(1.0, 0.0) : vec2(0.0, 1.0);
      float x = dot(uv - 0.5, across);
      return abs(x) < p * 0.5 ? b : SAMPLE_A(uv - across * (x < 0.0 ? -p : p) * 0.5);
    `,
  }),
  defineVideoTransition({
    id: 'whip',
    name: t('Whip'),
    category: markMessage('Slide'),
    params: [directionParam(), numberParam('blur', t('Motion Blur'), 40, 0, 200)],
    glsl: `
      ${WAY}
      // The camera pans on: both pictures move against the direction, smeared most half way.
      float reach = PIXELS(@blur) / max(1.0, RES.x) * sin(3.14159 * p) * 8.0;
      ${SMEAR}
      vec4 sum = vec4(0.0);
      for (int i = 0; i < 8; i++) {
        vec2 place = uv + way * (p + reach * ((float(i) + smear.x) / 8.0 - 0.5));
        vec4 tap = place == clamp(place, 0.0, 1.0) ? SAMPLE_A(place) : SAMPLE_B(place - way);
        sum += vec4(tap.rgb * tap.a, tap.a);
      }
      return vec4(sum.rgb / max(0.0001, sum.a), sum.a / 8.0);
    `,
  }),
];
