/*
 * Builds the dissolves, each a GLSL body that mixes the outgoing `a` and the incoming `b` by the
 * progress `p`. Most of the mixing goes through `faded`, which pastes its arguments in as text, so
 * intermediate colours are first declared as variables.
 */
import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { TransitionDef } from '../../model/transitions';
import { faded } from '../shaderText';
import { defineVideoTransition } from './common';

const dissolve = (id: string, name: string, glsl: string, note?: string): TransitionDef => defineVideoTransition({
  id,
  name,
  category: markMessage('Dissolve'),
  supportsBorder: false,
  glsl,
  ...(note && { note }),
});

/** Darkest or brightest half way, where the pictures change places. */
const DIP = `
      float dip = 1.0 - abs(2.0 * p - 1.0);
      vec4 shown = p < 0.5 ? a : b;`;

/**
 * The additive extra is 0 at both ends and half of a * b in the middle: two greys of 0.5 give
 * 0.625. A dip is half dark or bright at p = 0.25 and complete at 0.5, which hides the switch.
 * Film turns black to white into about 0.73 half way, not 0.5.
 */
export const DISSOLVE_TRANSITIONS: readonly TransitionDef[] = [
  dissolve('additive-dissolve', t('Additive Dissolve'), `
      vec4 o = ${faded('a', 'b', 'p')};
      return vec4(clamp(o.rgb + 2.0 * a.rgb * b.rgb * p * (1.0 - p), 0.0, 1.0), o.a);
    `),
  dissolve('cross-dissolve', t('Cross Dissolve'), `
      return ${faded('a', 'b', 'p')};
    `),
  dissolve('dip-to-black', t('Dip to Black'), `${DIP}
      return vec4(shown.rgb * (1.0 - dip), shown.a);
    `),
  dissolve('dip-to-white', t('Dip to White'), `${DIP}
      return vec4(mix(shown.rgb, vec3(1.0), dip), shown.a);
    `),
  dissolve('film-dissolve', t('Film Dissolve'), `
      vec4 from = vec4(safePow(a.rgb, 2.2), a.a), to = vec4(safePow(b.rgb, 2.2), b.a);
      vec4 light = ${faded('from', 'to', 'p')};
      return vec4(safePow(light.rgb, 1.0 / 2.2), light.a);
    `, t('Blends in linear light, which is what makes a film dissolve hold its midtones.')),
  dissolve('non-additive-dissolve', t('Non-Additive Dissolve'), `
      vec4 brighter = luma(b.rgb) > 1.0 - p ? b : a;
      vec4 both = ${faded('a', 'b', 'p')};
      return ${faded('both', 'brighter', '0.75')};
    `),
];
