import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import { CLOCK } from '../../../src/core/catalogue/transitions/wipe';
import { tabulated } from '../../../src/core/color/curves';
import { clamp01, fraction, mix } from '../../../src/core/color/shaderMath';
import type { StoredParam } from '../../../src/core/model/animation';
import { aspectOf } from '../layout';
import type { Luma, Settings } from './measures';
import { settingsAt } from './measures';
import type { Raster, Rgba } from './raster';
import { bilinearSample, mapPixels } from './raster';

/** Two pictures being joined. */
interface Joint extends Settings {
  from: Raster;
  to: Raster;
  /** 0 to 1. */
  progress: number;
  aspect: number;
  luma: Luma;
}

/** The pixel at a place, from the outgoing and the incoming one there. */
type Join = (outgoing: Rgba, incoming: Rgba, u: number, v: number) => Rgba;

/** The incoming picture shows where it is told to, with hard edges. */
const wipe = (isIncoming: (u: number, v: number) => boolean): Join =>
  (outgoing, incoming, u, v) => (isIncoming(u, v) ? incoming : outgoing);

/** Colours count by their alpha: a picture fades into nothing without darkening. */
function faded(from: Rgba, to: Rgba, share: number): Rgba {
  const alpha = mix(from[3], to[3], share);
  const weight = to[3] * share / Math.max(1e-4, alpha);
  return [mix(from[0], to[0], weight), mix(from[1], to[1], weight), mix(from[2], to[2], weight), alpha];
}

const recolored = ([r, g, b, a]: Rgba, change: (value: number, k: 0 | 1 | 2) => number): Rgba =>
  [change(r, 0), change(g, 1), change(b, 2), a];

/** Through one colour, where the pictures change places half way. */
const dip = (color: number) => ({ progress }: Joint): Join => {
  const share = 1 - Math.abs(2 * progress - 1);
  return (outgoing, incoming) => recolored(progress < 0.5 ? outgoing : incoming, (value) => mix(value, color, share));
};

function wipeAt(degrees: number, progress: number): Join {
  const angle = degrees * Math.PI / 180;
  const [x, y] = [Math.sin(angle), -Math.cos(angle)];
  const reach = Math.abs(x) + Math.abs(y);
  return wipe((u, v) => (u - 0.5) * x + (v - 0.5) * y < (progress - 0.5) * reach);
}

const count = (value: number) => Math.max(1, Math.floor(value));

/** From the centre to a place, in picture heights. */
const fromCenter = ({ aspect, numbers }: Joint) => {
  const [x = 0.5, y = 0.5] = numbers('center');
  return (u: number, v: number) => [(u - x) * aspect, v - y] as const;
};

/** Opens from the centre: `reach` is how far a place lies from it, in the shape of the opening. */
const iris = (reach: (x: number, y: number) => number, most: number) => (joint: Joint): Join => {
  const from = fromCenter(joint);
  return wipe((u, v) => reach(...from(u, v)) < most * joint.progress);
};

/** Where the chosen direction points: to the right, to the left, down, up. */
const WAYS = [[1, 0], [-1, 0], [0, 1], [0, -1]] as const;

/** The incoming picture slides in, over the outgoing one or with it. */
const slide = (isPushing: boolean) => ({ progress, from, to, number }: Joint): Join => {
  const [x, y] = WAYS[number('direction')] ?? WAYS[0];
  const rest = 1 - progress;
  return (outgoing, _incoming, u, v) => {
    if ((u - 0.5) * x + (v - 0.5) * y + 0.5 < progress) return bilinearSample(to, u + rest * x, v + rest * y);
    return isPushing ? bilinearSample(from, u - progress * x, v - progress * y) : outgoing;
  };
};

/** With hard edges and without borders; otherwise twins of the shaders. */
const SOFTWARE_TRANSITIONS: Record<string, (joint: Joint) => Join> = {
  'cross-dissolve': ({ progress }) => (a, b) => faded(a, b, progress),
  'additive-dissolve': ({ progress: p }) => (a, b) =>
    recolored(faded(a, b, p), (value, k) => clamp01(value + 2 * a[k] * b[k] * p * (1 - p))),
  'film-dissolve': ({ progress }) => {
    const [toLight, toSignal] = [tabulated((value) => value ** 2.2), tabulated((value) => value ** (1 / 2.2))];
    return (a, b) => recolored(faded(recolored(a, toLight), recolored(b, toLight), progress), toSignal);
  },
  'dip-to-black': dip(0),
  'dip-to-white': dip(1),
  'non-additive-dissolve': ({ progress, luma }) => (a, b) =>
    faded(faded(a, b, progress), luma(b[0], b[1], b[2]) > 1 - progress ? b : a, 0.75),
  wipe: ({ progress, number }) => wipeAt(number('angle'), progress),
  'barn-doors': ({ progress, number }) => {
    const isUpright = number('orientation') === 0;
    return wipe((u, v) => Math.abs((isUpright ? u : v) - 0.5) < progress / 2);
  },
  'iris-round': iris(Math.hypot, 1.5),
  'iris-box': iris((x, y) => Math.max(Math.abs(x), Math.abs(y)), 1.2),
  'iris-diamond': iris((x, y) => Math.abs(x) + Math.abs(y), 1.4),
  push: slide(true),
  slide: slide(false),
  split: ({ progress, from, number }) => {
    const [x, y] = number('orientation') === 0 ? [1, 0] : [0, 1];
    return (_a, b, u, v) => {
      const side = (u - 0.5) * x + (v - 0.5) * y;
      if (Math.abs(side) < progress / 2) return b;
      const shift = (side < 0 ? progress : -progress) / 2;
      return bilinearSample(from, u + shift * x, v + shift * y);
    };
  },
  checkerboard: ({ progress, number }) => {
    const [columns, rows] = [count(number('columns')), count(number('rows'))];
    return wipe((u, v) => {
      const isOdd = (Math.floor(u * columns) + Math.floor(v * rows)) % 2;
      return Math.max(fraction(u * columns), fraction(v * rows)) < clamp01(2 * progress - isOdd);
    });
  },
  'random-blocks': ({ progress, number }) => {
    const [columns, rows] = [count(number('width')), count(number('height'))];
    return wipe((u, v) => {
      const seed = 127.1 * Math.floor(u * columns) + 311.7 * Math.floor(v * rows);
      return fraction(Math.abs(Math.sin(seed) * 43758.5453)) < progress;
    });
  },
  'venetian-blinds': ({ progress, number }) => {
    const [bands, isLevel] = [count(number('bands')), number('orientation') === 0];
    return wipe((u, v) => fraction((isLevel ? v : u) * bands) < progress);
  },
  'clock-wipe': (joint) => {
    const from = fromCenter(joint);
    const along = ([x, y]: readonly [number, number], [across, down]: readonly [number, number]) => across * x + down * y;
    return wipe((u, v) => {
      const place = from(u, v);
      return fraction(Math.atan2(along(CLOCK.quarter, place), along(CLOCK.start, place)) / (2 * Math.PI)) < joint.progress;
    });
  },
  'cross-zoom': ({ progress, share, numbers, from, to }) => {
    const zoom = 1 + (1 - Math.abs(2 * progress - 1)) * share('strength');
    const [x = 0.5, y = 0.5] = numbers('center');
    return (_a, _b, u, v) => bilinearSample(progress < 0.5 ? from : to, (u - x) / zoom + x, (v - y) / zoom + y);
  },
  'band-wipe': ({ progress, number }) => {
    const [bands, isLevel] = [count(number('bands')), number('orientation') === 0];
    return wipe((u, v) => {
      const [across, along] = isLevel ? [u, v] : [v, u];
      return (Math.floor(along * bands) % 2 === 0 ? across : 1 - across) < progress;
    });
  },
};

export const isSoftwareTransition = (id: string): boolean => Object.hasOwn(SOFTWARE_TRANSITIONS, id);

/** Two pictures of one size on their way from the first to the second. What can't be drawn is a cross dissolve. */
export function renderTransitionSoftware(
  outgoing: Raster, incoming: Raster, id: string, progress: number,
  { params = {}, luma }: { params?: Readonly<Record<string, StoredParam>>; luma: Luma },
): Raster {
  const known = isSoftwareTransition(id) ? id : 'cross-dissolve';
  const join = SOFTWARE_TRANSITIONS[known]!({
    ...settingsAt(getTransition(known)!, params, 0),
    from: outgoing, to: incoming, progress: clamp01(progress), aspect: aspectOf(outgoing), luma,
  });
  const { data } = incoming;
  return mapPixels(outgoing, (r, g, b, a, u, v, at) =>
    join([r, g, b, a], [data[at]!, data[at + 1]!, data[at + 2]!, data[at + 3]!], u, v));
}
