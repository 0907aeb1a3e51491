/*
 * Moves pictures, or parts of them, across the frame, and folds pages over. For a pixel, an entry
 * decides which picture is visible there and from which place it is read; to move a picture one
 * way, it is read from the opposite way. Progress and settings are taken once per joint, before
 * the pixels.
 */
import { clamp01, mix, smoothstep } from '../../../../src/core/color/shaderMath';
import type { Join, Joint, Transitions } from './joint';
import { Blend, count, recolored, sample, smearIn } from './joint';

/** Where the chosen direction points: to the right, to the left, down, up. */
const WAYS = [[1, 0], [-1, 0], [0, 1], [0, -1]] as const;
/**
 * A direction outside the list counts as the first one, to the right.
 */
const wayIn = ({ number }: Joint) => WAYS[number('direction')] ?? WAYS[0];

/** The incoming picture slides in, over the outgoing one or with it. */
const slide = (isPushing: boolean) => (joint: Joint): Join => {
  const { progress, from, to } = joint;
  const [x, y] = wayIn(joint);
  const rest = 1 - progress;
  return (outgoing, _incoming, u, v) => {
    // The left side is the place along the direction: `u` for right, `1 - u` for left. At progress
    // 0.25 to the right, the place 0.1 reads the incoming picture at 0.85, so its right edge
    // leads.
    if ((u - 0.5) * x + (v - 0.5) * y + 0.5 < progress) return sample(to, u + rest * x, v + rest * y);
    return isPushing ? sample(from, u - progress * x, v - progress * y) : outgoing;
  };
};

/** Slides and turned pages. */
export const SLIDES = {
  'page-peel': ({ progress, from }) => {
    // The slanted `x` below is at most 1.3, in the corner at the bottom right, so the fold has
    // passed the whole frame at progress 1.
    const edge = 1.3 * progress;
    return (outgoing, incoming, u, v) => {
      const x = u + 0.3 * v;
      if (x > edge) return outgoing;
      // The curled strip shows the page's back, darkest at the fold.
      const curl = clamp01(6 * (edge - x));
      // Mirrors the place at the fold: with the edge at 0.5, 0.45 reads 0.55.
      const behind = 2 * edge - x;
      // The curl reaches 0.35 about 0.058 behind the fold. Up to there the brightness rises from
      // 0.45 to 0.8, and beyond it the incoming picture lies open.
      if (behind > 1 || curl >= 0.35) return incoming;
      return recolored(sample(from, behind, v), (value) => value * (0.45 + curl));
    };
  },
  'page-turn': ({ progress, from }) => {
    const edge = 1.15 * progress;
    // The shadow's width grows along with the edge up to 0.04, so there is no strip of shadow
    // before the page starts to turn.
    const shadow = edge + Math.min(0.04, edge);
    return (outgoing, incoming, u, v) => {
      if (u > edge) {
        const light = mix(0.65, 1, smoothstep(edge, shadow, u));
        return recolored(outgoing, (value) => value * light);
      }
      const behind = 2 * edge - u;
      // Past the outer border of the turned page. From an edge above 1 on, which is a progress of
      // about 0.87, this holds across the whole frame.
      if (behind > 1) return incoming;
      const [red, green, blue] = sample(from, behind, v);
      // Alpha is 1 even where the picture is transparent: the back of the page hides what lies
      // under it.
      return [red / 2, green / 2, blue / 2, 1];
    };
  },
  push: slide(true),
  slide: slide(false),
  'band-slide': ({ progress, to, number }) => {
    const bands = count(number('bands'));
    const isLevel = number('orientation') === 0;
    return (outgoing, _incoming, u, v) => {
      const [along, across] = isLevel ? [u, v] : [v, u];
      const isForward = Math.floor(across * bands) % 2 === 0;
      if ((isForward ? along : 1 - along) >= progress) return outgoing;
      // Even bands come from the start and odd ones from the end. At progress 0.25, place 0.1
      // reads 0.85 in an even band, and place 0.9 reads 0.15 in an odd one.
      const moved = along + (isForward ? 1 - progress : progress - 1);
      return isLevel ? sample(to, moved, across) : sample(to, across, moved);
    };
  },
  'center-split': ({ progress, from }) => {
    const isOutside = (place: number) => place < 0 || place > 1;
    return (_outgoing, incoming, u, v) => {
      // The four quarters move apart and are cut off at the frame.
      const [x, y] = [Math.sign(u - 0.5) * progress / 2, Math.sign(v - 0.5) * progress / 2];
      const isGone = isOutside(u + x) || isOutside(v + y);
      // The smaller distance counts, so the gap has the shape of a cross, as wide as the progress.
      if (isGone || Math.min(Math.abs(u - 0.5), Math.abs(v - 0.5)) < progress / 2) return incoming;
      return sample(from, u - x, v - y);
    };
  },
  split: ({ progress, from, number }) => {
    const [x, y] = number('orientation') === 0 ? [1, 0] : [0, 1];
    return (_outgoing, incoming, u, v) => {
      const side = (u - 0.5) * x + (v - 0.5) * y;
      if (Math.abs(side) < progress / 2) return incoming;
      // Each half is read nearer to the middle and so moves outwards: at progress 0.4, the place
      // 0.2 reads 0.4.
      const shift = (side < 0 ? progress : -progress) / 2;
      return sample(from, u + shift * x, v + shift * y);
    };
  },
  whip: (joint) => {
    const { progress, from, to, number, scale } = joint;
    const [x, y] = wayIn(joint);
    // The length of the blur, 0 at both ends. Half way, blur 20 at width 1600 and scale 1 gives
    // 0.1.
    const reach = number('blur') * scale / from.width * Math.sin(Math.PI * progress) * 8;
    const smear = smearIn(joint);
    const blend = new Blend();
    return (_outgoing, _incoming, u, v) => {
      const [between] = smear(u, v);
      for (let tap = 0; tap < 8; tap++) {
        const moved = progress + reach * ((tap + between) / 8 - 0.5);
        const [across, down] = [u + x * moved, v + y * moved];
        // The incoming picture continues where the outgoing one ends. To the right, place 0.8
        // moved by 0.5 is 1.3 and reads the incoming picture at 0.3. Deciding this per tap lets
        // the blur run across the border between them.
        if (across >= 0 && across <= 1 && down >= 0 && down <= 1) blend.add(from, across, down);
        else blend.add(to, across - x, down - y);
      }
      return blend.take();
    };
  },
} satisfies Transitions;
