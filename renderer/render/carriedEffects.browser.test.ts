/*
 * Checks that effects and their masks stay with the picture when a motion moves, turns or enlarges
 * it. Clips or plain lists of effects are drawn at clip time 10 and the pixels are judged by
 * pictures made for the purpose: one whose colours are coordinates, one with striped letters, a
 * smooth one and some with stripes one pixel wide. Several tests draw the same clip with and
 * without its masked effects, so that the plain drawing tells where things are and the other what
 * was done to them.
 */
import { afterAll, expect, test } from 'vitest';
import { VIDEO_EFFECTS } from '../../src/core/catalogue/effectRegistry';
import type { FrameScaling } from '../../src/core/model/clip';
import { createClip } from '../../src/core/model/clip';
import type { EffectInstance, Mask } from '../../src/core/model/effects';
import { storedFixedEffect } from '../model/attributes/clipEffects';
import { animated } from '../model/effects/effects';
import { isCarriable } from '../model/effects/stages';
import { GpuCompositor } from './compositor';
import { createMask } from './masks/mask';
import type { Rgba } from './testing/graphs';
import { drawn, effect, graph, layer, options, picture } from './testing/graphs';

const compositor = new GpuCompositor(new OffscreenCanvas(16, 16));
afterAll(() => compositor.dispose());

/** Milliseconds. Every effect's shader is compiled twice. */
const PATIENCE = 180_000;

const [WIDTH, HEIGHT] = [160, 90];

/** A square whose red and green tell each of its places. */
const places = picture(240, 240, (x, y) => [x, y, 200, 255]);

/** By how the square lies in the frame: its width and height in frames. */
const SIZES: [scaling: FrameScaling | undefined, width: number, height: number][] = [
  [undefined, HEIGHT / WIDTH, 1], ['fill-frame', 1, WIDTH / HEIGHT], ['none', 240 / WIDTH, 240 / HEIGHT], ['fit-blur', HEIGHT / WIDTH, 1],
];

/**
 * "animated" is drawn at frame 10, between its two keys, so a mask has to follow values that no
 * key holds.
 */
const MOTIONS: Record<string, EffectInstance['params']> = {
  'made larger': { scale: 150 },
  'made smaller': { scale: 60 },
  moved: { position: [0.35, 0.6] },
  turned: { scale: 120, rotation: 25 },
  stretched: { uniformScale: false, scale: 70, scaleWidth: 130 },
  animated: { position: animated([0, [0.3, 0.3]], [20, [0.7, 0.8]]), scale: animated([0, 80], [20, 160]) },
};

/**
 * What a mask should cover, worked out apart from the code that draws it.
 */
type Inside = (x: number, y: number) => boolean;

/** In places of the frame as it was when it was masked. */
const SHAPES: [mask: Partial<Mask>, isInside: Inside][] = [
  [createMask('rectangle', [[0.2, 0.1], [0.45, 0.5]]), (x, y) => x > 0.2 && x < 0.45 && y > 0.1 && y < 0.5],
  [createMask('ellipse', [[0.3, 0.2], [0.7, 0.6]]), (x, y) => Math.hypot((x - 0.5) / 0.2, (y - 0.4) / 0.2) < 1],
  [createMask('bezier', [[0.3, 0.3], [0.8, 0.3], [0.3, 0.9]]), (x, y) => x > 0.3 && y > 0.3 && (x - 0.3) / 0.5 + (y - 0.3) / 0.6 < 1],
];

/**
 * Four scalings, six motions, three shapes, each mask plain and inverted: 144 cases in one test.
 */
const CASES = SIZES.flatMap(([scaling, width, height]) => Object.keys(MOTIONS).flatMap((motion) => SHAPES.flatMap(([mask, isInside]) =>
  [false, true].map((inverted) => ({ scaling, width, height, motion, mask, isInside, inverted })))));

/** The frame's pixels with a clip's picture in it, ten frames after its start. */
function shown(effects: readonly EffectInstance[], placement: FrameScaling | undefined, source = places): (x: number, y: number) => number[] {
  return drawn(compositor, graph(WIDTH, HEIGHT, [layer('a', { effects: [...effects], placement, clipTime: 10 })]), options({ a: source }));
}

test('a mask stays on its place of the picture, however that lies in the frame and moves', () => {
  // Failures are collected and not thrown, so one run names each case that is wrong.
  const bad: string[] = [];
  for (const { scaling, width, height, motion, mask, isInside, inverted } of CASES) {
    const masked = effect('invert-video', {}, { masks: [{ ...mask, feather: 0, inverted } as Mask] });
    // Inverted cases also get a flip. It stays in the plain drawing too, so the colours there
    // still tell the right place.
    const clip = createClip({ frameScaling: scaling, effects: [masked, ...inverted ? [effect('vertical-flip')] : []] });
    Object.assign(storedFixedEffect(clip, 'motion').params, MOTIONS[motion]);
    // First the drawing without the masked effect, which serves as a map, then the one with it.
    const [plainly, changed] = [clip.effects.filter(({ masks }) => !masks), clip.effects].map((effects) => shown(effects, scaling));
    let [kept, hidden, wrong] = [0, 0, 0];
    for (let x = 4; x < WIDTH - 3; x += 3) {
      for (let y = 4; y < HEIGHT - 3; y += 3) {
        const [red = 0, green = 0, blue = 0] = plainly!(x, y);
        // Looks three pixels away in four directions for something other than the picture. The
        // loops keep a border of at least three pixels so that these reads stay within the frame.
        const isAtEdge = [[1, 1], [1, -1], [-1, 1], [-1, -1]].some(([right, down]) => plainly!(x + 3 * right!, y + 3 * down!)[2] !== 200);
        if (isAtEdge) continue;
        // Turns a colour back into a place of the frame before the motion. A red of 60 is a
        // quarter of the way across; with no scaling set the square is 0.5625 of the frame wide,
        // so it lies at (0.25 - 0.5) * 0.5625 + 0.5 = 0.36.
        const at = (across: number, down: number) => isInside((red / 240 + across - 0.5) * width + 0.5, (green / 240 + down - 0.5) * height + 0.5);
        // The place itself and sixteen around it, at 0.03 of the picture's size.
        const near = [at(0, 0), ...Array.from({ length: 16 }, (_, i) => at(0.03 * Math.cos(i * Math.PI / 8), 0.03 * Math.sin(i * Math.PI / 8)))];
        // They disagree near the mask's border, where resampling may mix both sides. Such pixels
        // are skipped.
        if (new Set(near).size > 1) continue;
        // Covered by a plain mask, or left free by an inverted one.
        const isHidden = near[0] !== inverted;
        const expected = isHidden ? [255 - red, 255 - green, 255 - blue] : [red, green, blue];
        if (isHidden) hidden++;
        else kept++;
        if (expected.some((value, k) => Math.abs(value - changed!(x, y)[k]!) > 6)) wrong++;
      }
    }
    const name = `${scaling}, ${motion}, ${mask.kind}${inverted ? ', inverted' : ''}`;
    // With hardly any pixels on one side a case would prove nothing, so that counts as a failure
    // too.
    if (!(kept > 15 && hidden > 15 && wrong === 0)) bad.push([name, kept, hidden, wrong].join(' '));
  }
  expect(bad).toEqual([]);
}, PATIENCE);

/** A name on grey. Its letters are stripes. */
const name = picture(240, 240, (x, y): Rgba => {
  // Six stripes of 8 pixels, white and black in turn, from x = 88 to 136.
  const value = x >= 88 && x < 136 && y >= 80 && y < 104 ? (Math.floor(x / 8) % 2) * 255 : 128;
  return [value, value, value, 255];
});

/** Whether any row or column turns from dark to bright and back several times within a few pixels. */
function isReadable(at: (x: number, y: number) => number[]): boolean {
  const hasLetters = (length: number, value: (i: number) => number) => {
    // The strong steps between neighbours, each with its position. Changes of 40 or less don't
    // count as an edge.
    const steps = Array.from({ length: length - 1 }, (_, i) => [i, value(i + 1) - value(i)] as const).filter(([, step]) => Math.abs(step) > 40);
    // A turn is a strong step whose sign is opposite to that of the strong step before it.
    const turns = steps.filter(([, step], i) => i > 0 && step * steps[i - 1]![1] < 0).map(([i]) => i);
    // Three turns within less than 30 pixels. Near the end turns[i + 2] is undefined and the
    // comparison is false.
    return turns.some((first, i) => turns[i + 2]! < first + 30);
  };
  // Columns are searched as well, since a motion may turn the stripes.
  return Array.from({ length: HEIGHT }, (_, y) => y).some((y) => hasLetters(WIDTH, (x) => at(x, y)[0]!))
    || Array.from({ length: WIDTH }, (_, x) => x).some((x) => hasLetters(HEIGHT, (y) => at(x, y)[0]!));
}

test.each<[string, EffectInstance['params']]>([
  ['gaussian-blur', { blurriness: 24 }], ['bokeh-blur', { blurRadius: 16 }], ['mosaic', { horizontalBlocks: 8, verticalBlocks: 5 }],
])('a name under "%s" can’t be read, whatever moves it', (id, params) => {
  const masks = [{ ...createMask('ellipse', [[0, 0], [0.9, 0.65]]), feather: 4 }];
  for (const scaling of [undefined, 'fill-frame', 'none'] as const) {
    for (const motion of ['made larger', 'moved', 'turned', 'animated']) {
      const clip = createClip({ frameScaling: scaling, effects: [effect(id, params, { masks })] });
      Object.assign(storedFixedEffect(clip, 'motion').params, MOTIONS[motion]);
      const [plainly, hidden] = [clip.effects.filter((each) => !each.masks), clip.effects].map((effects) => isReadable(shown(effects, scaling, name)));
      // The name must be readable without the effect, or being unreadable with it would mean
      // nothing.
      expect([scaling, motion, plainly, hidden]).toEqual([scaling, motion, true, false]);
    }
  }
});

test('whatever acts before a motion looks the same, drawn before it or carried along', () => {
  // Smooth waves, so that a slight difference in sampling changes the colours only a little.
  const soft = picture(320, 180, (x, y) => [128 + 100 * Math.sin(x / 30), 128 + 100 * Math.cos(y / 25), 128 + 100 * Math.sin((x + y) / 40), 255]);
  // Reaches nine frames beyond the frame, so it hides nothing of the motion. It is there to have
  // the motion drawn in another way with the same result.
  const everywhere = { ...createMask('rectangle', [[-9, -9], [9, 9]]), feather: 0 };
  const motion = effect('motion', { scale: 180, rotation: 15, position: [0.6, 0.45] });
  const differing = VIDEO_EFFECTS.filter(({ id }) => isCarriable(effect(id))).flatMap(({ id, params }) => {
    // A default of 0 would often leave an effect without any visible result, so 20 is used
    // instead, or the maximum if that is lower.
    const settings = Object.fromEntries(params.filter(({ type }) => type === 'number').map((param) => [param.id, Number(param.default) || Math.min(20, param.max ?? 20)]));
    const [carried, before] = [motion, { ...motion, masks: [everywhere] }].map((last) => shown([effect(id, settings), last], undefined, soft));
    let sum = 0;
    for (let x = 20; x < WIDTH - 20; x += 2) for (let y = 20; y < HEIGHT - 20; y += 2) carried!(x, y).forEach((value, k) => { sum += Math.abs(value - before!(x, y)[k]!); });
    // Every second pixel in both directions is a quarter of the area, and four channels are summed
    // for each. The two cancel out, so dividing by the whole area gives the mean per channel.
    const mean = sum / (WIDTH - 40) / (HEIGHT - 40);
    return mean > 4 ? [`${id} ${mean.toFixed(1)}`] : [];
  });
  expect(differing).toEqual([]);
}, PATIENCE);

test.each(['lens-distortion', 'edge-feather', 'twirl', 'basic-3d'])('a picture with more detail than the frame keeps it where a motion enlarges it behind "%s"', (id) => {
  // Fitted into the frame the picture is halved, and a scale of 200 brings it back to one pixel
  // for one. Were it reduced to the frame's size first, the stripes would be grey before they are
  // enlarged.
  const fine = picture(2 * WIDTH, 2 * HEIGHT, (x): Rgba => [x % 2 * 255, 0, 0, 255]);
  const at = shown([effect(id), effect('motion', { scale: 200 })], undefined, fine);
  const steps = Array.from({ length: 60 }, (_, x) => Math.abs(at(x + 50, 40)[0]! - at(x + 51, 40)[0]!));
  // The weakest of 60 neighbouring pairs counts, so a single blurred spot fails.
  expect(Math.min(...steps)).toBeGreaterThan(200);
});

test('a graded picture keeps its detail where a motion enlarges it and leaves bars', () => {
  // A strip of 320 × 45. Fitted and then doubled it has that size again and lies between y = 22.5
  // and 67.5, so row 45 is in the picture and row 10 in the bar above it.
  const wide = picture(2 * WIDTH, HEIGHT / 2, (x): Rgba => [x % 2 * 255, 0, 0, 255]);
  const at = shown([effect('ruzudod', { contrast: 20 }), effect('motion', { scale: 200 })], undefined, wide);
  const steps = Array.from({ length: 60 }, (_, x) => Math.abs(at(x + 50, 45)[0]! - at(x + 51, 45)[0]!));
  expect([Math.min(...steps) > 200, at(80, 10)[0]]).toEqual([true, 0]);
});
