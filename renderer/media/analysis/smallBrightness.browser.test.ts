/*
 * Compares the brightness averaged from a frame's own planes with that of the same slope drawn on
 * a canvas, and for frames stored turned with the slope's formula. All inputs come from one
 * formula, so only rounding and scaling should set them apart.
 */
import { expect, test } from 'vitest';
import { SmallBrightness } from './smallBrightness';

const [WIDTH, HEIGHT] = [96, 60];
/** A soft slope, as bright as grey pixels of these values. */
const grey = (x: number, y: number) => 30 + x * 1.5 + y;

const canvas = new OffscreenCanvas(WIDTH, HEIGHT);
const rgba = new ImageData(WIDTH, HEIGHT);
for (let i = 0; i < WIDTH * HEIGHT; i++) rgba.data.set([0, 1, 2].map(() => grey(i % WIDTH, Math.floor(i / WIDTH))).concat(255), 4 * i);
canvas.getContext('2d')!.putImageData(rgba, 0, 0);

/** The soft slope as a decoder gives it, in the range of films or in all steps. */
function decoded(fullRange: boolean, rotation = 0): VideoFrame {
  // Brightness takes a byte a pixel and the two colour planes a quarter each, hence 1.5; 128 there
  // means no colour.
  const data = new Uint8Array(WIDTH * HEIGHT * 1.5).fill(128);
  for (let i = 0; i < WIDTH * HEIGHT; i++) {
    const value = grey(i % WIDTH, Math.floor(i / WIDTH));
    // In the range of films 30 becomes 41.76, is stored as 42 and reads back as 30.27.
    data[i] = Math.round(fullRange ? value : 16 + value * 219 / 255);
  }
  const init: VideoFrameBufferInit & { rotation: number } = {
    format: 'I420', codedWidth: WIDTH, codedHeight: HEIGHT, timestamp: 0, rotation,
    colorSpace: { matrix: 'bt709', primaries: 'bt709', transfer: 'bt709', fullRange },
  };
  return new VideoFrame(data, init);
}

// At 36 by 25 a value spans 2.67 columns, so pixels are shared out; 120 by 75 would enlarge, so
// `of` draws instead.
test.each([['half the size', 48, 30], ['a size that halves pixels', 36, 25], ['a larger size', 120, 75]])('%s is as bright from a film’s own bytes as drawn', async (_, width, height) => {
  const small = new SmallBrightness({ width, height });
  const drawn = await small.of(new VideoFrame(canvas, { timestamp: 0 }));
  for (const film of [decoded(false), decoded(true)]) {
    const { data } = await small.of(film);
    film.close();
    // Edges aside, where scaling a canvas repeats them.
    const apart = data.map((value, i) => Math.abs(value - drawn.data[i]!)).filter((__, i) => i % width > 0 && i % width < width - 1);
    expect(Math.max(...apart)).toBeLessThan(2.5);
  }
});

// These formulas lie half a pixel off each way, 1.25 in all: at 90 degrees the first value is
// expected as grey(1, 59) = 90.5 but averages 89.25.
test.each<[turn: number, width: number, height: number, seen: (x: number, y: number) => number]>([
  [90, 30, 48, (x, y) => grey(2 * y, HEIGHT - 2 * x)],
  [180, 48, 30, (x, y) => grey(WIDTH - 2 * x, HEIGHT - 2 * y)],
  [270, 30, 48, (x, y) => grey(WIDTH - 2 * y, 2 * x)],
])('a picture that is stored turned by %i degrees is read upright', async (turn, width, height, seen) => {
  const { data } = await new SmallBrightness({ width, height }).of(decoded(false, turn));
  const apart = data.map((value, i) => Math.abs(value - seen(i % width + 0.5, Math.floor(i / width) + 0.5)));
  expect(Math.max(...apart)).toBeLessThan(3);
});
