import type { Distance } from './edge';
import { edged } from './edge';
import type { Joint, Transitions } from './joint';
import { fromCenter } from './joint';

/** Opens from the centre. `distance`: how far a place lies outside the opening, which has its shape in every quarter. */
const iris = (distance: (x: number, y: number, progress: number) => number) => edged((joint: Joint): Distance => {
  const from = fromCenter(joint);
  return (u, v) => {
    const [x, y] = from(u, v);
    return distance(Math.abs(x), Math.abs(y), joint.progress);
  };
});

export const IRISES = {
  'iris-round': iris((x, y, progress) => Math.sqrt(x * x + y * y) - 1.5 * progress),
  'iris-box': iris((x, y, progress) => Math.max(x, y) - 1.2 * progress),
  'iris-cross': iris((x, y, progress) => {
    const arm = 1.2 * progress;
    return Math.min(Math.max(x - arm, y - 0.3 * arm), Math.max(x - 0.3 * arm, y - arm));
  }),
  'iris-diamond': iris((x, y, progress) => x + y - 1.4 * progress),
} satisfies Transitions;
