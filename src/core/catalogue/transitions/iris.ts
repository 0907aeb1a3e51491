/*
 * Builds transitions that open the incoming picture from a movable centre. `abs` folds `q` into
 * one quadrant before the distance is taken, so a shape is written for a quarter and mirrored into
 * the rest.
 */
import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { TransitionDef } from '../../model/transitions';
import { centerParam, defineVideoTransition, EDGE, FROM_CENTER } from './common';

/** `distance` is GLSL: how far `q` lies outside the opening, in picture heights. */
const iris = (id: string, name: string, distance: string): TransitionDef => defineVideoTransition({
  id,
  name,
  category: markMessage('Iris'),
  params: [centerParam()],
  glsl: `
      ${FROM_CENTER}
      q = abs(q);
      float arm = 1.2 * p;
      float d = ${distance};
      ${EDGE}
    `,
});

/**
 * An expression may use `q`, `arm` and `p`. In the cross, `min` joins two bars: at `p` 0.5 `arm`
 * is 0.6, so each reaches 0.6 along its length and 0.18 across.
 */
export const IRIS_TRANSITIONS: readonly TransitionDef[] = [
  iris('iris-round', t('Iris Round'), 'length(q) - 1.5 * p'),
  iris('iris-box', t('Iris Box'), 'max(q.x, q.y) - arm'),
  iris('iris-cross', t('Iris Cross'), 'min(max(q.x - arm, q.y - 0.3 * arm), max(q.x - 0.3 * arm, q.y - arm))'),
  iris('iris-diamond', t('Iris Diamond'), 'q.x + q.y - 1.4 * p'),
];
