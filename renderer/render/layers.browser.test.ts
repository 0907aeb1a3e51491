/*
 * Draws small frame graphs with the real compositor and checks single pixels against values worked
 * out by hand. A test builds layers from named pictures, effects and masks; `draw` turns them into
 * a frame of 32 by 18 pixels and returns a reader for the pixel at x and y, while `drawn` does the
 * same for other sizes and pictures. Much rests on one sum: the red picture of 16 by 16 is fitted
 * as a square of 18, from x 7 up to 25. The compositor is shared, so tests that must start with
 * nothing kept make their own.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { createCaptionStyle } from '../../src/core/model/captions';
import { createClip } from '../../src/core/model/clip';
import type { EffectInstance, Mask } from '../../src/core/model/effects';
import type { FrameLayer, FrameSource, LayerSide, LayerTransition } from '../../src/core/model/frameGraph';
import type { Project } from '../../src/core/model/project';
import type { Transition } from '../../src/core/model/transitions';
import { storedFixedEffect } from '../model/attributes/clipEffects';
import { GpuCompositor } from './compositor';
import { forgetMattePictures, registerMatte, releaseMattes } from './files/mattes';
import { drawn, effect, graph, layer, options, picture, plain } from './testing/graphs';

/**
 * The canvas size here doesn't matter to the tests, whose graphs bring sizes of their own.
 * Whatever the compositor keeps after one draw is still there for the next test.
 */
const compositor = new GpuCompositor(new OffscreenCanvas(16, 16));
afterAll(() => {
  compositor.dispose();
  releaseMattes();
});

const RED = [255, 0, 0, 255];
const BLACK = [0, 0, 0, 255];
const pictures = {
  red: plain(16, 16, [255, 0, 0, 255]),
  green: plain(32, 18, [0, 255, 0, 255]),
  blue: plain(32, 18, [0, 0, 255, 255]),
  grey: plain(32, 18, [128, 128, 128, 255]),
  // Bright lines two pixels high.
  lines: picture(32, 18, (_, y) => (y % 4 < 2 ? [0, 0, 0, 255] : [200, 200, 200, 255])),
  // Left half dark, right half bright.
  halves: picture(32, 18, (x) => (x < 16 ? [40, 40, 40, 255] : [200, 200, 200, 255])),
};
/**
 * `fields` goes into the graph and `how` into the options, so a test can change the pixel shape or
 * the preview scale without building everything itself.
 */
const draw = (layers: FrameLayer[], fields = {}, how = {}) =>
  drawn(compositor, graph(32, 18, layers, fields), options(pictures, how));

/**
 * Compares channel by channel and names both colours when it fails. The usual tolerance of 2 in
 * 255 leaves room for rounding on the graphics card.
 */
const near = (actual: number[], expected: readonly number[], tolerance = 2) =>
  expect(
    actual.every((value, index) => Math.abs(value - (expected[index] ?? 0)) <= tolerance),
    `${actual.join()} ≠ ${expected.join()}`,
  ).toBe(true);

const sized = (itemId: string, width: number, height: number) =>
  ({ itemId, path: itemId, sourceFrame: 0, width, height });

test('pictures of another shape are fitted, fill the frame or keep their size', () => {
  // The height decides: 18 / 16 = 1.125, so the square is 18 wide with bars of 7 on both sides.
  // Column 24 is its last.
  const fitted = draw([layer('red')]);
  expect([fitted(6, 9), fitted(8, 9), fitted(24, 9), fitted(25, 9)]).toEqual([BLACK, RED, RED, BLACK]);
  const filling = draw([layer('red', { placement: 'fill-frame' })]);
  expect([filling(0, 0), filling(31, 17)]).toEqual([RED, RED]);
  // The item's own size counts, not that of the copy which was decoded, and in a reduced preview its share.
  const kept = { placement: 'none', source: sized('red', 20, 20) } as const;
  // At half scale the item's 20 by 20 become 10 by 10 in the middle of the frame: columns 11 to 20
  // and rows 4 to 13. The 16 by 16 of the decoded copy would give 8 by 8.
  const own = draw([layer('red', kept)], { scale: 0.5 });
  expect([own(10, 9), own(11, 4), own(20, 13), own(21, 9), own(16, 3)]).toEqual([BLACK, RED, RED, BLACK, BLACK]);
  const backdrop = draw([layer('red', { placement: 'fit-blur' })]);
  // The blurred bars are darker than the picture, so 255 comes out as 199. Column 1 is in the left
  // bar, column 16 in the picture itself.
  near(backdrop(1, 9), [199, 0, 0, 255]);
  expect(backdrop(16, 9)).toEqual(RED);
});

/** A video frame of 8 by 4 pixels with bright ones, counted row by row, to be turned for viewing. */
function turnedFrame(rotation: number, flip: boolean, bright = [0, 1, 8, 9]): VideoFrame {
  // I420 stores 8 × 4 = 32 bytes of brightness, then two colour planes of 4 by 2, which makes 48
  // bytes. The colour planes stand at 128, which is grey. The default `bright` lights the 2 by 2
  // pixels in the top left corner as stored, so the corner where they turn up gives the
  // orientation away.
  const data = new Uint8Array(48).fill(60, 0, 32).fill(128, 32);
  for (const at of bright) data[at] = 235;
  const stored = new VideoFrame(data, { format: 'I420', codedWidth: 8, codedHeight: 4, timestamp: 0 });
  const turned: VideoFrameInit & { rotation: number; flip: boolean } = { rotation, flip };
  // A frame made from another one takes the turn and the mirroring on top, without touching the
  // stored pixels. The inner frame can be closed then; the caller has to close the one returned.
  const frame = new VideoFrame(stored, turned);
  stored.close();
  return frame;
}

// Four turns, each plain and mirrored, make eight cases. The browser's own 2D canvas is the
// reference, so no expected corner is written down here.
test.each([0, 90, 180, 270].flatMap((rotation) => [[rotation, false], [rotation, true]] as const))(
  'a film stored turned by %i°, mirrored: %s, stands as the browser shows it', async (rotation, flip) => {
    const image = turnedFrame(rotation, flip);
    // The size as displayed: at 90° and 270° the stored 8 by 4 pixels are seen as 4 by 8.
    const { displayWidth: width, displayHeight: height } = image;
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('no 2D canvas');
    context.drawImage(image, 0, 0);
    const expected = context.getImageData(0, 0, width, height).data;
    // A frame may be drawn with or without `prepare` before it, and the two must agree.
    for (const isPrepared of [false, true]) {
      const how = options({ a: { data: new Uint8Array(0), image, width, height, at: 0 } });
      const frame = graph(width, height, [layer('a')]);
      if (isPrepared) await compositor.prepare(frame, how);
      const at = drawn(compositor, frame, how);
      for (const [x, y] of [[0, 0], [width - 1, 0], [0, height - 1], [width - 1, height - 1]] as const) {
        // The wider tolerance of 8 allows for small differences in how the canvas and the
        // compositor convert the video's colours.
        near(at(x, y), Array.from(expected.subarray((y * width + x) * 4, (y * width + x) * 4 + 4)), 8);
      }
    }
    image.close();
  });

test('an upright film that is stored lying down has an upright backdrop', async () => {
  // Turned clockwise, the left half of what is stored comes to lie on top.
  const image = turnedFrame(90, false, Array.from({ length: 32 }, (_, at) => at).filter((at) => at % 8 < 4));
  const how = options({ a: { data: new Uint8Array(0), image, width: 4, height: 8, at: 0 } });
  // The upright film of 4 by 8 is fitted 9 pixels wide around the middle. Column 16 therefore
  // tests the picture and column 2 its backdrop, each near the top and near the bottom.
  const frame = graph(32, 18, [layer('a', { placement: 'fit-blur' })]);
  await compositor.prepare(frame, how);
  const at = drawn(compositor, frame, how);
  image.close();
  expect([at(16, 2), at(16, 15), at(2, 2), at(2, 15)].map(([red]) => (red ?? 0) > 120)).toEqual(
    [true, false, true, false],
  );
});

test('a thin line leaves no stripes in the blurred bars', () => {
  const [width, height] = [180, 320];
  const data = new Uint8Array(width * height * 4).fill(255);
  // Two black rows, 160 and 161, in the middle of a white picture of 320 rows.
  data.fill(0, 160 * width * 4, 162 * width * 4);
  const how = options({ a: { data, width, height, at: 0 } });
  const at = drawn(compositor, graph(1280, 720, [layer('a', { placement: 'fit-blur' })]), how);
  // Column 10 is well inside the left bar, as the picture is only 405 wide and starts at about
  // 437. The samples run from row 250 to row 454, across the frame's middle at 360, where the line
  // would show.
  const middle = Array.from({ length: 18 }, (_, i) => at(10, 250 + 12 * i)[0]!);
  // White bars would reach 199. A maximum below 194 means that the line darkens the whole stretch
  // a little, and a spread below 6 that it stands out nowhere.
  expect(Math.max(...middle)).toBeLessThan(194);
  expect(Math.max(...middle) - Math.min(...middle)).toBeLessThan(6);
});

test('the bars of a photo are drawn once for a slow zoom, and anew for another photo, framing or frame size', () => {
  // Spying on the prototype counts the draws of whichever compositor `step` is given.
  const draws = vi.spyOn(WebGL2RenderingContext.prototype, 'drawArrays');
  const source = { itemId: 'a', path: 'a', sourceFrame: 0, still: true };
  const step = ([photo, width, scale, framing = 100]: readonly [keyof typeof pictures, number, number, number?], by = compositor) => {
    // The first motion is the clip's framing, the second the slow zoom. They differ by id and
    // name, and only a change to the first may cause the bars to be drawn anew.
    const effects = [effect('motion', { scale: framing }), effect('motion', { scale }, { id: 'zoom', name: 'Ken Burns' })];
    const before = draws.mock.calls.length;
    const at = drawn(by, graph(width, width / 2, [layer('a', { source, placement: 'fit-blur', effects })]), options({ a: pictures[photo] }));
    return { pixels: [1, 9, 20, width - 2].map((x) => at(x, 9)), draws: draws.mock.calls.length - before };
  };
  const steps = [['red', 48, 100], ['red', 48, 110], ['green', 48, 110], ['red', 48, 120], ['red', 48, 120, 50], ['red', 64, 120], ['red', 48, 130]] as const;
  // All steps run in order on the shared compositor, because what is tested is what it keeps from
  // one step to the next.
  const seen = steps.map((each) => step(each));
  draws.mockRestore();
  for (const [i, each] of steps.entries()) {
    // A new compositor has nothing to reuse, so its pixels show what a reused backdrop has to look
    // like.
    const fresh = new GpuCompositor(new OffscreenCanvas(16, 16));
    expect(seen[i]!.pixels).toEqual(step(each, fresh).pixels);
    fresh.dispose();
  }
  // One draw means that the bars were reused. Steps 2, 4 and 7 change no more than the zoom of red
  // bars that are still at hand: green in between, another framing and another frame size don't
  // push them out.
  expect(seen.map((each) => each.draws > 1)).toEqual([true, false, true, false, true, true, false]);
});

test('a moved picture leaves the rest of the frame alone', () => {
  // Half of 32 by 18 is 16 by 9, and a centre at a quarter of the frame puts it into the top left
  // corner, columns 0 to 15 and rows 0 to 8.
  const motion = effect('motion', { scale: 50, position: [0.25, 0.25], anchorPoint: [0.5, 0.5], uniformScale: true });
  const at = draw([layer('green'), layer('blue', { effects: [motion] })]);
  expect([at(1, 1), at(14, 7), at(17, 1), at(1, 10)]).toEqual(
    [[0, 0, 255, 255], [0, 0, 255, 255], [0, 255, 0, 255], [0, 255, 0, 255]],
  );
});

/**
 * Anchor, position and the two scales all differ, so that applying them in a wrong order would
 * show.
 */
const MOTION = effect('motion', {
  scale: 70, rotation: 20, position: [0.4, 0.6], anchorPoint: [0.45, 0.5], uniformScale: false, scaleWidth: 90,
});

test.each(['motion', 'transform', 'warp-stabilizer'])('where pixels are seen wider than high, "%s" turns a picture without bending it', (id) => {
  // Seen, it is a square.
  const box = picture(80, 60, (x, y) => (Math.abs(x - 39.5) < 10 && Math.abs(y - 29.5) < 15 ? [255, 255, 255, 255] : [0, 0, 0, 255]));
  // Motion and transform turn by `rotation`, the stabiliser by `correctionRotation`; giving both
  // lets one test serve all three.
  const turned = effect(id, { rotation: 90, correctionRotation: 90 });
  const at = drawn(compositor, graph(80, 60, [layer('a', { effects: [turned] })], { pixelAspect: 1.5 }), options({ a: box }));
  const lit = (length: number, red: (at: number) => number | undefined) => Array.from({ length }, (_, place) => red(place) ?? 0).filter((value) => value > 128).length;
  // The box is 20 pixels wide and 30 high. Seen 1.5 times as wide, that is 30 by 30, so a quarter
  // turn must leave 20 by 30 pixels. Turning the bare pixels would give 30 by 20.
  expect([lit(80, (x) => at(x, 30)[0]), lit(60, (y) => at(40, y)[0])]).toEqual([20, 30]);
});

test.each<[string, EffectInstance[]]>([
  ['a motion', [MOTION]],
  ['a flip before and after a motion', [
    effect('vertical-flip'), effect('motion', { scale: 60, position: [0.3, 0.5] }), effect('horizontal-flip'),
  ]],
  ["the stabiliser's correction", [
    effect('warp-stabilizer', { offsetX: 0.1, offsetY: -0.05, correctionRotation: 10, correctionScale: 120 }),
  ]],
  ['a crop of a corrected picture', [
    effect('warp-stabilizer', { offsetX: 0.2 }), effect('crop', { left: 30, movriCrop: true }),
  ]],
])('%s looks the same whether it is drawn or only places the picture', (_, effects) => {
  // Reaches from -1 to 2 and so covers the frame with room to spare. It changes nothing in the
  // result, but an effect with a mask has to be drawn as a pass and can't merely place the
  // picture.
  const everywhere = mask({ points: [[-1, -1], [2, 2]] });
  // Blocks of 4 by 4 pixels with a colour of their own, so that a shift, a turn or a mirroring
  // shows.
  const spots = picture(32, 18, (x, y) => [(x >> 2) * 30, (y >> 2) * 50, x < 16 ? 40 : 200, 255]);
  const shown = (each: EffectInstance[]) =>
    drawn(compositor, graph(32, 18, [layer('a', { effects: each })]), options({ a: spots }));
  const placed = shown(effects);
  const asPasses = shown(effects.map((each) => ({ ...each, masks: [everywhere] })));
  let sum = 0;
  for (let x = 0; x < 32; x++) {
    for (let y = 0; y < 18; y++) {
      const other = asPasses(x, y);
      // Divided by the pixels and the three colours, the sum ends up as the mean difference of a
      // colour value.
      placed(x, y).forEach((value, channel) => { sum += Math.abs(value - (other[channel] ?? 0)) / (32 * 18 * 3); });
    }
  }
  // One has soft edges, the other hard ones, and it filters once more.
  expect(sum).toBeLessThan(1.25);
});

/**
 * The sides are left to the test, since a missing one is a case of its own.
 */
const transition = (effectId: string, progress: number, sides: Partial<LayerTransition>): LayerTransition => ({
  instance: { id: 't', effectId, params: {} } as unknown as Transition,
  progress,
  ...sides,
});
const side = (itemId: string, fields: Partial<LayerSide> = {}): LayerSide =>
  ({
    clipId: itemId, source: { itemId, path: itemId, sourceFrame: 0 }, effects: [], clipTime: 0, opacity: 1, ...fields,
  });

test('both sides of a transition bring their own effects, opacity and place', () => {
  const dark = effect('brightness-contrast', { brightness: -100, contrast: 0 });
  const mix = (sides: Partial<LayerTransition>, progress = 0.25) =>
    draw([layer('green', { transition: transition('cross-dissolve', progress, sides) })]);
  // A quarter of the way, green keeps 0.75 × 255 = 191 and blue has 0.25 × 255 = 64.
  near(mix({ outgoingSide: side('green'), incomingSide: side('blue') })(5, 5), [0, 191, 64, 255]);
  // The darkened side leaves about nothing of its green, while the blue share stays at 64. The
  // exact strength of the darkening isn't the point, hence the tolerance of 40.
  near(
    mix({ outgoingSide: side('green', { effects: [dark] }), incomingSide: side('blue') })(5, 5), [0, 0, 64, 255], 40,
  );
  // An incoming side without opacity adds nothing, yet the outgoing one still fades to half.
  near(mix({ outgoingSide: side('green'), incomingSide: side('blue', { opacity: 0 }) }, 0.5)(5, 5), [0, 128, 0, 255]);
  // The red square starts at column 7, so at column 1 the incoming side is bare and half of the
  // green remains.
  near(mix({ outgoingSide: side('green'), incomingSide: side('red') }, 0.5)(1, 5), [0, 128, 0, 255]);
  const push = transition('push', 0.5, { outgoingSide: side('green'), incomingSide: side('blue') });
  const pushed = draw([layer('green', { transition: push })]);
  // Halfway through a push, one clip is at the left edge and the other at the right, whichever way
  // it moves.
  expect(new Set([pushed(2, 9).join(), pushed(29, 9).join()]).size).toBe(2);
});

test('a transition that plays backwards still ends with the incoming clip', () => {
  const backwards = (share: number) => {
    // Played backwards, the progress runs from 1 down to 0, so a share of 0.4 is a progress of
    // 0.6.
    const wipe = transition('wipe', 1 - share, { outgoingSide: side('green'), incomingSide: side('blue') });
    const at = draw([layer('green', { transition: { ...wipe, instance: { ...wipe.instance, reverse: true } } })]);
    // Pure green stands for the outgoing clip, anything else for the incoming one.
    return [at(2, 9), at(29, 9)].map(([, green]) => (green === 255 ? 'outgoing' : 'incoming'));
  };
  expect([0, 0.4, 1].map(backwards)).toEqual([['outgoing', 'outgoing'], ['outgoing', 'incoming'], ['incoming', 'incoming']]);
});

test('a side that the cut lacks is transparent, one that is still being decoded is not missed', () => {
  const at = (sides: Partial<LayerTransition>) =>
    draw([layer('green', { transition: transition('cross-dissolve', 0.5, sides) })])(5, 5);
  // With no incoming side, green fades towards nothing and half of it is left over black.
  near(at({ outgoingSide: side('green') }), [0, 128, 0, 255]);
  // No picture is called `late`, which stands for one that isn't decoded yet. The other side is
  // then shown in full: half of it would make playback flicker.
  expect(at({ outgoingSide: side('green'), incomingSide: side('late') })).toEqual([0, 255, 0, 255]);
  expect(at({ outgoingSide: side('late'), incomingSide: side('blue') })).toEqual([0, 0, 255, 255]);
  expect(at({ outgoingSide: side('late') })).toEqual(BLACK);
});

/**
 * The two points are opposite corners in shares of the frame. The default covers the left half
 * with a hard edge.
 */
const mask = (fields: Partial<Mask> = {}): Mask => ({
  id: 'm', name: '', kind: 'rectangle', points: [[0, 0], [0.5, 1]],
  feather: 0, opacity: 100, expansion: 0, inverted: false, ...fields,
});
/**
 * Turns black into white. On a black picture, the brightness of a pixel is therefore the strength
 * with which the mask lets the effect act there.
 */
const whiten = (masks: Mask[]): EffectInstance => effect('tint', { mapBlack: '#ffffff' }, { masks });

// The numbers are the red values expected in the left and the right half. 40 percent of 255 is
// 102. Two masks of 60 percent add up to more than 100 and stop at 255, where a single one gives
// 153. The expansions act as 8 pixels here: a mask that ends at column 3.2 grows to 11.2 and takes
// in column 7, and one that starts at column 0 shrinks to 8 and loses it.
test.each<[string, Mask[], number, number]>([
  ['one half', [mask()], 255, 0],
  ['the other half', [mask({ inverted: true })], 0, 255],
  ['a share of one half', [mask({ opacity: 40 })], 102, 0],
  ['a share of the other half', [mask({ inverted: true, opacity: 40 })], 0, 102],
  ['shares that add up', [mask({ opacity: 60 }), mask({ opacity: 60, points: [[0, 0], [1, 1]] })], 255, 153],
  ['a tracked mask', [mask({ keyframes: { offset: [{ time: 0, value: [0.5], interpolation: 'linear' }] } })], 0, 255],
  ['a grown mask', [mask({ points: [[0, 0], [0.1, 1]], expansion: 8 })], 255, 0],
  ['a shrunken mask', [mask({ points: [[0, -2], [2, 3]], expansion: -8 })], 0, 255],
])('an effect acts on %s', (_, masks, left, right) => {
  const black = { red: plain(32, 18, [0, 0, 0, 255]) };
  const at = drawn(compositor, graph(32, 18, [layer('red', { effects: [whiten(masks)] })]), options(black));
  near([at(7, 9)[0] ?? 0, at(24, 9)[0] ?? 0], [left, right], 2);
});

// Later changes to the clip's motion must move the result of the other effects as a whole. The
// covered place is exactly one patch, columns 8 to 15 and rows 6 to 11, so a mask that stayed
// behind would colour the wrong one.
test.each<[string, EffectInstance[]]>([
  ['cropped', [effect('crop', { left: 25, right: 25 })]],
  ['covered in one place', [whiten([mask({ points: [[0.25, 0.3334], [0.5, 0.6666]] })])]],
  ['coloured and mirrored', [effect('tint'), effect('horizontal-flip')]],
  ['cropped and coloured', [effect('crop', { left: 50 }), effect('tint')]],
])('a picture that was %s, and then goes to a corner, looks there as it did', (_, effects) => {
  // Patches of 8 by 6 pixels.
  const spots = { a: picture(32, 18, (x, y) => [(x >> 3) * 60 + 20, Math.floor(y / 6) * 90 + 20, 60, 255]) };
  const clip = createClip({ effects });
  const shown = () => {
    // The effects are read from the clip on each call, because the motion is changed between the
    // two.
    const at = drawn(compositor, graph(32, 18, [layer('a', { effects: [...clip.effects] })]), options(spots));
    // The middle of each of the twelve patches. `scale` finds the same places again in the smaller
    // picture.
    return (scale: number) => [4, 12, 20, 28].flatMap((x) => [3, 9, 15].map((y) => at(Math.floor(x * scale), Math.floor(y * scale))));
  };
  const before = shown()(1);
  // Half size with its centre at a quarter of the frame puts the picture's corner on the frame's
  // corner. What was at (20, 9) is then at (10, 4).
  Object.assign(storedFixedEffect(clip, 'motion').params, { scale: 50, position: [0.25, 0.25] });
  shown()(0.5).forEach((pixel, i) => near(pixel, before[i]!));
});

test('a masked blur mixes with the sharp picture', () => {
  // The mask covers the upper half only.
  const blur = effect('gaussian-blur', { blurriness: 14 }, { masks: [mask({ points: [[0, 0], [1, 0.5]] })] });
  const at = draw([layer('halves', { effects: [blur] })]);
  // Row 14 is outside the mask and keeps the hard step from 40 to 200. At row 3 the blur has to
  // bring that step of 160 below 40.
  expect([at(15, 14)[0], at(16, 14)[0]]).toEqual([40, 200]);
  expect(Math.abs((at(15, 3)[0] ?? 0) - (at(16, 3)[0] ?? 0))).toBeLessThan(40);
});

test('a background matte follows the picture through its placement and motion', () => {
  // Two pictures of 4 by 4 at one a second, so second 0 shows the first and second 1 the other.
  const matte = { file: 'a.mvmt', rate: 1, start: 0, count: 2, width: 4, height: 4 };
  // The subject is the left half at first, the right half a second later.
  const columns = [[255, 255, 0, 0], [0, 0, 255, 255]].map((row) => [row, row, row, row].flat());
  registerMatte('a.mvmt', Uint8Array.from(columns.flat()));
  // The mask is inverted, so full transparency hits what isn't the subject. Expansion moves the
  // subject's edge, which lies at column 16: grown by 5 it reaches 21 and takes in column 18 but
  // not 22; shrunk by 10 it ends at 6 and loses even column 9.
  const removed = (expansion: number) => effect(
    'alpha-adjust', { opacity: 0 }, { masks: [mask({ kind: 'matte', points: [], inverted: true, expansion, matte })] },
  );
  const removal = removed(0);
  const flip = effect(
    'motion', { scale: 100, rotation: 180, position: [0.5, 0.5], anchorPoint: [0.5, 0.5], uniformScale: true },
  );
  const at = (seconds: number, effects: EffectInstance[]) => {
    const pixel = draw(
      [layer('green'), layer('red', { source: { ...sized('red', 16, 16), sourceSeconds: seconds }, effects })],
    );
    // Column 9 is in the left half of the red square, columns 18 and 22 are in the right half.
    // True means that the red is still there.
    return [pixel(9, 9), pixel(18, 9), pixel(22, 9)].map(([red]) => (red ?? 0) > 128);
  };
  expect(at(0, [removal])).toEqual([true, false, false]);
  expect(at(1, [removal])).toEqual([false, true, true]);
  // The half turn comes before the removal, and the subject's left half is now on the right. A
  // matte laid on the frame instead of the picture would keep the left.
  expect(at(0, [flip, removal])).toEqual([false, true, true]);
  // The file is written anew, for another film.
  registerMatte('a.mvmt', Uint8Array.from(columns.toReversed().flat()));
  // The name is the same as before, so without this the pictures made of the earlier bytes could
  // still be used.
  forgetMattePictures('a.mvmt');
  expect(at(0, [removal])).toEqual([false, true, true]);
  // Puts the first matte back for the last check, which counts on the subject being on the left.
  registerMatte('a.mvmt', Uint8Array.from(columns.flat()));
  forgetMattePictures('a.mvmt');
  // More of the picture stays around the subject, or less.
  expect([at(0, [removed(5)]), at(0, [removed(-10)])]).toEqual([[true, true, false], [false, false, false]]);
});

test("the simple editor's crop acts on the source, the other one on the frame", () => {
  const crop = { left: 50, top: 0, right: 0, bottom: 0, zoom: false, edgeFeather: 0 };
  // Cropping the source leaves 8 by 16 pixels, which are fitted anew: 18 high and 9 wide, from
  // column 11.5 to 20.5.
  const onSource = draw([layer('red', { effects: [effect('crop', { ...crop, movriCrop: true })] })]);
  // Half of the square is left, as high as the frame.
  expect([onSource(10, 9), onSource(13, 9), onSource(18, 9), onSource(21, 9)]).toEqual([BLACK, RED, RED, BLACK]);
  const turned = effect(
    'motion', { scale: 100, rotation: 180, position: [0.5, 0.5], anchorPoint: [0.5, 0.5], uniformScale: true },
  );
  // The crop comes after the half turn and takes the left half of the frame. Had it acted on the
  // source, the turn would have left the right half bare.
  const after = draw([layer('red', { effects: [turned, effect('crop', crop)] })]);
  expect([after(14, 9), after(17, 9)]).toEqual([BLACK, RED]);
});

test('softening against flicker leaves a moved picture in its place', () => {
  // A square that fills the frame, moved down: above it more of it appears, not the bare frame.
  const moved = (antiFlicker: number) => draw([layer('red', {
    placement: 'fill-frame', effects: [effect('motion', { position: [0.5, 0.7], antiFlicker }), effect('horizontal-flip', {})],
  })]);
  for (const strength of [0, 50]) expect([moved(strength)(16, 0), moved(strength)(0, 17)]).toEqual([RED, RED]);
  // Softened it is all the same.
  const edge = draw([layer('lines', { effects: [effect('motion', { antiFlicker: 100 })] })]);
  // Row 8 is dark, between the bright row 7 and the dark row 9. If neighbours count a quarter
  // each, 200 / 4 = 50 remains.
  near(edge(16, 8), [50, 50, 50, 255]);
});

test('a picture that fills the frame and was graded before it is moved still has what lay outside', () => {
  // Filling the frame makes the square 32 by 32, which leaves 7 rows above and below the frame.
  // Moving it down by 0.2 × 18 = 3.6 rows brings some of them into view, so the grade must not
  // have cut them off.
  const at = draw([layer('red', { placement: 'fill-frame', effects: [effect('ruzudod'), effect('motion', { position: [0.5, 0.7] })] })]);
  expect([at(16, 0), at(0, 17)]).toEqual([RED, RED]);
});

// The square crop takes 8 columns on the left and 6 on the right, which leaves 18 by 18 of the
// picture.
test.each<[string, string, Partial<FrameLayer>]>([
  ['its own shape', 'halves', {}],
  ['a square crop', 'halves', { effects: [effect('crop', { left: 25, right: 18.75, movriCrop: true })] }],
  ['a turned picture', 'halves', { effects: [effect('motion', { rotation: 90 })] }],
  ['a smaller picture', 'halves', { effects: [effect('motion', { scale: 60 })] }],
  ['one with a mask', 'halves', { effects: [effect('gaussian-blur', { blurriness: 4 }, { masks: [mask()] }), effect('motion', { scale: 60 })] }],
  ['a square', 'red', {}],
])('blurred bars leave nothing bare beside %s', (_, itemId, fields) => {
  // The blue layer below would show through wherever the bars leave a gap.
  const at = draw([layer('blue'), layer(itemId, { placement: 'fit-blur', ...fields })]);
  for (const [x, y] of [[0, 0], [2, 9], [29, 9], [31, 17]] as const) {
    const [red = 0, , blue = 0] = at(x, y);
    // The darker half has 40, which the bars dim to about 31, hence the limit of 25. Grey and red
    // have no more blue than red, while a bare place would be blue.
    expect([red > 25, blue <= red]).toEqual([true, true]);
  }
});

test('a window of Color Nodes lies on its part of the picture, wherever that was moved', () => {
  // A window around a quarter of the width, column 8, with a hard edge. Gains of 0 make it black,
  // so it is easily told from grey and green.
  const dark = { n1_wShape: 1, n1_wX: 0.25, n1_wRx: 0.1, n1_wRy: 0.2, n1_wSoft: 0, n1_gainR: 0, n1_gainG: 0, n1_gainB: 0 };
  const row = (...effects: EffectInstance[]) => {
    const at = draw([layer('green'), layer('grey', { effects: [effect('node-grade', dark), ...effects] })]);
    return [4, 8, 12, 16, 20, 24, 28].filter((x) => Math.max(...at(x, 9).slice(0, 3)) < 64);
  };
  // The motion halves the picture and puts it on columns 16 to 31. A quarter of those 16 columns
  // further on is column 20, where the window has to be.
  expect([row(), row(effect('motion', { scale: 50, position: [0.75, 0.5] }))]).toEqual([[8], [20]]);
});

test('a picture that lost its background has no blurred bars', () => {
  // The key colour is green and leaves the red picture whole. Even so the bars have to go, because
  // of what the effect is for, and blue shows at the sides.
  const key = effect('ultra-key', { keyColor: '#00b140' });
  const at = draw([layer('blue'), layer('red', { placement: 'fit-blur', effects: [key] })]);
  expect([at(16, 9), at(1, 9), at(30, 9)]).toEqual([RED, [0, 0, 255, 255], [0, 0, 255, 255]]);
  // This one only changes what is transparent.
  near(draw([layer('red', { placement: 'fit-blur', effects: [effect('alpha-adjust')] })])(1, 9), [199, 0, 0, 255]);
});

test('a logo has no bars, and a picture in the picture takes its own along', () => {
  // Transparent but for its middle.
  const logo = picture(16, 16, (x, y) => [255, 0, 0, Math.hypot(x - 7.5, y - 7.5) < 3 ? 255 : 0]);
  // With little around it: its blurred copy would reach into the frame.
  const sign = picture(16, 16, (x, y) => [255, 0, 0, Math.min(x, y, 15 - x, 15 - y) > 1 ? 255 : 0]);
  const small = effect('motion', { scale: 50, position: [0.25, 0.25] }, { name: 'Picture in picture' });
  const at = (effects: EffectInstance[], item: typeof logo) => drawn(
    compositor, graph(32, 18, [layer('blue'), layer('a', { placement: 'fit-blur', effects })]),
    options({ ...pictures, a: item }),
  );
  const plainLogo = at([], logo);
  // Column 1 is where a bar would be, and (9, 2) is a transparent corner of the logo itself. Both
  // must show the blue layer.
  expect([plainLogo(1, 9), plainLogo(9, 2), plainLogo(16, 9)]).toEqual([[0, 0, 255, 255], [0, 0, 255, 255], RED]);
  const plainSign = at([], sign);
  // The sign has a clear rim of two pixels around its opaque 12 by 12. That alone must be enough
  // to do without bars.
  expect([plainSign(4, 9), plainSign(27, 9), plainSign(16, 9)]).toEqual([[0, 0, 255, 255], [0, 0, 255, 255], RED]);
  const inset = at([small], pictures.red);
  near(inset(1, 4), [199, 0, 0, 255]);
  // The inset takes up columns 0 to 15 and rows 0 to 8, with the red square from 3.5 to 12.5 and a
  // bar at column 1. Outside of it the blue layer stays as it is.
  expect([inset(8, 4), inset(20, 4), inset(8, 12)]).toEqual([RED, [0, 0, 255, 255], [0, 0, 255, 255]]);
});

test('a track matte cuts out the layer above it', () => {
  const key = effect('track-matte-key', { matte: 1, composite: 'matte-luma', reverse: false });
  const above = layer('blue', { effects: [key], matteTrackId: 'track-halves', source: sized('blue', 32, 18) });
  // Without opacity the matte's layer isn't seen, but its brightness still counts.
  const hidden = layer('halves', { opacity: 0 });
  const at = draw([hidden, above]);
  // Blue times the matte's brightness over black: 255 × 40 / 255 = 40 on the dark side, and 200 on
  // the bright one.
  near([at(5, 9)[2] ?? 0, at(25, 9)[2] ?? 0], [40, 200], 6);
  // Effects that read the picture at several places read the layer's own.
  near(draw([hidden, { ...above, effects: [key, effect('transform')] }])(25, 9), at(25, 9));
  // A matte that is drawn later has no effect: the layer is its own.
  expect(draw([above, hidden])(5, 9)).toEqual(draw([{ ...above, matteTrackId: undefined }])(5, 9));
});

test('adjustment layers act on what lies below, at their own time', () => {
  // Rises from 0 to 100 in ten seconds of the adjustment layer's own time, which is what
  // `clipTime` gives.
  const brighten = effect('brightness-contrast', { contrast: 0, brightness: { animated: true, value: 0, keyframes: [
    { time: 0, value: 0, interpolation: 'linear' }, { time: 10, value: 100, interpolation: 'linear' },
  ] } });
  const at = (clipTime: number) =>
    draw([layer('halves', { adjustments: [{ clipId: 'adj', clipTime, effects: [brighten] }] })])(5, 5)[0] ?? 0;
  // At the start the brightness is 0, and the dark half keeps its 40.
  expect(at(0)).toBe(40);
  expect(at(10)).toBeGreaterThan(at(5));
  expect(at(5)).toBeGreaterThan(60);
});

test('an adjustment layer lies over the picture by its opacity and its blend mode', () => {
  const at = (opacity: number, blendMode: string) =>
    draw([layer('halves', { adjustments: [{ clipId: 'adj', clipTime: 0, effects: [effect('solarize', { threshold: 0 })], blending: { opacity, blendMode } }] })])(5, 5)[0] ?? 0;
  // With a threshold of 0, solarize inverts: 40 becomes 215. Half of the opacity gives (40 + 215)
  // / 2, rounded to 128, and multiplying gives 40 × 215 / 255 = 34.
  expect([at(0, 'normal'), at(0.5, 'normal'), at(1, 'normal'), at(1, 'multiply')].map(Math.round)).toEqual([40, 128, 215, 34]);
  // Where it brings the picture to a bare part of the frame, there is nothing to blend with.
  const moved = { clipId: 'adj', clipTime: 0, effects: [effect('transform', { position: [1, 0.5] })], blending: { opacity: 1, blendMode: 'multiply' } };
  // The red square moves 16 columns to the right, to 23 and beyond. Column 30 was bare before, and
  // multiplying with nothing there must leave plain red instead of black.
  expect(draw([layer('red', { adjustments: [moved] })])(30, 9)).toEqual(RED);
});

test('sequences inside a sequence are drawn with their own layers', () => {
  // This frame is 16 wide, half as wide as the one around it, so it is placed from column 8 to 23
  // and the red background stays visible beside it.
  const nested = graph(16, 18, [layer('green'), layer('blue', { opacity: 0.5 })]);
  const at = draw([
    layer('red', { placement: 'fill-frame' }), layer('inner', { source: { itemId: 'inner', sourceFrame: 0, nested } }),
  ]);
  expect(at(2, 9)).toEqual(RED);
  // Blue at half opacity over green gives about 127 and 128, mixed inside the nested sequence
  // before it is placed.
  near(at(16, 9), [0, 127, 128, 255]);
});

test('captions of a sequence inside another are part of its picture', () => {
  const style = { ...createCaptionStyle(), fontSize: 500, verticalAlign: 'middle' as const };
  const project = { items: {}, sequences: {}, captionStyles: { plain: style } } as unknown as Project;
  const whites = (text: string) => {
    const nested = graph(160, 90, [layer('blue')], { captions: [{ trackId: 't', cueId: 'c', text }] });
    const inner = layer('inner', { source: { itemId: 'inner', sourceFrame: 0, nested } });
    const at = drawn(compositor, graph(160, 90, [inner]), options(pictures, { project }));
    // The blue picture has no red, so along row 35 only the white letters pass 200. The empty
    // caption proves that nothing else does.
    return Array.from({ length: 160 }, (_, x) => at(x, 35)[0] ?? 0).filter((red) => red > 200).length;
  };
  expect(whites('MMMM')).toBeGreaterThan(10);
  expect(whites('')).toBe(0);
});

test('frame blending mixes with the next frame', () => {
  const source = { itemId: 'x', path: 'x', sourceFrame: 4, blendWith: { sourceFrame: 5, mix: 0.25 } };
  const how = {
    frameFor: ({ sourceFrame }: { sourceFrame: number }) => (sourceFrame === 5 ? pictures.blue : pictures.green),
  };
  // The next frame has a share of a quarter: 0.75 × 255 = 191 of green and 64 of blue.
  near(draw([layer('x', { source })], {}, how)(5, 5), [0, 191, 64, 255]);
  // Where the next one is transparent, the picture gets fainter and not darker.
  const clear = plain(32, 18, [0, 0, 0, 0]);
  // Frame 5 of the clip is clear, and the layer behind has the same green as frame 4. A fainter
  // picture then shows no difference, while one mixed with black would fall to 191.
  const fading = { frameFor: ({ itemId, sourceFrame }: FrameSource) => (itemId !== 'x' ? pictures.green : sourceFrame === 5 ? clear : pictures.green) };
  near(draw([layer('back'), layer('x', { source })], {}, fading)(5, 5), [0, 255, 0, 255]);
});

test('an echo shows the clip as it was, with the effects before it, whatever was drawn before', () => {
  const effects = [effect('invert-video'), effect('echo', { numberOfEchoes: 1, operator: 'maximum', decay: 100 })];
  const own = { clipId: 'same', effects };
  const at = (fields: Partial<FrameLayer>) => draw([layer('blue', { ...own, ...fields })])(5, 5).slice(0, 3);
  // Inverted, blue is (255, 255, 0) and the earlier green (255, 0, 255), and their maximum is
  // white. Without the inversion the echo would be plain green, and the maximum would have no red.
  expect(at({ past: { 'fx-echo': [layer('green', own), layer('red', own)] } })).toEqual([255, 255, 255]);
  // Another clip's picture is no echo of this one.
  expect(at({ past: { 'fx-echo': [layer('green'), undefined] } })).toEqual([255, 255, 0]);
  const adjustments = [{ clipId: 'adjustment', clipTime: 0, effects }];
  // The echo may also belong to an adjustment layer, whose past then has to pass through the same
  // effects.
  expect(at({ effects: [], adjustments, past: { 'fx-echo': [layer('green', { adjustments }), undefined] } })).toEqual([255, 255, 255]);
});

test('motion blur draws out what a transform moves, and leaves alone what stands', () => {
  // Moves from column 8 at second 0 over column 16 to column 24 at second 2.
  const position = { animated: true, value: [0.25, 0.5], keyframes: [
    { time: 0, value: [0.25, 0.5], interpolation: 'linear' as const }, { time: 2, value: [0.75, 0.5], interpolation: 'linear' as const },
  ] };
  const seen = (params: EffectInstance['params'], past: boolean) => {
    // The width and height are cut to a quarter, so the picture is about 8 pixels wide and the
    // three places don't overlap.
    const at = (clipTime: number) => layer('blue', { clipId: 'same', clipTime, effects: [effect('transform', { scaleHeight: 25, ...params })] });
    const pixel = draw([{ ...at(2), ...past && { past: { 'fx-transform': [at(1), at(0)] } } }]);
    return [8, 16, 24].map((x) => pixel(x, 9)[2]);
  };
  // Nothing moves, so the full shutter must leave a sharp picture in the middle.
  expect(seen({ shutterAngle: 360 }, true)).toEqual([0, 255, 0]);
  // Without earlier states there is nothing to draw out, and the picture stands at its latest
  // place.
  expect(seen({ shutterAngle: 360, position }, false)).toEqual([0, 0, 255]);
  const [far = 0, near1 = 0, here = 0] = seen({ shutterAngle: 360, position }, true);
  // In tenths of full blue: the latest place has five, the one before three and the oldest two.
  // Together they make one whole picture.
  expect([far, near1, here].map((value) => Math.round(value / 25.5))).toEqual([2, 3, 5]);
});

test('what effects bend, turn or cut of a title or a smaller picture has no dark rim', () => {
  const title = new OffscreenCanvas(80, 80);
  const context = title.getContext('2d')!;
  context.fillStyle = 'white';
  context.font = 'bold 40px sans-serif';
  context.fillText('Mo', 6, 40);
  // White letters on a white background: wherever the clear pixels around them were mixed in as
  // black, something falls below 255.
  const white = { title: { data: new Uint8Array(0), image: title, width: 80, height: 80, at: 0 }, back: plain(4, 4, [255, 255, 255, 255]) };
  const darkest = (itemId: string, effects: EffectInstance[]) => {
    drawn(compositor, graph(80, 80, [layer('back', { placement: 'fill-frame' }), layer(itemId, { effects })]), options(white));
    // The lowest byte of the whole frame, so a single dark pixel is enough to fail.
    return Math.min(...compositor.readPixels());
  };
  const pinned = effect('corner-pin', { upperLeft: [0.1, 0.1] });
  for (const before of [[], [effect('ruzudod', { saturation: 50 })], [effect('sharpen', { amount: 50 })]]) {
    // Each of the three effects finds its own setting among these and passes over the other. They
    // are tried with nothing, a grade and a sharpening before them, which draw the title once
    // more.
    expect(['transform', 'wave-warp', 'basic-3d'].map((id) => darkest('title', [...before, effect(id, { scaleHeight: 97, swivel: 20 })]))).toEqual([255, 255, 255]);
  }
  expect(darkest('back', [effect('motion', { scale: 43, rotation: 8 }), pinned])).toBeGreaterThan(250);
  // Neither has what a soft mask mixes with the title as it was.
  const masks = [mask({ kind: 'ellipse', points: [[0.2, 0.2], [0.8, 0.8]], feather: 10 })];
  const masked = { 'gaussian-blur': { blurriness: 10 }, transform: { position: [0.6, 0.6] }, 'drop-shadow': { shadowColor: '#ffffff' } };
  expect(Object.entries(masked).map(([id, params]) => darkest('title', [effect(id, params, { masks })]))).toEqual([255, 255, 255]);
});

test.each(['motion', 'transform'])('a photo shows all its detail under "%s", on its clip and on an adjustment layer', async (id) => {
  // Stripes of four pixels. Reduced to the frame's width of 80 they would be one pixel each.
  const { data } = picture(320, 180, (x) => (x & 4 ? [255, 255, 255, 255] : [0, 0, 0, 255]));
  const image = await createImageBitmap(new ImageData(new Uint8ClampedArray(data), 320, 180));
  const how = options({ photo: { data: new Uint8Array(0), image, width: 320, height: 180, at: 0 } });
  // The photo is four times as large as the frame, so a scale of 400 shows it pixel for pixel.
  // Taking it from a copy in the frame's size would bring greys between 0 and 255.
  const effects = [effect(id, { scale: 400, scaleHeight: 400 })];
  for (const fields of [{ effects }, { effects: [effect('crop', { left: 10 }), ...effects] }, { adjustments: [{ clipId: 'above', clipTime: 0, effects }] }]) {
    const at = drawn(compositor, graph(80, 45, [layer('photo', fields)]), how);
    expect(new Set(Array.from({ length: 40 }, (_, x) => at(20 + x, 20)[0]))).toEqual(new Set([0, 255]));
  }
});

test('a film with transparency has no dark rim in another size', async () => {
  const [white, clear] = [[255, 255, 255, 255], [0, 0, 0, 0]] as const;
  // The clear pixels are black underneath, which would darken the disc's edge if they were mixed
  // without regard to transparency.
  const { data } = picture(80, 80, (x, y) => (Math.hypot(x - 40, y - 40) < 25 ? white : clear));
  const image = new VideoFrame(data, { format: 'RGBA', codedWidth: 80, codedHeight: 80, timestamp: 0 });
  const how = options({ film: { data: new Uint8Array(0), image, width: 80, height: 80, at: 0 }, back: plain(4, 4, white) });
  for (const isPrepared of [false, true]) {
    const fresh = new GpuCompositor(new OffscreenCanvas(16, 16));
    // One frame in the film's own size and two smaller ones, where neighbouring pixels have to be
    // mixed.
    for (const side of [80, 72, 40]) {
      const frame = graph(side, side, [layer('back'), layer('film')]);
      if (isPrepared) await fresh.prepare(frame, how);
      drawn(fresh, frame, how);
      expect([isPrepared, side, Math.min(...fresh.readPixels())]).toEqual([isPrepared, side, 255]);
    }
    fresh.dispose();
  }
  image.close();
});

test('fine detail under a wide blur is spread out, not repeated', () => {
  // A single white column, so whatever appears elsewhere was put there by the blur.
  const line = { line: picture(200, 40, (x) => (x === 100 ? [255, 255, 255, 255] : [0, 0, 0, 0])) };
  const profile = (effectId: string, params: EffectInstance['params']) => {
    const at = drawn(compositor, graph(200, 40, [layer('line', { effects: [effect(effectId, params)] })]), options(line));
    // Reads from just beside the line outwards, in steps of two up to column 179.
    return Array.from({ length: 40 }, (_, x) => at(101 + x * 2, 20)[0] ?? 0);
  };
  const shadow = { shadowColor: '#ffffff', opacity: 100, distance: 0, projectionDistance: 0, shadowOnly: true };
  const cases: [string, EffectInstance['params']][] = [
    ['drop-shadow', { ...shadow, softness: 24 }], ['radial-shadow', { ...shadow, softness: 12 }], ['bokeh-blur', { blurRadius: 48 }], ['vr-blur', { blurriness: 48 }],
  ];
  for (const [id, params] of cases) {
    const seen = profile(id, params);
    // Brightness may only fall with the distance, give or take 1. A blur that takes too few
    // samples would show the line again further out, as a rise.
    expect([id, seen[0]! > 0, seen.every((value, x) => value <= (seen[x - 1] ?? 255) + 1)]).toEqual([id, true, true]);
  }
});

test('generators', () => {
  const made = (fields: object) =>
    draw([layer('x', { source: { itemId: 'x', sourceFrame: 0, ...fields } })], {}, { background: 'checker', fps: 25 });
  expect(made({ generator: 'black' })(3, 3)).toEqual(BLACK);
  expect(made({ generator: 'color-matte', color: '#336699' })(3, 3)).toEqual([0x33, 0x66, 0x99, 255]);
  // Nothing is drawn by the generator, so the checkered background shows through.
  expect(made({ generator: 'transparent' })(0, 17)).toEqual([33, 33, 33, 255]);
  const bars = made({ generator: 'bars-and-tone' });
  // 191 is three quarters of 255. The last row is read as well, because the lower part of the
  // picture has a pattern of its own.
  near(bars(7, 3), [191, 191, 0, 255]);
  near(bars(7, 16), [255, 255, 255, 255]);
});

test('what is made with a size of its own keeps its shape', () => {
  const matte = { itemId: 'x', sourceFrame: 0, generator: 'color-matte', color: '#ff0000', width: 900, height: 900 } as const;
  // The 900 by 900 pixels are fitted like the red square of 16: the shape counts, not the size.
  const fitted = draw([layer('x', { source: matte })]);
  expect([fitted(6, 9), fitted(8, 9), fitted(24, 9), fitted(25, 9)]).toEqual([BLACK, RED, RED, BLACK]);
  const small = draw([layer('x', { source: { ...matte, width: 10, height: 4 }, placement: 'none' })]);
  // Kept at 10 by 4, it covers columns 11 to 20 and rows 7 to 10.
  expect([small(10, 9), small(11, 8), small(20, 9), small(21, 9), small(16, 6)]).toEqual([BLACK, RED, RED, BLACK, BLACK]);
});

test('the counting leader is round, counts its own frames and sweeps clockwise', () => {
  const leader = (sourceFrame: number) => {
    const source = { itemId: 'x', sourceFrame, generator: 'counting-leader' } as const;
    return drawn(compositor, graph(160, 90, [layer('x', { source })]), options({}, { fps: 25 }));
  };
  // The frame is 160 by 90, so the ring has a radius of 0.45 × 90 = 40.5 around (80, 45). If it
  // were stretched with the frame, the points at the sides would miss it.
  const start = leader(0);
  // The ring's radius is 0.45 of the shorter side, across and down.
  for (const [x, y] of [[120, 40], [40, 40], [76, 85], [76, 5]] as const) expect(start(x, y)[0]).toBe(255);
  // Frame 12 of 25 is just short of half a turn. From the top clockwise, the right side has been
  // swept and is bright, while the left is still dark.
  const half = leader(12);
  near([half(100, 30)[0] ?? 0, half(60, 30)[0] ?? 0], [179, 51]);
  // A 7 has no stroke at its lower left, the 0 at the end has.
  expect([leader(25)(75, 50)[0], leader(25 * 30)(75, 50)[0]]).toEqual([51, 255]);
});

test('text effects write on the picture', () => {
  const text = (effectId: string, params: EffectInstance['params'], fields = {}) => {
    const at = drawn(
      compositor, graph(160, 90, [layer('grey', { effects: [effect(effectId, params)] })], fields), options(pictures),
    );
    const reds = Array.from({ length: 160 * 90 }, (_, pixel) => at(pixel % 160, Math.floor(pixel / 160))[0] ?? 0);
    // The grey picture has 128, so only white parts of the text or its box are counted.
    return reds.filter((value) => value > 220).length;
  };
  const look = { position: [0.5, 0.5], size: 30, textColor: '#ffffff', opacity: 100, showBox: false };
  expect(text('simple-text', { ...look, text: 'M' })).toBeGreaterThan(50);
  expect(text('simple-text', { ...look, text: '' })).toBe(0);
  expect(text('timecode', look)).toBeGreaterThan(100);
  // Without settings it says "Text", on no box.
  expect(text('simple-text', {})).toBe(text('simple-text', { ...look, size: 8, text: 'Text' }));
  // Where pixels are seen twice as wide, it takes half as many.
  const boxed = { ...look, text: 'MM', showBox: true, boxColor: '#ffffff' };
  // Box and letters are both white, so the count is the area covered. The shares are compared to
  // within 0.05, because edges fall on whole pixels.
  expect(text('simple-text', boxed, { pixelAspect: 2 }) / text('simple-text', boxed)).toBeCloseTo(0.5, 1);
});
