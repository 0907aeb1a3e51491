/*
 * Tests what happens to a clip's picture when effects and masks are added after its motion was
 * set. One clip goes on a test timeline, its stored motion is changed in place, further effects
 * are applied, and the clip is drawn at a fixed time so that single pixels can be read. A drawing
 * takes the clip's effects as they stand at that call, so the tests draw, change the clip and draw
 * again to compare before with after. One compositor is shared by these tests and disposed at the
 * end.
 */
import { afterAll, expect, test } from 'vitest';
import type { Clip, FrameScaling } from '../../src/core/model/clip';
import type { EffectInstance } from '../../src/core/model/effects';
import { addMask } from '../model/attributes/addEffects';
import { applyEffect } from '../model/attributes/applyEffect';
import { storedFixedEffect } from '../model/attributes/clipEffects';
import { animated, newEffect } from '../model/effects/effects';
import { testClip, testTimeline } from '../model/timeline/testTimeline';
import { GpuCompositor } from './compositor';
import { createMask } from './masks/mask';
import { drawn, graph, layer, options, picture } from './testing/graphs';

const compositor = new GpuCompositor(new OffscreenCanvas(16, 16));
afterAll(() => compositor.dispose());

const [WIDTH, HEIGHT] = [160, 90];
/** Frames from the clip's start. */
const TIME = 10;

/**
 * Each key is also a part of the test names. The clip is drawn at frame 10, between the keys at 0
 * and 20, so "moving" is tested on interpolated values and not on a key itself.
 */
const MOTIONS: Record<string, EffectInstance['params']> = {
  'three times as large, in a corner': { scale: 300, position: [0.9, 0.8] },
  'smaller, beside the middle': { scale: 70, position: [0.45, 0.6] },
  turned: { scale: 130, rotation: 30 },
  'on its side': { scale: 150, rotation: 90 },
  moving: { position: animated([0, [0.4, 0.4]], [20, [0.7, 0.6]]), scale: animated([0, 100], [20, 200]) },
};
const SCALINGS: (FrameScaling | undefined)[] = [undefined, 'fill-frame', 'none', 'fit-blur'];

/** A clip that was moved before anything else was done with it. */
function movedClip(params: EffectInstance['params'], frameScaling?: FrameScaling) {
  // The id 'a' is what applyEffect is given below to find this clip, so the two must agree.
  const context = testTimeline({ V1: [testClip(0, 100, { id: 'a', frameScaling })] });
  const clip = context.sequence.videoTracks[0]!.clips[0]!;
  // Writes into the params of the stored motion, so settings that aren't named in params keep
  // their values.
  Object.assign(storedFixedEffect(clip, 'motion').params, params);
  // Replaces whatever params the new effect got with the defaults and the given values. The effect
  // is looked up by its id and the first match wins, so an id should be applied only once to a
  // clip.
  const apply = (id: string, values: EffectInstance['params'] = {}) => {
    applyEffect(context, id, ['a']);
    return Object.assign(clip.effects.find(({ effectId }) => effectId === id)!, { params: { ...newEffect(id).params, ...values } });
  };
  return { context, clip, apply };
}

const shown = ({ effects, frameScaling }: Clip, source: ReturnType<typeof picture>) =>
  drawn(compositor, graph(WIDTH, HEIGHT, [layer('a', { effects: [...effects], placement: frameScaling, clipTime: TIME })]), options({ a: source }));

/** Its red and green tell each of its places. */
const places = picture(240, 180, (x, y) => [x, y, 200, 255]);

test('a crop cuts a picture that was made small and put into a corner', () => {
  const { clip, apply } = movedClip({ scale: 50, position: [0.25, 0.25] });
  apply('crop', { left: 50 });
  const at = shown(clip, picture(WIDTH, HEIGHT, () => [255, 255, 255, 255]));
  // At half size the picture is 80 × 45 around (40, 22.5), so it covers x from 0 to 80. The crop
  // takes its left half, which leaves 40 to 80: 10 and 35 are cut, 45 and 75 are seen, 90 is
  // beside the picture.
  expect([10, 35, 45, 75, 90].map((x) => at(x, 20)[0])).toEqual([0, 0, 255, 255, 0]);
});

test.each([100, 150])('a blurred picture is cropped sharply, and stays as blurred: at %i %', (scale) => {
  const { clip, apply } = movedClip({ scale });
  // The darker stripes are 60 and not black, so a red of 0 can only come from the crop.
  const striped = picture(WIDTH, HEIGHT, (x) => (x % 40 < 20 ? [255, 255, 255, 255] : [60, 60, 60, 255]));
  apply('gaussian-blur', { blurriness: 12 });
  // Starts 15 pixels to the right of the cut at x = 80, where the crop mustn't change the blur.
  const row = Array.from({ length: 30 }, (_, i) => 95 + i);
  const reds = () => {
    const at = shown(clip, striped);
    return row.map((x) => at(x, 45)[0]!);
  };
  const before = reds();
  apply('crop', { left: 50 });
  // A precision of -1 allows a difference below 5.
  expect(reds()).toEqual(before.map((red) => expect.closeTo(red, -1)));
  const at = shown(clip, striped);
  // The middle stays at x = 80 at both scales. Had the crop's edge been blurred too, something
  // would still be seen at 78.
  expect([at(78, 45)[0], at(81, 45)[0]! > 60]).toEqual([0, true]);
});

test.each(SCALINGS)('a picture that was put into a corner is mirrored there: %s', (scaling) => {
  const { clip, apply } = movedClip({ scale: 50, position: [0.25, 0.25] }, scaling);
  // The picture's middle is at x = 40, so a flip about it swaps the pixels 25 and 54, and 35 and
  // 44.
  const row = [25, 35, 44, 54];
  const reds = () => {
    const at = shown(clip, places);
    return row.map((x) => at(x, 20)[0]!);
  };
  const before = reds();
  apply('horizontal-flip');
  expect(reds()).toEqual(before.toReversed().map((red) => expect.closeTo(red, -1)));
  // Without a clear slope along the row the reversed reds would match even if nothing was
  // mirrored.
  expect(before[3]! - before[0]!).toBeGreaterThan(50);
});

const CASES = Object.keys(MOTIONS).flatMap((motion) => SCALINGS.map((scaling) => [motion, scaling] as const));

test.each(CASES)('a first mask lies in the middle of what is seen, and changes nothing inside: %s, %s', (motion, scaling) => {
  const soft = picture(240, 180, (x, y) => [128 + 100 * Math.sin(x / 12), 128 + 100 * Math.cos(y / 10), 128, 255]);
  for (const [id, params] of [['invert-video', {}], ['gaussian-blur', { blurriness: 6 }]] as const) {
    for (const kind of ['rectangle', 'ellipse'] as const) {
      const { context, clip, apply } = movedClip(MOTIONS[motion]!, scaling);
      // Three drawings are needed, in this order: without the effect, with it everywhere, and with
      // it masked. Each must be taken before the clip is changed further.
      const plain = shown(clip, soft);
      const effect = apply(id, params);
      const whole = shown(clip, soft);
      addMask(context, clip, effect, { ...createMask(kind), feather: 0 }, TIME);
      const masked = shown(clip, soft);
      // A sum of differences and a count of pixels, for either side of the mask's border.
      const [inside, outside] = [[0, 0], [0, 0]];
      for (let x = 2; x < WIDTH; x += 3) {
        for (let y = 2; y < HEIGHT; y += 3) {
          // From the middle, in the height of the frame.
          const distance = Math.hypot((x + 0.5 - WIDTH / 2) / HEIGHT, (y + 0.5 - HEIGHT / 2) / HEIGHT);
          // The border of the mask lies somewhere between 0.14 and 0.4 of the frame's height from
          // the middle. Pixels in that ring are left out.
          const expected = distance < 0.14 ? whole : distance > 0.4 ? plain : undefined;
          if (!expected) continue;
          const sum = distance < 0.14 ? inside : outside;
          sum[0]! += Math.max(...masked(x, y).map((value, k) => Math.abs(value - expected(x, y)[k]!)));
          sum[1]!++;
        }
      }
      // The means are rounded first, so the limits allow less than 4.5 inside and less than 1.5
      // outside. A side without pixels gives NaN, which fails both comparisons.
      const [within, without] = [inside, outside].map(([sum, count]) => Math.round(sum! / count!));
      expect([id, kind, within! < 5, without! < 2], `${within} ${without}`).toEqual([id, kind, true, true]);
    }
  }
});

test.each(CASES)('a face that is hidden after its picture was moved stays so wherever that goes: %s, %s', (motion, scaling) => {
  const { context, clip, apply } = movedClip(MOTIONS[motion]!, scaling);
  // The colour in the middle of the frame tells which place of the picture lies there, and the
  // face is painted at that place. A blue of 200 shows that it is the picture and not what is
  // behind it.
  const [across = 0, down = 0, isPicture] = shown(clip, places)(WIDTH / 2, HEIGHT / 2);
  expect(isPicture).toBe(200);
  const face = picture(240, 180, (x, y) => (Math.hypot(x - across, y - down) < 5 ? [255, 0, 0, 255] : [90, 90, 90, 255]));
  // Only the face has much more red than green, and black-and-white takes that difference away.
  const isSeen = () => {
    const at = shown(clip, face);
    return Array.from({ length: WIDTH * HEIGHT }, (_, i) => at(i % WIDTH, Math.floor(i / WIDTH))).some(([red, green]) => red! > green! + 60);
  };
  const effect = apply('black-and-white');
  addMask(context, clip, effect, { ...createMask('ellipse'), feather: 0 }, TIME);
  expect(isSeen()).toBe(false);
  for (const params of Object.values(MOTIONS)) {
    // The defaults come before the new params, or a rotation from one motion would remain in the
    // next.
    Object.assign(storedFixedEffect(clip, 'motion').params, newEffect('motion').params, params);
    const hidden = isSeen();
    effect.enabled = false;
    const there = isSeen();
    // The same effect serves the next motion, so it has to be on again.
    effect.enabled = true;
    expect([hidden, there && 'there']).toEqual([false, there && 'there']);
  }
});
