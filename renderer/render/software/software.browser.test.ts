/*
 * Draws the same frame graphs with the software renderer and the GPU compositor and compares them
 * pixel by pixel. Small helpers build the graphs: a scene of one layer, or a transition between
 * two sides. The measuring function draws each graph both ways and returns the share of pixels
 * that differ, which most comparisons expect to be 0; hard edges of transitions get a small
 * allowance, and random patterns are compared by their mean brightness. The last tests look at the
 * software renderer alone: rotated video, late or failing pictures, colour tables and closing.
 * Both renderers are shared by the tests and disposed of at the end.
 */
import { afterAll, expect, test } from 'vitest';
import { createCaptionStyle } from '../../../src/core/model/captions';
import { BLEND_MODES } from '../../../src/core/catalogue/blendModes';
import { VIDEO_TRANSITIONS } from '../../../src/core/catalogue/transitionRegistry';
import { ownTransitionParams } from '../../../src/core/catalogue/transitions/common';
import type { FrameScaling } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { DecodedFrame, FrameGraph, FrameLayer, LayerSide } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import type { Transition } from '../../../src/core/model/transitions';
import { rational } from '../../../src/core/time/rational';
import { ownSide } from '../../model/frameGraph/sides';
import { GpuCompositor } from '../compositor';
import type { Rgba } from '../testing/graphs';
import { drawn, effect, graph, layer, options, picture, plain } from '../testing/graphs';
import { withInnerCaptions } from './innerCaptions';
import type { SoftwareEffect } from './softwareEffects';
import { SoftwareRenderer } from './softwareRenderer';

const compositor = new GpuCompositor(new OffscreenCanvas(16, 16));
const software = new SoftwareRenderer();
afterAll(() => {
  compositor.dispose();
  software.dispose();
});

const [WIDTH, HEIGHT] = [64, 48];
/**
 * Two pictures come from this canvas: "word" hands out the canvas itself, "logo" a bitmap of it.
 * The text has to be drawn before the bitmap is made, which the order of the entries in pictures
 * ensures.
 */
const wordCanvas = new OffscreenCanvas(WIDTH, HEIGHT);

/**
 * The data stays empty because the picture is in the image. Around the letters the canvas is
 * transparent, so layers below show through.
 */
function word(): DecodedFrame {
  const context = wordCanvas.getContext('2d');
  if (!context) throw new Error('no 2D canvas');
  context.font = '30px sans-serif';
  context.fillStyle = '#ffcc88';
  context.fillText('Sea', 4, 34);
  return { data: new Uint8Array(0), image: wordCanvas, width: WIDTH, height: HEIGHT, at: 0 };
}

/**
 * The slopes are chosen for these sizes so that no channel leaves 0 to 255: at the last pixel, x =
 * 63 and y = 47, "dawn" has 209, 245 and 51. Steeper ones would wrap or clip and hide differences.
 * "mist" is the one whose alpha changes gradually, from 0 at the left to 252 at the right.
 */
const pictures: Record<string, DecodedFrame> = {
  dawn: picture(WIDTH, HEIGHT, (x, y) => [20 + 3 * x, 10 + 5 * y, 240 - 3 * x, 255]),
  field: picture(WIDTH, HEIGHT, (x, y) => [255 - 3 * x, 100 + 3 * y, x * y / 12, 255]),
  mist: picture(WIDTH, HEIGHT, (x, y) => [200, 4 * x, 5 * y, 4 * x]),
  large: picture(3 * WIDTH, 3 * HEIGHT, (x, y) => [20 + x, 10 + y, 240 - x, 255]),
  wide: picture(96, 32, (x, y) => [20 + 2 * x, 10 + 7 * y, 240 - 2 * x, 255]),
  sign: picture(WIDTH, HEIGHT, (x, y) => [255, 3 * x, 4 * y, x > 3 && x < WIDTH - 4 && y > 3 && y < HEIGHT - 4 ? 255 : 0]),
  word: word(),
  // As photos are decoded.
  logo: { data: new Uint8Array(0), image: await createImageBitmap(wordCanvas), width: WIDTH, height: HEIGHT, at: 0 },
};

/** The share of the picture where the two renderers differ by more than two levels. */
async function difference(frame: FrameGraph): Promise<number> {
  // Both renderers get their pictures from the same options, so a difference can only come from
  // the drawing.
  const how = options(pictures, { fps: 25 });
  const byCard = drawn(compositor, frame, how);
  const { data, width, height } = await software.render(frame, how.frameFor, { fps: 25 });
  expect([width, height]).toEqual([frame.width, frame.height]);
  const differs = (_: unknown, pixel: number) => byCard(pixel % width, Math.floor(pixel / width))
    .some((value, channel) => Math.abs(value - (data[pixel * 4 + channel] ?? NaN)) > 2);
  // The empty entries only supply indices, which the callback turns into columns and rows. At 64
  // by 48 there are 3072 pixels, so a single differing one already gives about 0.0003, and a limit
  // of 0.005 lets 15 of them pass.
  return Array.from({ length: width * height }).filter(differs).length / (width * height);
}

/**
 * The first fields go to the only layer, the second to the graph around it. The picture is named
 * last, as most scenes make do with "dawn".
 */
const scene = (fields: Partial<FrameLayer>, of: Partial<FrameGraph> = {}, itemId = 'dawn') =>
  graph(WIDTH, HEIGHT, [layer(itemId, fields)], of);

/** Settings under which every effect is seen. */
const EFFECTS: Record<SoftwareEffect, EffectInstance['params'][]> = {
  motion: [
    { scale: 50 }, { scale: 150, position: [0.4, 0.6], rotation: 20, uniformScale: false, scaleWidth: 120 },
  ],
  opacity: [{ opacity: 50 }],
  transform: [{ scaleHeight: 50, opacity: 60 }, { scaleHeight: 250, rotation: 30, anchorPoint: [0.4, 0.5] }],
  crop: [{}, { left: 25, bottom: 25 }, { left: 20, edgeFeather: 20 }, { right: 20, top: 10, zoom: true }],
  'horizontal-flip': [{}],
  'vertical-flip': [{}],
  'brightness-contrast': [{ brightness: 20, contrast: 30 }],
  'black-and-white': [{}],
  'gamma-correction': [{ gamma: 2.2 }, { gamma: 0.5 }],
  levels: [{ inBlack: 20, inWhite: 200, gamma: 1.4, outBlack: 10, outWhite: 240 }, { inBlack: 128, inWhite: 128 }],
  posterize: [{}],
  threshold: [{}],
  solarize: [{}],
  mosaic: [{}, { horizontalBlocks: 7, sharpColors: true }, { horizontalBlocks: 3.4, verticalBlocks: 2.3 }],
  'gaussian-blur': [{ blurriness: 4 }, { blurriness: 9, dimensions: 'vertical' }],
  sharpen: [{ amount: 100 }],
  tint: [{}, { mapBlack: '#102030', mapWhite: '#ffeedd', amount: 70 }],
  'color-balance-rgb': [{ red: 130, blue: 60 }, { red: 130, blue: 60, preserveLuminosity: true }],
  ruzudod: [
    { exposure: 0.4, temperature: 30, tint: 20, contrast: 20, saturation: 130, whites: 20, blacks: -20 },
    { highlights: 50, shadows: -50 }, { highlights: -90, shadows: 90 },
    { rgbCurve: [0, 0, 0.3, 0.5, 1, 1], redCurve: [0, 0.1, 1, 0.9] },
    { shadowsWheel: [0.1, 0, 0], highlightsWheel: [0, -0.2, 0], midtonesLuma: 10 },
    { vignetteAmount: -2 }, { vignetteAmount: 1, vignetteRoundness: 100, vignetteMidpoint: 20 },
  ],
  'alpha-adjust': [{ opacity: 50 }, { opacity: 40, invertAlpha: true, maskOnly: true }],
  'edge-feather': [{}, { amount: 8 }],
  replicate: [{ count: 3 }],
  'channel-mixer': [{ rg: 30, bb: 50 }, { rg: 30, monochrome: true }],
  'color-key': [{ keyColor: '#805080', colorTolerance: 20, edgeFeather: 20, edgeThin: 2 }],
  'luma-key': [{ threshold: 40, cutoff: 20 }],
  'find-edges': [{}, { invert: true, blendWithOriginal: 30 }],
  'time-remapping': [{}],
  'proc-amp': [
    { brightness: 20, contrast: 130, saturation: 50 }, { hue: 70, saturation: 150, splitScreen: true, split: 70 },
  ],
};

/**
 * Each set of settings becomes a test of its own, so a failure names the effect together with the
 * values that caused it.
 */
const effects = Object.entries(EFFECTS).flatMap(([id, settings]) => settings.map((params) => [id, params] as const));

// Half size is compared as well because lengths that are set in pixels have to shrink with the
// picture. A renderer that ignored the scale would still pass at full size.
test.each(effects)('%s %o looks as the compositor draws it, also at half size', async (id, params) => {
  const changed = { effects: [effect(id, params)] };
  expect(await difference(scene(changed))).toBe(0);
  expect(await difference(scene(changed, { scale: 0.5 }))).toBe(0);
});

// The cases take the paths where the renderers could easily part. The leader inside a sequence of
// 50 frames per second stands at 40 / 50 = 0.8 seconds; by the outer rate of 25 it would be at
// 1.6. Nested sources, adjustments and placements are combined with effects since the order of
// moving and colouring matters. "lost" has no entry in pictures, so its layer is left out and the
// one below must stay as it was.
test.each<[name: string, frame: FrameGraph]>([
  ...['black', 'transparent', 'color-matte', 'bars-and-tone', 'counting-leader'].flatMap((generator) =>
    [[161, 91], [560, 315], [1920, 1080], [333, 517]].map(([width = 0, height = 0]): [string, FrameGraph] => {
      // A generator without a size of its own is drawn as large as the frame, so the odd and
      // upright sizes test its rounding. Frame 31 at 25 frames per second is 1.24 seconds, which
      // catches the leader between two whole seconds.
      const source = { itemId: 'x', sourceFrame: 31, generator, color: '#336699' } as FrameLayer['source'];
      return [`${generator} of ${width} pixels`, graph(width, height, [layer('x', { source })])];
    })),
  ['a square leader', graph(512, 256, [layer('x', { source: { itemId: 'x', sourceFrame: 31, generator: 'counting-leader', width: 900, height: 900 } })])],
  ...['none', 'fill-frame', undefined, 'fit-blur'].flatMap((placement) =>
    ['wide', 'large'].map((itemId): [string, FrameGraph] =>
      [`a ${itemId} picture by ${placement}`, graph(480, 270, [layer(itemId, { placement: placement as FrameScaling })])])),
  ['a picture three times as large', scene({}, {}, 'large')],
  ['the simple editor\'s crop', scene({ effects: [effect('crop', { left: 25, movriCrop: true, zoom: true })] })],
  ['a crop with soft edges', scene({ effects: [effect('crop', { left: 25, movriCrop: true, edgeFeather: 20 })] })],
  ['a crop that is made smaller', scene({ effects: [effect('crop', { left: 25, bottom: 20 }), effect('motion', { scale: 50 })] }, {}, 'large')],
  ...[undefined, 'fill-frame'].map((placement): [string, FrameGraph] => [`a picture by ${placement} that is coloured, and then moved`, scene({
    placement: placement as FrameScaling,
    effects: [
      effect('ruzudod', { vignetteAmount: -2, exposure: 0.4 }), effect('proc-amp', { saturation: 40, splitScreen: true, split: 40 }),
      effect('motion', { scale: 140, position: [0.45, 0.6], rotation: 10 }),
    ],
  }, {}, 'wide')]),
  ['a word over a picture', graph(WIDTH, HEIGHT, [layer('dawn'), layer('word', { opacity: 0.7 })])],
  ['a logo over a picture', graph(WIDTH, HEIGHT, [layer('dawn'), layer('logo', { effects: [effect('tint')] })])],
  ['a sign without bars over a picture', graph(480, 270, [layer('dawn'), layer('sign', { placement: 'fit-blur' })])],
  ['half transparent layers', graph(WIDTH, HEIGHT, [layer('dawn'), layer('mist'), layer('mist', { opacity: 0.5 })])],
  ['a sequence in the sequence', scene({
    source: { itemId: 'x', sourceFrame: 0, nested: scene({ effects: [effect('tint')] }), width: WIDTH, height: HEIGHT },
    effects: [effect('motion', { scale: 50 })],
  })],
  ['a leader in a sequence at another rate', scene({ source: {
    itemId: 'x', sourceFrame: 40, rate: rational(50), width: 512, height: 256,
    nested: graph(512, 256, [layer('x', { source: { itemId: 'x', sourceFrame: 40, generator: 'counting-leader' } })]),
  } })],
  ['an adjustment at its own time', scene({
    clipTime: 90,
    adjustments: [{ clipId: 'above', clipTime: 5, effects: [effect('brightness-contrast', { brightness: fadeTo(100, 10) })] }],
  })],
  ...['normal', 'soft-light', 'luminosity'].map((blendMode): [string, FrameGraph] => [`an adjustment that lies over the picture by "${blendMode}"`, scene({
    effects: [effect('crop', { right: 50 })],
    adjustments: [{
      clipId: 'above', clipTime: 0, blending: { opacity: 0.4, blendMode },
      effects: [effect('brightness-contrast', { brightness: 60 }), effect('alpha-adjust', { opacity: 70 }), effect('transform', { position: [0.75, 0.5] })],
    }],
  })]),
  ['a missing picture', graph(WIDTH, HEIGHT, [layer('dawn'), layer('lost')])],
])('%s looks as the compositor draws it', async (_name, frame) => {
  expect(await difference(frame)).toBe(0);
});

test.each(BLEND_MODES.filter((mode) => mode !== 'dissolve'))('%s looks as the compositor draws it', async (blendMode) => {
  // The two upper layers are see-through in different ways: "field" is opaque and gets its
  // transparency from the layer, "mist" has it in its own pixels.
  for (const over of [layer('field', { blendMode, opacity: 0.6 }), layer('mist', { blendMode })]) {
    expect(await difference(graph(WIDTH, HEIGHT, [layer('dawn'), over]))).toBe(0);
    // The lowest layer has nothing to blend with, not even the black behind the film.
    expect(await difference(graph(WIDTH, HEIGHT, [over]))).toBe(0);
  }
});

/** From 0 to a value over some frames. */
function fadeTo(value: number, frames: number): EffectInstance['params'][string] {
  // With fadeTo(100, 10) the value is 50 at frame 5. The adjustment above, at its own time 5, gets
  // that half, while its layer's time of 90 lies beyond the last keyframe; mixing up the two times
  // therefore shows.
  return { animated: true, value: 0, keyframes: [[0, 0], [frames, value]].map(([time = 0, at = 0]) =>
    ({ time, value: at, interpolation: 'linear' as const })) };
}

/**
 * Begins with what a plain layer has as its own side, so a test only names what differs, such as
 * time, opacity or effects.
 */
const side = (itemId: string, fields: Partial<LayerSide> = {}): LayerSide => ({ ...ownSide(layer(itemId)), ...fields });

/**
 * The layer's own picture isn't drawn once there is a transition: the two sides take its place. A
 * side that is left out counts as transparent, as at the free edge of a clip. Params among the
 * settings replace the empty ones.
 */
function joined(
  effectId: string, progress: number, outgoingSide?: LayerSide, incomingSide?: LayerSide, settings: Partial<Transition> = {}, of: Partial<FrameGraph> = {},
): FrameGraph {
  const instance = { effectId, params: {}, ...settings } as Transition;
  return scene({ clipTime: 7, transition: { instance, progress, outgoingSide, incomingSide } }, of);
}

/** Graphics cards differ among each other about their patterns. */
const RANDOM = ['paint-splatter', 'random-blocks', 'random-wipe', 'vr-gradient-wipe', 'vr-light-leaks', 'vr-random-blocks'];
/**
 * The list of booleans sets the order: the transitions with random patterns come first, the others
 * second.
 */
const [patterned, plainly] = [true, false].map((isRandom) => VIDEO_TRANSITIONS.filter(({ id }) => RANDOM.includes(id) === isRandom));

test.each(plainly!)('$id looks as the compositor draws it, whatever is chosen', async (transition) => {
  // One setting is changed at a time: a menu with three entries gives three choices, a point gives
  // one, and params of other types without options give none. Settings that a choice doesn't name
  // are missing from its params.
  const choices = ownTransitionParams(transition).flatMap(({ id, type, options = [] }): Transition['params'][] =>
    (type === 'point' ? [{ [id]: [0.2, 0.7] }] : options.map(({ value }) => ({ [id]: value }))));
  // A border and smooth edges go with every choice, since they make the shape of a transition
  // visible where two similar colours meet. Only the first round does without them.
  const edges: Partial<Transition> = { borderWidth: 6, borderColor: '#ffee00', antiAliasQuality: 'high' };
  for (const settings of [{}, edges, ...choices.map((params) => ({ ...edges, params }))]) {
    // 0 and 1 are the ends, where one picture should stand alone; the two between are uneven so
    // that edges seldom fall on the middle of the frame. Settings and progress are part of the
    // expected list only to be named when a comparison fails.
    for (const progress of [0, 0.31, 0.73, 1]) {
      const frame = (scale: number) => joined(transition.id, progress, side('dawn'), side('field'), settings, { scale });
      // Where an edge goes through the middle of a pixel, either side is right.
      for (const scale of [1, 0.5]) expect([settings, progress, await difference(frame(scale)) < 0.005]).toEqual([settings, progress, true]);
    }
  }
});

test.each(patterned!)('$id shows as much of both pictures as the compositor does', async ({ id }) => {
  // One picture is black and the other an even 200, so the mean tells how much of the second is
  // seen: 60 stands for 30 per cent if the transition adds no light of its own.
  const shades = { dawn: plain(WIDTH, HEIGHT, [0, 0, 0, 255]), field: plain(WIDTH, HEIGHT, [200, 200, 200, 255]) };
  const how = options(shades, { fps: 25 });
  const mean = (reds: number[]) => reds.reduce((sum, red) => sum + red) / reds.length;
  for (const progress of [0.3, 0.7]) {
    const frame = joined(id, progress, side('dawn'), side('field'));
    const byCard = drawn(compositor, frame, how);
    const { data } = await software.render(frame, how.frameFor, { fps: 25 });
    const pixels = Array.from({ length: WIDTH * HEIGHT }, (_, at) => at);
    const [card, processor] = [mean(pixels.map((at) => byCard(at % WIDTH, Math.floor(at / WIDTH))[0]!)), mean(pixels.map((at) => data[at * 4]!))];
    // 30 of 200 levels allow the shares to differ by about 15 per cent of the picture, whatever
    // the pattern looks like.
    expect(Math.abs(card - processor)).toBeLessThan(30);
  }
});

test('a transition draws each side at its own time, or what there is of them', async () => {
  const fading = [effect('brightness-contrast', { brightness: fadeTo(100, 100) })];
  // The brightness rises by one each frame, so the outgoing side has 80 and the incoming one 5.
  // The layer's own time is 7: a side drawn by it, or by the time of the other, would come out
  // with a different brightness.
  const [out, into] = [side('dawn', { effects: fading, clipTime: 80, opacity: 0.8 }), side('field', { effects: fading, clipTime: 5 })];
  expect(await difference(joined('cross-dissolve', 0.4, out, into))).toBe(0);
  // At the edge of a single clip the picture fades into nothing.
  expect(await difference(joined('cross-dissolve', 0.4, out))).toBe(0);
  // A side whose picture is lost is not the same as an absent side: the remaining one is shown as
  // it is, without fading.
  expect(await difference(joined('cross-dissolve', 0.4, side('lost'), into))).toBe(0);
  expect(await difference(joined('iris-round', 0.4, out, into, { reverse: true }))).toBeLessThan(0.005);
});

test('what is turned, shaded or opened in a frame with oblong pixels looks as the compositor draws it', async () => {
  // Each pixel is seen a third wider than it is high. Turning or measuring distances by counting
  // pixels would slant the picture and stretch circles, so the aspect has to be taken into account
  // before and after.
  const oblong = { pixelAspect: 4 / 3 };
  for (const changed of [effect('motion', { rotation: 40 }), effect('transform', { scaleHeight: 250, rotation: 40 }), effect('ruzudod', { vignetteAmount: -5, vignetteRoundness: 100 })]) {
    expect(await difference(scene({ effects: [changed] }, oblong))).toBe(0);
  }
  expect(await difference(joined('iris-round', 0.4, side('dawn'), side('field'), {}, oblong))).toBeLessThan(0.005);
});

test('captions of a sequence inside another look as the compositor draws them', async () => {
  const captionStyles = { plain: { ...createCaptionStyle(), fontSize: 500, verticalAlign: 'middle' as const } };
  const nested = scene({}, { captions: [{ trackId: 't', cueId: 'c', text: 'MM' }] }, 'field');
  // The same inner sequence is used twice below, as a layer's source and as a side of a
  // transition, because captions have to be found on both ways into a graph.
  const inner: FrameLayer['source'] = { itemId: 'x', sourceFrame: 0, nested, width: WIDTH, height: HEIGHT };
  const cut = { effectId: 'wipe', params: {} } as unknown as Transition;
  const frames = [scene({ source: inner }), scene({ transition: { instance: cut, progress: 0.5, incomingSide: { ...side('x'), source: inner } } })];
  for (const frame of frames) {
    // The compositor finds the caption styles in the project and draws the text itself. The
    // software renderer gets a prepared graph instead, and its provider looks among the finished
    // captions first and then among the usual pictures.
    const how = options(pictures, { fps: 25, project: { items: {}, sequences: {}, captionStyles } as unknown as Project });
    const byCard = drawn(compositor, frame, how);
    const { graph: captioned, captions } = withInnerCaptions(frame, captionStyles);
    const { data } = await software.render(captioned, (source) => captions.get(source) ?? how.frameFor(source), { fps: 25 });
    for (let at = 0; at < WIDTH * HEIGHT; at++) expect(Math.abs(byCard(at % WIDTH, Math.floor(at / WIDTH))[0]! - data[at * 4]!)).toBeLessThan(4);
    // Without its captions the picture has to look different at this place. Otherwise the
    // comparison would also succeed if neither renderer drew any text.
    expect(byCard(10, 24)).not.toEqual(drawn(compositor, scene({ source: { ...inner, nested: { ...nested, captions: [] } } }), how)(10, 24));
  }
});

test('a transparent background stays so where nothing lies', async () => {
  const at = drawn(compositor, scene({}, {}, 'mist'), options(pictures, { background: 'transparent' }));
  const { data } = await software.render(scene({}, {}, 'mist'), () => pictures.mist, { fps: 25, background: [0, 0, 0, 0] });
  const pixel = (x: number, y: number) => Array.from(data.subarray((y * WIDTH + x) * 4, (y * WIDTH + x) * 4 + 4));
  // At x = 0 the source holds 200, 0 and 100 with an alpha of 0, and its colour must not survive
  // in the result. The other places have alphas of 80, 160 and 252 and are compared with the
  // compositor.
  expect(pixel(0, 20)).toEqual([0, 0, 0, 0]);
  for (const x of [20, 40, 63]) pixel(x, 20).forEach((value, channel) => expect(Math.abs(value - (at(x, 20)[channel] ?? NaN))).toBeLessThanOrEqual(2));
});

test('frames that are drawn at the same time stay apart, and nothing of one is left in the next', async () => {
  const frames = [
    scene({ effects: [effect('gaussian-blur', { blurriness: 4 })] }, {}, 'field'),
    scene({ effects: [effect('motion', { scale: 50 })] }, {}, 'mist'),
    joined('cross-dissolve', 0.4, side('dawn'), side('large')),
    graph(WIDTH, HEIGHT, [layer('lost')]),
  ];
  const drawing = (frame: FrameGraph) => software.render(frame, ({ itemId }) => pictures[itemId], { fps: 25, background: [0, 0, 0, 0] });
  // Drawing waits for pictures between its steps, so frames requested together can overlap. The
  // results made one after another serve as the measure for those made at once.
  const alone = [];
  for (const frame of frames) alone.push(await drawing(frame));
  expect(await Promise.all(frames.map(drawing))).toEqual(alone);
});

test('a film that is stored lying down stands upright', async () => {
  // Brightness takes the first 32 bytes, 8 by 4, and the two colour planes 8 bytes each; 128 there
  // means grey. Only the first two pixels of the top row are bright. Turned clockwise by 90
  // degrees, that row becomes the right column, so they end up at (3, 0) and (3, 1).
  const planes = new Uint8Array(48).fill(60, 0, 32).fill(128, 32).fill(235, 0, 2);
  const stored = new VideoFrame(planes, { format: 'I420', codedWidth: 8, codedHeight: 4, timestamp: 0 });
  const image = new VideoFrame(stored, { rotation: 90 } as VideoFrameInit);
  const { data } = await software.render(graph(4, 8, [layer('a')]), () => ({ data: new Uint8Array(0), image, width: 4, height: 8, at: 0 }), { fps: 25 });
  const isBright = (x: number, y: number) => data[(y * 4 + x) * 4]! > 200;
  expect([isBright(3, 0), isBright(3, 1), isBright(3, 2), isBright(0, 0)]).toEqual([true, true, false, false]);
  // The picture is still its owner's.
  expect(image.codedWidth).toBe(8);
  // A closed VideoFrame reports a coded width of 0, so the 8 above shows that drawing left it
  // open. Closing stays with whoever made the frames.
  for (const frame of [stored, image]) frame.close();
});

test('pictures may come later, and what goes wrong is told', async () => {
  const red: Rgba = [255, 0, 0, 255];
  const late = await software.render(graph(2, 2, [layer('a')]), () => Promise.resolve(plain(2, 2, red)), { fps: 25 });
  expect(Array.from(late.data.subarray(0, 4))).toEqual(red);
  // The first layer's picture is fine and the second one fails. An error ends the whole drawing
  // and arrives with its own message, whereas a provider that returns nothing only leaves out the
  // layer.
  await expect(software.render(graph(2, 2, [layer('a'), layer('b')]), async ({ itemId }) => {
    if (itemId === 'b') throw new Error('beach.mp4 is damaged');
    return plain(2, 2, red);
  }, { fps: 25 })).rejects.toThrow('beach.mp4 is damaged');
});

test('a look for other programs holds the grade, without its vignette', async () => {
  const grade = effect('ruzudod', { exposure: 1, vignetteAmount: -5, vignetteMidpoint: 0 });
  const { size, title, data } = await software.lookLut(grade, 'Dusk');
  // Red runs fastest in the table, then green, then blue, with three values per entry. Entry 8 of
  // 0 to 32 is 0.25, which an exposure of 1 doubles to 0.5; entry 32 would reach 2 and is held at
  // 1.
  const entry = (red: number, green: number, blue: number) => {
    const at = ((blue * size + green) * size + red) * 3;
    return Array.from(data.subarray(at, at + 3));
  };
  expect([size, title]).toEqual([33, 'Dusk']);
  expect([entry(8, 4, 0), entry(32, 0, 16)]).toEqual([[0.5, 0.25, 0], [1, 0, 1]]);
});

test('after it was closed it answers nothing more', async () => {
  const closed = new SoftwareRenderer();
  // The drawing is left unawaited so that closing meets it halfway. Its promise has to be
  // rejected, or whoever waits for it would wait forever. A renderer of its own is used because
  // the shared one is still needed until the end.
  const drawing = closed.render(scene({}), () => pictures.dawn, { fps: 25 });
  closed.dispose();
  await expect(drawing).rejects.toThrow('closed');
});
