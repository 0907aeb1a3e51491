/*
 * Blends two pictures pixel by pixel. Each entry takes the joint's progress once and gives a
 * function that is then called for the pixels.
 */
import { tabulated } from '../../../../src/core/color/curves';
import { clamp01, mix } from '../../../../src/core/color/shaderMath';
import type { Join, Joint, Transitions } from './joint';
import { faded, recolored } from './joint';

/** Through one colour, where the pictures change places half way. */
const dip = (color: number) => ({ progress }: Joint): Join => {
  // Rises from 0 to 1 at half way and falls back: progress 0.25 gives 0.5. At 0.5 the colour
  // covers both pictures, which hides the change.
  const share = 1 - Math.abs(2 * progress - 1);
  return (outgoing, incoming) => recolored(progress < 0.5 ? outgoing : incoming, (value) => mix(value, color, share));
};

export const DISSOLVES = {
  'cross-dissolve': ({ progress }) => (a, b) => faded(a, b, progress),
  'additive-dissolve': ({ progress: p }) => (a, b) =>
    recolored(faded(a, b, p), (value, k) => clamp01(value + 2 * a[k] * b[k] * p * (1 - p))),
  'film-dissolve': ({ progress }) => {
    // Tables made once per joint spare two powers per colour value. The mix happens between them,
    // on the raised values.
    const [toLight, toSignal] = [tabulated((value) => value ** 2.2), tabulated((value) => value ** (1 / 2.2))];
    return (a, b) => recolored(faded(recolored(a, toLight), recolored(b, toLight), progress), toSignal);
  },
  'dip-to-black': dip(0),
  'dip-to-white': dip(1),
  'non-additive-dissolve': ({ progress, luma }) => (a, b) =>
    faded(faded(a, b, progress), luma(b[0], b[1], b[2]) > 1 - progress ? b : a, 0.75),
} satisfies Transitions;
