/*
 * Checks the compositor from end to end: small graphs of generated pictures are drawn on a real
 * WebGL canvas and single pixels of the result are compared with values worked out by hand. Most
 * tests share one compositor, so its uploads, targets and last error carry over from test to test;
 * those that lose the card or limit total memory make one of their own and dispose of it. Beyond
 * drawing, they follow a frame into an encoder, through preparation ahead of time, and through
 * failure and recovery. Expected numbers come from the blend arithmetic, from the colour functions
 * that the catalogue exports, or from a second, fresh rendering.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { effectById } from '../../src/core/catalogue/effectRegistry';
import { rec709Oetf, decodeSLog3 } from '../../src/core/color/cameraLog';
import { bakeLookLut, formatCubeLut } from '../../src/core/color/cubeLut';
import { applyLook, CREATIVE_LOOKS } from '../../src/core/color/looks';
import type { FrameLayer } from '../../src/core/model/frameGraph';
import { defaultParamValues } from '../../src/core/model/params';
import { createGraphic, createLayer } from '../model/titles/graphic';
import { GpuCompositor } from './compositor';
import { registerLutFile, releaseLutFiles } from './files/lutFiles';
import { TitlePictures } from './overlay/titlePictures';
import { drawn, effect, graph, layer, options, picture, plain } from './testing/graphs';

/**
 * Graphs of many sizes are drawn with this one, so 16 × 16 is a start and no limit. Whatever a
 * test leaves in it, the next one meets.
 */
const compositor = new GpuCompositor(new OffscreenCanvas(16, 16));
afterAll(() => compositor.dispose());

/**
 * Compares as many channels as are expected, so three expected values leave alpha unchecked. A
 * channel missing from the actual colour counts as 0. The message carries both colours, since a
 * failed `true` alone would say nothing.
 */
const near = (actual: readonly number[], expected: readonly number[], tolerance = 2) =>
  expect(
    expected.every((value, index) => Math.abs(value - (actual[index] ?? 0)) <= tolerance),
    `${actual.join()} ≠ ${expected.join()}`,
  ).toBe(true);

test('a picture keeps its top row at the top, also when read back', () => {
  // Each pixel tells its own place: x = 7 gives red 7 × 30 = 210, y = 3 gives green 3 × 60 = 180.
  // A flipped picture would show 180 in the top row.
  const at = drawn(
    compositor, graph(8, 4, [layer('a')]), options({ a: picture(8, 4, (x, y) => [x * 30, y * 60, 7, 255]) }),
  );
  expect([at(0, 0), at(7, 0), at(7, 3)]).toEqual([[0, 0, 7, 255], [210, 0, 7, 255], [210, 180, 7, 255]]);
  // Picked values are fractions from 0 to 1, hence the factor 255. The last valid pixel of an 8 ×
  // 4 frame is (7, 3).
  expect(compositor.pickPixel(7, 3)?.map((value) => Math.round(value * 255))).toEqual([210, 180, 7, 255]);
  // One step outside on the right, above and below: x = 8 and y = 4 equal the width and height and
  // are already out.
  expect([compositor.pickPixel(8, 0), compositor.pickPixel(0, -1), compositor.pickPixel(0, 4)]).toEqual(
    [null, null, null],
  );
});

test('a picture wider than any texture is scaled down, not dropped', () => {
  // The colour changes exactly in the middle, so a picture that was cropped instead of scaled
  // would show red at both ends of the 16-pixel frame.
  const wide = picture(20_000, 2, (x) => (x < 10_000 ? [255, 0, 0, 255] : [0, 0, 255, 255]));
  const at = drawn(compositor, graph(16, 2, [layer('a', { placement: 'fill-frame' })]), options({ a: wide }));
  expect([at(0, 0), at(15, 1)]).toEqual([[255, 0, 0, 255], [0, 0, 255, 255]]);
});

test('half-transparent layers lie over each other once, on any background', () => {
  const pictures = { red: plain(24, 24, [255, 0, 0, 255]), blue: plain(24, 24, [0, 0, 255, 255]) };
  const half = (itemId: string) => layer(itemId, { opacity: 0.5 });
  // Pixel (1, 22) lies in a dark cell of the checkerboard, whose level is about 33; the checker
  // values below count on that.
  const at = (layers: FrameLayer[], background: 'black' | 'checker' | 'transparent') =>
    drawn(compositor, graph(24, 24, layers), options(pictures, { background }))(1, 22);
  // Red at half over black leaves 128, which blue at half halves again to 64, while blue itself
  // adds 128.
  near(at([half('red'), half('blue')], 'black'), [64, 0, 128, 255], 1);
  // Half of 255 plus half of the dark cell, 127.5 + 16.5, makes 144; green and blue keep the
  // cell's 17.
  near(at([half('red')], 'checker'), [144, 17, 17, 255], 1);
  // On a transparent background the colour comes back divided by alpha: full red at alpha 128, not
  // 128 at 128.
  near(at([half('red')], 'transparent'), [255, 0, 0, 128], 1);
  // Alpha is 0.5 + 0.5 × 0.5 = 0.75, or 191. Red holds 0.25 of that and blue 0.5, so divided by
  // alpha they are 85 and 170.
  near(at([half('red'), half('blue')], 'transparent'), [85, 0, 170, 191], 1);
  // Many layers take another road to the same picture.
  near(at(Array.from({ length: 6 }, () => half('red')), 'checker'), [252, 1, 1, 255], 1);
});

test.each([
  ['composite', [[144, 97, 17], [144, 97, 17], [144, 97, 17]]],
  ['alpha', [[128, 128, 128], [128, 128, 128], [128, 128, 128]]],
  ['all-channels', [[255, 0, 0], [0, 160, 0], [128, 128, 128]]],
  ['green', [[17, 97, 17], [17, 97, 17], [17, 97, 17]]],
  ['luma', [[101, 101, 101], [101, 101, 101], [101, 101, 101]]],
  ['unheard of', [[144, 97, 17], [144, 97, 17], [144, 97, 17]]],
])('display mode %s', (displayMode, expected) => {
  // Half opacity makes each mode differ: it separates the layer's own colour from its mix with the
  // background and gives alpha a value between the ends.
  const layers = [layer('a', { opacity: 0.5 })];
  const pictures = { a: plain(48, 48, [255, 160, 0, 255]) };
  const at = drawn(compositor, graph(48, 48, layers), options(pictures, { displayMode, background: 'checker' }));
  // Dark cells of the checkerboard in three quarters.
  [at(1, 13), at(25, 13), at(37, 25)].forEach((color, index) => near(color, [...expected[index] ?? [], 255]));
});

test.each(['composite', 'all-channels'])('a picture read for a 2D canvas is the one that the graphics card shows: %s', async (displayMode) => {
  // The right half is wholly transparent, so the background must agree between both roads too. The
  // odd height of 21 can't be split evenly into the quarters of all-channels.
  const half = picture(30, 21, (x, y) => [x * 8, y * 12, 7, x < 15 ? 255 : 0]);
  // Both calls get the very same graph and options, so a difference can come from nothing but the
  // road taken.
  const given = [graph(30, 21, [layer('a')]), options({ a: half }, { displayMode, background: 'checker' })] as const;
  compositor.render(...given);
  const image = await compositor.image(...given);
  // Compares all bytes with no tolerance; 30 × 21 pixels make 2520 of them.
  expect([image.width, image.height, [...image.data]]).toEqual([30, 21, [...compositor.readPixels()]]);
});

test('what lies over the picture keeps its soft edges, in every mode', () => {
  const overlay = new OffscreenCanvas(8, 8);
  const context = overlay.getContext('2d');
  if (!context) throw new Error('no 2D canvas');
  context.fillStyle = 'rgba(255, 255, 255, 0.5)';
  // Covers rows 0 and 1 alone; row 1 is checked inside the strip and row 4 outside it.
  context.fillRect(0, 0, 8, 2);
  const pictures = { a: plain(8, 8, [100, 0, 0, 255]) };
  for (const displayMode of ['composite', 'red']) {
    const at = drawn(compositor, graph(8, 8, [layer('a')]), options(pictures, { overlay, displayMode }));
    // White at half over red 100 gives 127.5 + 50 = 178, and 128 in the other channels. The red
    // mode must give the same, as the overlay is laid on after the channel was chosen.
    near(at(3, 1), [178, 128, 128, 255]);
    expect(at(3, 4)).toEqual([100, 0, 0, 255]);
  }
  // The canvas is read anew, a record isn't.
  context.clearRect(0, 0, 8, 8);
  // The overlay is the same canvas object as before, now empty. A texture kept for that object
  // would still show the white strip.
  expect(drawn(compositor, graph(8, 8, [layer('a')]), options(pictures, { overlay }))(3, 1)).toEqual([100, 0, 0, 255]);
});

test('a canvas that is drawn on again is shown anew, also at another size, and takes no more memory', () => {
  const canvas = new OffscreenCanvas(8, 8);
  const context = canvas.getContext('2d')!;
  const shown = (color: string, side = 8) => {
    // Setting a canvas's size clears it and resets its context, fill colour included, so this has
    // to come before the colour is set. It is skipped at an unchanged size, where the canvas is to
    // be drawn on and nothing else.
    if (canvas.width !== side) Object.assign(canvas, { width: side, height: side });
    context.fillStyle = color;
    context.fillRect(0, 0, side, side);
    const title = { data: new Uint8Array(0), image: canvas, width: side, height: side, at: 0 };
    return drawn(compositor, graph(8, 8, [layer('a', { placement: 'fill-frame' })]), options({ a: title }))(4, 4);
  };
  expect(shown('#f00')).toEqual([255, 0, 0, 255]);
  const { memory } = compositor;
  // The array is filled from left to right, so the memory is read after both draws and compared
  // with that after the first one.
  expect([shown('#0f0'), shown('#00f'), compositor.memory]).toEqual([[0, 255, 0, 255], [0, 0, 255, 255], memory]);
  // A 4 × 4 canvas now fills the 8 × 8 frame. White comes first, then red at the same size, which
  // checks that the upload after a change of size isn't the last.
  expect([shown('#fff', 4), shown('#f00', 4)]).toEqual([[255, 255, 255, 255], [255, 0, 0, 255]]);
});

test('a title that moves looks as if it were drawn for the first time, to the pixel', () => {
  const titles = new TitlePictures();
  // Draws the title at height y over a plain picture and answers all pixels as one string. The id
  // is fixed, so a reused `TitlePictures` is asked for the same title in another place, which is
  // where leftovers of the earlier place could show.
  const shown = (on: GpuCompositor, pictures: TitlePictures, y: number, effects: FrameLayer['effects']) => {
    const graphic = { ...createGraphic('Title'), id: 'title', layers: [createLayer('text', { text: 'MOUNTAINS', position: [0.3, y] })] };
    pictures.beginFrame();
    const title = pictures.pictureOf(graphic, 0, 100, 320, 180);
    on.render(graph(320, 180, [layer('a'), layer('title', { effects })]), options({ a: plain(320, 180, [90, 20, 160, 255]), title }));
    return on.readPixels().join();
  };
  // A blur reads the whole picture, also where a title stood before.
  const seen = [0.2, 0.25, 0.9, 0.4, 1.5, 0.1].flatMap((y) => [[], [effect('gaussian-blur', { blurriness: 20 })]].map((effects) => {
    // The reference has neither pictures nor targets from earlier rounds, while the shared
    // compositor and `titles` go through all twelve.
    const fresh = new GpuCompositor(new OffscreenCanvas(320, 180));
    const due = shown(fresh, new TitlePictures(), y, effects);
    // Compared outside of `expect`, so that a failure names the height instead of printing two
    // strings of 230,400 numbers.
    expect(shown(compositor, titles, y, effects) === due, `at ${y}`).toBe(true);
    fresh.dispose();
    return due;
  }));
  // Below the frame there is nothing of it, blurred or not.
  expect(new Set(seen).size).toBe(seen.length - 1);
});

test('a frame that fails leaves the one before on the canvas and says why, there and on the console', () => {
  const report = vi.spyOn(globalThis, 'reportError').mockImplementation(() => undefined);
  const frame = graph(8, 8, [layer('a'), layer('b')]);
  // Layer b has no picture here, so what stands on the canvas is a alone.
  drawn(compositor, frame, options({ a: plain(8, 8, [9, 99, 199, 255]) }));
  // Layer a still answers, with another colour, so the failure comes from b while the frame is
  // being made. If a half-made frame reached the canvas, [1, 2, 3] would show.
  compositor.render(frame, options({}, { frameFor: ({ itemId }) => {
    if (itemId === 'b') throw new Error('disk on fire');
    return plain(8, 8, [1, 2, 3, 255]);
  } }));
  expect(compositor.lastError).toBe('disk on fire');
  // The console gets the message with its context in front, `lastError` the bare one.
  expect(report).toHaveBeenCalledExactlyOnceWith(new Error('Drawing a frame: disk on fire'));
  report.mockRestore();
  expect(Array.from(compositor.readPixels().subarray(0, 4))).toEqual([9, 99, 199, 255]);
  // An empty graph is enough: any frame that succeeds clears the error.
  compositor.render(graph(8, 8, []), options({}));
  expect(compositor.lastError).toBeNull();
});

test('a lost graphics card is reported, and drawing goes on when it is back', async () => {
  const own = new GpuCompositor(new OffscreenCanvas(4, 4));
  const frame = graph(4, 4, [layer('a')]);
  const how = options({ a: plain(4, 4, [10, 20, 30, 255]) });
  drawn(own, frame, how);
  // Asking a canvas again for the same kind of context answers the existing one, so this extension
  // acts on the context that the compositor draws with.
  const context = own.canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context');
  // The listener has to be in place before the context is lost, as the event is sent once.
  const lost = new Promise((resolve) => { own.canvas.addEventListener('webglcontextlost', resolve); });
  // Begun before the loss and awaited after it, so the reading is under way when the card goes.
  const filming = own.film(frame, how, { timestamp: 0 });
  context?.loseContext();
  await expect(filming).rejects.toThrow('graphics card');
  await lost;
  // Drawing doesn't throw on a lost card but notes the error, whereas filming has to reject,
  // because its caller waits for a frame.
  own.render(frame, how);
  expect(own.lastError).toContain('graphics card');
  await expect(own.film(frame, how, { timestamp: 0 })).rejects.toThrow('graphics card');
  const restored = new Promise<void>((resolve) => { own.onRestored = resolve; });
  // A context can be restored only after its loss was announced, so this waits for a task of its
  // own.
  setTimeout(() => context?.restoreContext());
  await restored;
  // Textures and programs went with the old context. The same graph and options must therefore be
  // enough to build all of them again.
  expect(drawn(own, frame, how)(2, 2)).toEqual([10, 20, 30, 255]);
  own.dispose();
});

test('an empty answer of a card that is lost, which the window hears of later, is no frame', async () => {
  const own = new GpuCompositor(new OffscreenCanvas(4, 4));
  // The read succeeds but writes nothing, and the context is lost 20 ms later. Filming must not
  // hand out the untouched buffer as a frame in between.
  const reading = vi.spyOn(WebGL2RenderingContext.prototype, 'getBufferSubData').mockImplementation(() => {
    setTimeout(() => own.canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext(), 20);
  });
  await expect(own.film(graph(4, 4, [layer('a')]), options({ a: plain(4, 4, [10, 20, 30, 255]) }), { timestamp: 0 })).rejects.toThrow('graphics card');
  reading.mockRestore();
  own.dispose();
});

test('a half-size preview looks like the full picture', () => {
  const bars = picture(64, 36, (x, y) => [x % 16 < 8 ? 220 : 30, y * 7, 90, 255]);
  const ruled = (id: string, params: object, masks?: object) => effect(id, params as never, masks as never);
  const masks = [{
    id: 'm', name: '', kind: 'ellipse', points: [[0.2, 0.2], [0.7, 0.9]],
    feather: 6, opacity: 100, expansion: 2, inverted: false,
  }];
  // The source is 56 × 30 in a 64 × 36 frame and isn't fitted, so its place, the blur and the mask
  // all have to follow the scale of 0.5.
  const layers = [layer('a', {
    placement: 'none',
    source: { itemId: 'a', path: 'a', sourceFrame: 0, width: 56, height: 30 },
    effects: [ruled('gaussian-blur', { blurriness: 5 }), ruled('tint', { mapWhite: '#ff0000' }, { masks })],
  })];
  const full = drawn(compositor, graph(64, 36, layers), options({ a: bars }));
  const half = drawn(compositor, graph(32, 18, layers, { scale: 0.5 }), options({ a: bars }));
  let sum = 0;
  for (let x = 0; x < 32; x++) {
    for (let y = 0; y < 18; y++) {
      // One pixel of the half-size frame covers four of the full one: (3, 2) stands for (6, 4) to
      // (7, 5).
      const four = [full(2 * x, 2 * y), full(2 * x + 1, 2 * y), full(2 * x, 2 * y + 1), full(2 * x + 1, 2 * y + 1)];
      for (const channel of [0, 1, 2]) {
        const mean = four.reduce((total, color) => total + (color[channel] ?? 0) / 4, 0);
        // Dividing by all 32 × 18 × 3 samples makes the sum a mean difference per channel. Single
        // pixels at hard edges may be further off.
        sum += Math.abs(mean - (half(x, y)[channel] ?? 0)) / (32 * 18 * 3);
      }
    }
  }
  expect(sum).toBeLessThan(3);
});

const grade = (values: object = {}) => {
  const definition = effectById('ruzudod');
  if (!definition) throw new Error('no grade');
  const params = defaultParamValues(definition);
  // Starts from the defaults, so a test names just the parameters it changes.
  for (const [id, value] of Object.entries(values)) params[id] = value as never;
  return effect('ruzudod', params);
};
/**
 * Steps of 17 reach from 0 to exactly 255 over 16 pixels. The frame has the same size, so pixel
 * (x, y) of the result belongs to one known colour.
 */
const swatches = picture(16, 16, (x, y) => [x * 17, y * 17, (x * y * 5) % 256, 255]);
const graded = (values?: object) =>
  drawn(compositor, graph(16, 16, [layer('a', { effects: [grade(values)] })]), options({ a: swatches }));
/**
 * The colour of `swatches` at a pixel as fractions from 0 to 1; both formulas have to change
 * together. (3, 4) is 51, 68 and 60 of 255.
 */
const swatch = (x: number, y: number): [number, number, number] =>
  [x * 17 / 255, y * 17 / 255, (x * y * 5) % 256 / 255];

test('what a grade keys is shown to whoever grades, and never exported', () => {
  // Pure green has hue 120, inside 80 to 160, and this one's saturation is well above 50, so the
  // whole picture is keyed and its mask is white.
  const keyed = layer('a', { effects: [grade({ keyHueLow: 80, keyHueHigh: 160, keySatLow: 50, maskView: 'white-black' })] });
  const green = plain(16, 16, [20, 200, 20, 255]);
  const seen = (maskViews?: boolean) => drawn(compositor, graph(16, 16, [keyed]), options({ a: green }, { maskViews }))(8, 8);
  near(seen(true), [255, 255, 255, 255]);
  near(seen(), [20, 200, 20, 255], 1);
});

test('a fresh grade changes nothing', () => {
  const at = graded();
  for (let x = 0; x < 16; x++) {
    // The colours are whole levels, so a tolerance of 0.51 forgives rounding in the arithmetic but
    // not a single level of difference.
    for (let y = 0; y < 16; y++) near(at(x, y), [...swatch(x, y).map((value) => value * 255), 255], 0.51);
  }
});

test('a grade bends curves, reads camera logs, applies looks and the tables of files', async () => {
  // The curve runs from (0, 1) to (1, 0) and inverts the picture: 51, 68 and 60 become 204, 187
  // and 195.
  const bent = graded({ rgbCurve: [0, 1, 1, 0] });
  near(bent(3, 4), swatch(3, 4).map((value) => (1 - value) * 255), 2);

  const log = graded({ inputLUT: 'slog3-rec709' });
  // Where the table's points are dense enough for the curve.
  near(log(7, 8), swatch(7, 8).map((value) => Math.min(1, Math.max(0, rec709Oetf(decodeSLog3(value)))) * 255), 6);

  const look = CREATIVE_LOOKS.find(({ id }) => id === 'mv-gold');
  if (!look) throw new Error('no look');
  const gold = applyLook(look, swatch(9, 5)).map((value) => value * 255);
  near(graded({ look: 'mv-gold', lookIntensity: 100 })(9, 5), gold, 3);

  // Exchanging channels is linear, so five points per axis describe it without error. Red, green
  // and blue 187, 51, 165 become 165, 187, 51, which would expose a table read with its axes in
  // the wrong order.
  await registerLutFile('/luts/swap.cube', new Blob([formatCubeLut(bakeLookLut(([red, green, blue]) => [blue, red, green], 5))]));
  // A one-dimensional table of two points: everything between is interpolated, which halves each
  // channel.
  await registerLutFile('/luts/half.cube', new Blob(['LUT_1D_SIZE 2\n0 0 0\n0.5 0.5 0.5']));
  const [red, green, blue] = swatch(11, 3).map((value) => value * 255) as [number, number, number];
  near(graded({ inputLUT: 'custom', inputLUTFile: '/luts/swap.cube' })(11, 3), [blue, red, green]);
  near(graded({ look: 'custom', lookFile: '/luts/half.cube' })(11, 3), [red / 2, green / 2, blue / 2]);
  // A file that was never registered leaves the colours as they are, and the frame is still drawn.
  near(graded({ inputLUT: 'custom', inputLUTFile: '/luts/gone.cube' })(11, 3), [red, green, blue]);
  releaseLutFiles();
});

/** A video frame of one colour, as decoders make them. */
function videoFrame(luma: number, blue: number, red: number, size = 16): VideoFrame {
  const pixels = size * size;
  // I420 keeps full-size luma first, then two colour planes of a quarter each: 256 + 64 + 64 bytes
  // at size 16. Each later fill overwrites the tail of the one before, so their order matters.
  const data = new Uint8Array(pixels * 1.5).fill(luma).fill(blue, pixels).fill(red, pixels * 1.25);
  return new VideoFrame(data, {
    format: 'I420', codedWidth: size, codedHeight: size, timestamp: 0,
    colorSpace: { matrix: 'bt709', primaries: 'bt709', transfer: 'bt709', fullRange: false },
  });
}

test('a video frame that was made ready has the colours of its film', async () => {
  // Two frames in two records, so the direct drawing can't profit from what is prepared for the
  // other.
  const images = [videoFrame(173, 42, 26), videoFrame(173, 42, 26)];
  const frame = graph(16, 16, [layer('a')]);
  const [direct, prepared] = images.map(
    (image) => options({ a: { data: new Uint8Array(0), image, width: 16, height: 16, at: 0 } }),
  );
  if (!direct || !prepared) throw new Error('no pictures');
  // Rec.709 green, as well as the browser can: a wrong matrix is further off.
  near(drawn(compositor, frame, direct)(4, 4), [0, 255, 0, 255], 12);
  // Has to finish before the drawing below, which otherwise would upload the frame the direct way,
  // with its larger error.
  await compositor.prepare(frame, prepared);
  near(drawn(compositor, frame, prepared)(4, 4), [0, 255, 0, 255], 2);
  for (const image of images) image.close();
  // What was uploaded outlives the frame it came from.
  expect(drawn(compositor, frame, prepared)(4, 4)[1]).toBe(255);
});

// Code values of Rec.709, limited range.
test.each([
  [[0, 255, 0], [173, 42, 26]],
  [[255, 0, 0], [63, 102, 240]],
  [[0, 0, 255], [32, 240, 118]],
  [[255, 255, 255], [235, 128, 128]],
])('%j reaches the encoder as %j', async ([red = 0, green = 0, blue = 0], planes) => {
  const how = options({ a: plain(16, 16, [red, green, blue, 255]) });
  const filmed = await compositor.film(graph(16, 16, [layer('a')]), how, { timestamp: 40_000, duration: 20_000 });
  expect([filmed.timestamp, filmed.duration, filmed.codedWidth]).toEqual([40_000, 20_000, 16]);
  const bytes = new Uint8Array(filmed.allocationSize());
  const layout = await filmed.copyTo(bytes);
  // Takes the first byte of each plane, enough for a plain colour. With fewer than three planes
  // the missing value counts as 0 and fails. Green's luma is 16 + 219 × 0.7152 = 173.
  near(layout.map(({ offset }) => bytes[offset] ?? 0), planes, 1);
  filmed.close();
});

test('an encoder frame has every pixel in its place, whatever its size', async () => {
  // Neither side is a multiple of 4, and the halved colour planes measure 11 × 5, so rows that are
  // packed or padded wrongly shift the corners.
  const { width, height } = { width: 22, height: 10 };
  const frame = graph(width, height, [layer('a')]);
  const how = options({ a: picture(width, height, (x, y) => [x * 11, y * 25, x < 12 ? 0 : 255, 255]) });
  const filmed = await compositor.film(frame, how, { timestamp: 0 });
  const rgba = new Uint8Array(filmed.allocationSize({ format: 'RGBA' }));
  await filmed.copyTo(rgba, { format: 'RGBA' });
  filmed.close();
  // Only brightness is compared, since the encoder's colour planes have half the resolution and
  // blur the blue edge at x = 12.
  const luma = (pixels: ArrayLike<number>, at: number) =>
    0.2126 * (pixels[at] ?? 0) + 0.7152 * (pixels[at + 1] ?? 0) + 0.0722 * (pixels[at + 2] ?? 0);
  for (const [x, y] of [[0, 0], [21, 0], [0, 9], [21, 9], [10, 4]] as const) {
    const at = (y * width + x) * 4;
    expect(Math.abs(luma(rgba, at) - luma([x * 11, y * 25, x < 12 ? 0 : 255], 0))).toBeLessThan(6);
  }
});

test('deep frames and those of a large stack of pictures stay within their memory', () => {
  const effects = [effect('tint'), effect('gaussian-blur', { blurriness: 2 })];
  const layers = Array.from({ length: 12 }, (_, index) => layer(`p${index}`, { opacity: 0.9, effects }));
  const pictures = Object.fromEntries(
    layers.map(({ source }, index) => [source.itemId, plain(64, 64, [index * 20, 0, 0, 255])]),
  );
  const own = new GpuCompositor(new OffscreenCanvas(4, 4));
  const at = drawn(own, graph(64, 64, layers), options(pictures, { maxBitDepth: true }));
  expect(at(5, 5)[0]).toBeGreaterThan(40);
  // Twelve pictures, and few targets however many layers and effects there are.
  expect(own.memory).toBeLessThan(64 * 64 * (12 * 4 + 6 * 8));
  own.dispose();
});

test('large pictures that were made ready for coming frames stay until those are drawn', async () => {
  const ahead = 8;
  // The second argument limits the memory for pictures, here to exactly eight of 16 × 16 pixels at
  // 4 bytes, as many as wait at once.
  const own = new GpuCompositor(new OffscreenCanvas(4, 4), ahead * 16 * 16 * 4);
  const frame = graph(16, 16, [layer('film')]);
  const coming: ReturnType<typeof options>[] = [];
  for (let n = 0; n < 40; n++) {
    const image = videoFrame(16 + 5 * n, 128, 128);
    coming.push(options({ film: { data: new Uint8Array(0), image, width: 16, height: 16, at: 0 } }));
    await own.prepare(frame, coming.at(-1)!);
    // Handing it over again would take long, and fails now.
    image.close();
    // Drawing starts once eight pictures wait; from then on each round prepares one and draws the
    // oldest.
    if (n < ahead - 1) continue;
    // The picture drawn was prepared seven rounds earlier. At n = 39 it is number 32, with luma
    // 176, and (176 − 16) / 219 × 255 gives 186.
    const level = 5 * (n - ahead + 1) / 219 * 255;
    near(drawn(own, frame, coming.shift()!)(5, 5), [level, level, level, 255], 3);
  }
  expect(own.memory).toBeLessThan(16 * 16 * 4 * (ahead + 4));
  own.dispose();
});

test('pictures of a film that were shown a while ago make room for new ones; what stays in sight or is still to come is kept', async () => {
  const own = new GpuCompositor(new OffscreenCanvas(4, 4));
  const layers = [layer('film', { opacity: 0.5 }), layer('photo', { opacity: 0.5 })];
  const photo = plain(16, 16, [0, 0, 200, 255]);
  const image = videoFrame(173, 42, 26);
  const coming = options({ film: { data: new Uint8Array(0), image, width: 16, height: 16, at: 0 }, photo });
  // Prepared before the sixty frames below but drawn after them, so it is the oldest upload and
  // still not due to go.
  await own.prepare(graph(16, 16, layers), coming);
  image.close();
  for (let frame = 0; frame < 60; frame++) {
    // The film is a new picture each time, the photo the same object throughout.
    const at = drawn(own, graph(16, 16, layers), options({ film: plain(16, 16, [frame * 4, 0, 0, 255]), photo }));
    // The film at half under the photo at half keeps a quarter, so frame × 4 shows as frame; the
    // photo's 200 shows as 100.
    near(at(5, 5), [frame, 0, 100, 255]);
  }
  // Sixty film pictures alone would take three times this limit of twenty.
  expect(own.memory).toBeLessThan(16 * 16 * 4 * 20);
  // Its video frame was closed long ago, so the green, 255 / 4 = 64, can come from nothing but the
  // early upload.
  near(drawn(own, graph(16, 16, layers), coming)(5, 5), [0, 64, 100, 255], 3);
  own.dispose();
});
