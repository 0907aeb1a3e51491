/*
 * Checks how the compositor blends one layer over another. Modes that a 2D canvas also knows are
 * drawn by both and compared pixel by pixel; the others are checked on pairs of greys against
 * numbers worked out by hand. Dissolve picks pixels by chance, so its tests count how many are
 * shown and how often two neighbours are shown together.
 */
import { afterAll, expect, test } from 'vitest';
import type { DecodedFrame } from '../../src/core/model/frameGraph';
import { GpuCompositor } from './compositor';
import type { Rgba } from './testing/graphs';
import { drawn, graph, layer, options, picture, plain } from './testing/graphs';

const compositor = new GpuCompositor(new OffscreenCanvas(16, 16));
afterAll(() => compositor.dispose());

const SIDE = 24;

/** Colours and transparencies in an order that brings many pairs together. */
const mixed = (step: number): DecodedFrame => picture(SIDE, SIDE, (x, y) => {
  const at = (y * SIDE + x) * step;
  // Pixel 1 with step 1 gives 37, 91, 53 and an alpha of 128. With step 7 it gives 3, 125, 115 and
  // an alpha of 200.
  return [at * 37 % 256, at * 91 % 256, at * 53 % 256, [255, 128, 200, 255, 0][at % 5] ?? 255];
});
/**
 * The two steps shift the alphas against each other. Within five pixels there is opaque on opaque,
 * half on partly transparent, a source of alpha 0 (pixel 2) and a base of alpha 0 (pixel 4).
 */
const base = mixed(1);
const source = mixed(7);

/** The browser's own compositing, as bytes multiplied by alpha. */
function canvasBlend(mode: GlobalCompositeOperation): Uint8ClampedArray {
  const surfaces = [base, source].map(({ data }) => {
    const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('no 2D canvas');
    // Writes the pixels as they are, without blending, so the mode matters only for the one
    // drawImage below.
    context.putImageData(new ImageData(new Uint8ClampedArray(data), SIDE, SIDE), 0, 0);
    return context;
  });
  const [below, above] = surfaces;
  if (!below || !above) throw new Error('no 2D canvas');
  // Must be set before the upper picture is drawn, and on the canvas that receives it.
  below.globalCompositeOperation = mode;
  below.drawImage(above.canvas, 0, 0);
  return below.getImageData(0, 0, SIDE, SIDE).data;
}

/**
 * These names are valid for the canvas and as blend modes of a layer, so each is used for both.
 * Only "normal" has another name there, "source-over".
 */
const CANVAS_MODES: GlobalCompositeOperation[] = [
  'multiply', 'screen', 'overlay', 'darken', 'lighten', 'color-dodge', 'color-burn', 'hard-light', 'soft-light',
  'difference', 'exclusion', 'hue', 'saturation', 'color', 'luminosity',
];

test.each([['normal', 'source-over'] as const, ...CANVAS_MODES.map((mode) => [mode, mode] as const)])(
  '%s looks as in the browser', (mode, operation) => {
    const layers = [layer('base'), layer('source', { blendMode: mode })];
    // A transparent background keeps the alpha of the result, which is compared as the fourth
    // channel.
    const at = drawn(compositor, graph(SIDE, SIDE, layers), options({ base, source }, { background: 'transparent' }));
    const expected = canvasBlend(operation);
    let worst = 0;
    for (let pixel = 0; pixel < SIDE * SIDE; pixel++) {
      const ours = at(pixel % SIDE, Math.floor(pixel / SIDE));
      const theirs = expected.subarray(pixel * 4, pixel * 4 + 4);
      // Both round colours while they are multiplied by alpha: little alpha, little of the colour is left.
      const alpha = (theirs[3] ?? 0) / 255;
      for (let channel = 0; channel < 4; channel++) {
        // At an alpha of 128 a colour that is off by 6 counts as 3. Alpha itself counts in full.
        worst = Math.max(worst, Math.abs((ours[channel] ?? 0) - (theirs[channel] ?? 0)) * (channel < 3 ? alpha : 1));
      }
    }
    expect(worst).toBeLessThanOrEqual(4);
  });

/** One pair of greys under a mode. */
function greys(mode: string, below: number, above: number, fields = {}): number[] {
  const grey = (value: number): Rgba => [value, value, value, 255];
  const pictures = { a: plain(4, 4, grey(below)), b: plain(4, 4, grey(above)) };
  // The fields come last, so they can add to the upper layer or replace its settings.
  const layers = [layer('a'), layer('b', { blendMode: mode, ...fields })];
  return drawn(compositor, graph(4, 4, layers), options(pictures))(1, 1);
}

// The modes that the browser lacks, by hand.
test.each([
  ['linear-burn', 200, 100, 45],
  ['linear-dodge', 200, 100, 255],
  ['vivid-light', 100, 51, 0],
  ['vivid-light', 100, 204, 250],
  ['linear-light', 100, 153, 151],
  ['pin-light', 100, 20, 40],
  ['pin-light', 100, 240, 225],
  ['hard-mix', 100, 100, 0],
  ['hard-mix', 100, 156, 255],
  ['subtract', 100, 30, 70],
  ['divide', 100, 200, 128],
  ['darker-color', 100, 30, 30],
  ['lighter-color', 100, 30, 100],
  ['a mode from elsewhere', 100, 30, 30],
])('%s of %i and %i', (mode, below, above, expected) => {
  // The table holds whole numbers, hence the tolerance of 1. Linear burn of 200 and 100 is 200 +
  // 100 - 255 = 45, linear light of 100 and 153 is 100 + 2 * 153 - 255 = 151, and pin light of 100
  // and 20 is the smaller of 100 and 40. An unknown mode is expected to give the upper grey, 30,
  // as "normal" would.
  expect(Math.abs((greys(mode, below, above)[0] ?? 0) - expected)).toBeLessThanOrEqual(1);
});

test('dissolve shows each pixel wholly or not at all, others on the next frame', () => {
  // White over black: a red of 255 means that the upper layer's pixel is shown, 0 that it isn't.
  const pictures = { a: plain(64, 64, [0, 0, 0, 255]), b: plain(64, 64, [255, 255, 255, 255]) };
  const shownAt = (frame: number, opacity: number) => {
    const layers = [layer('a'), layer('b', { blendMode: 'dissolve', opacity })];
    const at = drawn(compositor, graph(64, 64, layers, { frame }), options(pictures));
    return Array.from({ length: 64 * 64 }, (_, pixel) => at(pixel % 64, pixel >> 6)[0] ?? 0);
  };
  const quarter = shownAt(0, 0.25);
  // An ordinary mix at this opacity would give about 64 everywhere.
  expect(quarter.every((value) => value === 0 || value === 255)).toBe(true);
  const share = quarter.filter(Boolean).length / quarter.length;
  // Of 4096 pixels about 1024 should be shown. The limits lie far outside what chance would do to
  // that.
  expect(share).toBeGreaterThan(0.2);
  expect(share).toBeLessThan(0.3);
  expect(shownAt(1, 0.25)).not.toEqual(quarter);
  expect(shownAt(0, 1).every((value) => value === 255)).toBe(true);
});

test('the grain of a dissolve has no pattern, also far from the corner', () => {
  const [width, height] = [1920, 1080];
  const pictures = { a: plain(16, 9, [0, 0, 0, 255]), b: plain(16, 9, [255, 255, 255, 255]) };
  const layers = [layer('a'), layer('b', { blendMode: 'dissolve', opacity: 0.25 })];
  const at = drawn(compositor, graph(width, height, layers, { frame: 37 }), options(pictures));
  const isShown = (x: number, y: number) => at(x, y)[0] === 255;
  // A block of 100 × 80 pixels near the lower right corner. With the largest offsets below it ends
  // at 1902 and 1071, still within the frame. The index named "at" hides the pixel reader only
  // inside this callback.
  const places = Array.from({ length: 8000 }, (_, at) => [1800 + at % 100, 990 + Math.floor(at / 100)] as const);
  for (const [dx, dy] of [[1, 0], [0, 1], [2, 0], [1, 2], [3, 1]] as const) {
    const pairs = places.filter(([x, y]) => isShown(x, y) && isShown(x + dx, y + dy)).length / places.length;
    // If neighbours are independent, both are shown in 0.25 * 0.25 = 0.0625 of the places. A
    // pattern that repeats at one of these offsets would move the share away from that.
    expect(Math.abs(pairs - 0.25 * 0.25)).toBeLessThan(0.012);
  }
});
