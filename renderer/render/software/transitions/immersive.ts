/*
 * Joins two pictures by zooms, colour leaks, rays, blocks and blurs, several of which read across
 * the left and right border as if the picture were a closed ring. An entry first works out what
 * stays the same for the whole picture, such as strengths, centres and patterns, and returns a
 * function that makes one pixel. Several strengths follow a curve that is 0 at both ends of the
 * transition, so that it starts and finishes with undistorted pictures. The blurs keep one `Blend`
 * for the whole picture and must empty it with `take` before the next pixel.
 */
import { clamp01, fraction, smoothstep } from '../../../../src/core/color/shaderMath';
import { cloudsAt, hash12 } from '../noise';
import { mapPixels } from '../raster';
import type { Joint, Transitions } from './joint';
import { Blend, count, faded, recolored, sample, smearIn } from './joint';

/** How long a row's circle of latitude is: 1 at the equator, 0 at the poles. */
const latitudeWidth = (v: number) => Math.cos((v - 0.5) * Math.PI);

/** A pattern without a seam that widens towards the poles. */
const cloudsIn = ({ from: { height }, number, scale }: Joint, offset = 0) => {
  // Dividing by `scale` as well keeps the pattern alike at reduced sizes: height 1000 with setting
  // 100 and scale 1 gives 10, and so does height 500 with scale 0.5.
  const size = height / (Math.max(1, number('scale')) * scale);
  return (u: number, v: number) =>
    cloudsAt(u * 2 * Math.PI * Math.max(0.05, latitudeWidth(v)) * size + offset, v * Math.PI * size + offset, 3);
};

/** The zoom, and those for 360° pictures: what leaves at one side comes in at the other. */
export const IMMERSIVE = {
  'cross-zoom': (joint) => {
    const { progress, share, numbers, from, to } = joint;
    // 0 at both ends and 1 half way, just where `shown` switches, so the change falls into the
    // strongest blur.
    const near = 1 - Math.abs(2 * progress - 1);
    const strength = near * share('strength');
    const [x = 0.5, y = 0.5] = numbers('center');
    const shown = progress < 0.5 ? from : to;
    const smear = smearIn(joint);
    const blend = new Blend();
    return (_outgoing, _incoming, u, v) => {
      // Reads nearer to the centre as `way` grows, which enlarges the picture. With strength 1,
      // way 1 and centre 0.5, the place 1 reads 0.75.
      const add = (way: number) => blend.add(shown, (u - x) / (1 + strength * way) + x, (v - y) / (1 + strength * way) + y);
      add(1);
      // Has to come before the taps below: `take` empties the sums, or this reading would count in
      // the smear, too.
      const sharp = blend.take();
      const [between] = smear(u, v);
      for (let tap = 0; tap < 6; tap++) add((tap + between) / 6);
      return faded(sharp, blend.take(), near);
    };
  },
  'vr-chroma-leaks': ({ progress, share, from, to }) => {
    // At most a twentieth of the width, reached half way. Red and blue move by it in opposite
    // directions, while green and alpha stay in place.
    const leak = share('leak') * Math.sin(Math.PI * progress) * 0.05;
    return (a, b, u, v) => {
      const [right, left] = [fraction(u + leak), fraction(u - leak)];
      return faded(
        [sample(from, right, v)[0], a[1], sample(from, left, v)[2], a[3]],
        [sample(to, left, v)[0], b[1], sample(to, right, v)[2], b[3]], progress,
      );
    };
  },
  'vr-gradient-wipe': (joint) => {
    const clouds = cloudsIn(joint);
    // The minimum keeps the two limits of `smoothstep` apart when the softness is 0.
    const soft = Math.max(0.001, joint.share('softness'));
    return (a, b, u, v) => {
      const cloud = clouds(u, v);
      return faded(a, b, smoothstep(cloud - soft, cloud + soft, joint.progress));
    };
  },
  'vr-iris-wipe': ({ progress, share, numbers }) => {
    const [x = 0.5, y = 0.5] = numbers('center');
    const soft = Math.max(0.001, share('feather'));
    return (a, b, u, v) => {
      // The angle on the sphere between this place and the centre, 1 for its opposite.
      const turn = Math.cos((v - y) * Math.PI) * Math.cos((u - x) * 2 * Math.PI);
      // The incoming picture comes first because small angles belong to it. With the centre at
      // 0.5, 0.5, the place 0.75, 0.5 has turn 0 and so 0.5: it is half joined at progress 0.5.
      return faded(b, a, smoothstep(progress - soft, progress + soft, Math.acos(turn) / Math.PI));
    };
  },
  'vr-light-leaks': (joint) => {
    const { progress, share, numbers } = joint;
    const clouds = cloudsIn(joint, 4 * progress);
    const strength = Math.sin(Math.PI * progress) * share('intensity') * 2;
    const color = numbers('leakColor');
    return (a, b, u, v) => {
      // Squaring dims the weak parts of the pattern more than the strong ones, which leaves
      // separate patches of light.
      const glow = clouds(u, v) ** 2 * strength;
      return recolored(faded(a, b, progress), (value, k) => clamp01(value + color[k]! * glow));
    };
  },
  'vr-light-rays': ({ progress, share, number, numbers }) => {
    const [x = 0.5, y = 0.5] = numbers('center');
    const rays = count(number('rays'));
    const strength = Math.sin(Math.PI * progress) * share('intensity') * 1.5;
    return (a, b, u, v) => {
      // The number of rays is whole, so the sine has the same value on both sides of the jump that
      // `atan2` makes from π to -π.
      const ray = 0.5 + 0.5 * Math.sin(Math.atan2(v - y, u - x) * rays);
      // The glow ends 0.625 from the centre, where 1.6 times the distance reaches 1.
      const glow = ray * (1 - clamp01(1.6 * Math.hypot(u - x, v - y))) * strength;
      return recolored(faded(a, b, progress), (value) => clamp01(value + glow));
    };
  },
  'vr-mobius-zoom': ({ progress, share, numbers, from, to }) => {
    const [x = 0.5, y = 0.5] = numbers('center');
    // With strength 1 this is 2 half way: the outgoing picture is read at half the distance from
    // the centre and looks twice as large, the incoming one at twice the distance and looks half
    // as large.
    const zoom = 1 + Math.sin(Math.PI * progress) * share('strength');
    const arrived = smoothstep(0.35, 0.65, progress);
    return (_outgoing, _incoming, u, v) => faded(
      sample(from, fraction((u - x) / zoom + x), (v - y) / zoom + y), sample(to, (u - x) * zoom + x, (v - y) * zoom + y), arrived,
    );
  },
  'vr-random-blocks': ({ progress, number }) => {
    const [columns, rows, seed] = [count(number('width')), count(number('height')), number('seed')];
    return (a, b, u, v) => {
      // Fewer and wider blocks towards the poles, all of a row alike.
      const row = Math.floor(v * rows);
      // Measured at the row's middle, so that the width can't change within a row. With 10 columns
      // and 4 rows, the top row gets about 3.8 blocks.
      const blocks = columns * Math.max(0.05, latitudeWidth((row + 0.5) / rows));
      // The hash takes the block and the seed but not the progress, so a block that has changed
      // stays changed.
      return hash12(Math.floor(u * blocks) + seed, row + seed) < progress ? b : a;
    };
  },
  'vr-spherical-blur': (joint) => {
    const { progress, number, scale, from, to } = joint;
    const spacing = Math.sin(Math.PI * progress) * number('blurriness') * scale / 4;
    const smear = smearIn(joint);
    const blend = new Blend();
    // One blur of both pictures together.
    const { data } = to;
    // Made once before the pixels are drawn, so the 45 taps of a pixel read one picture instead of
    // two. Both must have the same size, since `at` points into the data of both.
    const joined = mapPixels(from, (r, g, b, a, _u, _v, at) =>
      faded([r, g, b, a], [data[at]!, data[at + 1]!, data[at + 2]!, data[at + 3]!], progress));
    return (_outgoing, _incoming, u, v) => {
      const [right, down] = smear(u, v);
      // Steps widen towards the poles, where a row stands for a shorter circle. The limit of 0.15
      // keeps them below seven times the normal width.
      const [stepX, stepY] = [spacing / from.width / Math.max(0.15, latitudeWidth(v)), spacing / from.height];
      for (let row = -2; row <= 2; row++) {
        for (let column = -4; column <= 4; column++) {
          blend.add(joined, fraction(u + (column + right - 0.5) * stepX), v + (row + down - 0.5) * stepY);
        }
      }
      return blend.take();
    };
  },
} satisfies Transitions;
