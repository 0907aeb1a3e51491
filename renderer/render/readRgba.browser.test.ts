/*
 * Stores known colours as video planes by its own arithmetic, has readRgba turn them back into
 * red, green and blue, and accepts a difference of 2 levels. The expected values therefore don't
 * come from the code under test. Frames are closed by the tests, since readRgba leaves the one it
 * is given open.
 */
import { expect, test } from 'vitest';
import { readRgba } from './readRgba';

/** How much of a colour is red and blue in brightness. */
const WEIGHTS = { bt709: [0.2126, 0.0722], smpte170m: [0.299, 0.114], 'bt2020-ncl': [0.2627, 0.0593] } as const;
const COLORS = [[191, 0, 0], [0, 191, 0], [0, 0, 191], [191, 191, 0], [0, 191, 191], [191, 0, 191], [100, 150, 221], [200, 150, 120], [235, 235, 235], [16, 16, 16]] as const;
const [WIDTH, HEIGHT] = [22, 10];

/** A frame of one colour, as a film with this matrix stores it. */
function frameOf([red, green, blue]: readonly number[], matrix: keyof typeof WEIGHTS, format: string): VideoFrame {
  const [ofRed, ofBlue] = WEIGHTS[matrix];
  const light = (ofRed * red! + (1 - ofRed - ofBlue) * green! + ofBlue * blue!) / 255;
  // Limited range: luma runs from 16 to 235, the colour planes reach 112 to either side of 128.
  // Pure blue of 191 in bt709 has a light of 0.054 and becomes about 28, 212 and 120.
  const planes = [16 + 219 * light, 128 + 112 * (blue! / 255 - light) / (1 - ofBlue), 128 + 112 * (red! / 255 - light) / (1 - ofRed)];
  // A suffix such as P10 means 2 more bits, so samples are multiplied by 4 and need 16-bit
  // storage.
  const deeper = Number(/P(1\d)$/.exec(format)?.[1] ?? 8) - 8;
  const [luma, cb, cr] = planes.map((value) => Math.round(value * 2 ** deeper)) as [number, number, number];
  const pixels = WIDTH * HEIGHT;
  const colored = format.startsWith('I422') ? pixels / 2 : format.startsWith('I444') ? pixels : pixels / 4;
  // NV12 alternates both colours in one plane; the other formats store all of cb before cr.
  const colors = Array.from({ length: 2 * colored }, (_, at) => ((format === 'NV12' ? at % 2 === 0 : at < colored) ? cb : cr));
  const samples = [...Array.from({ length: pixels }, () => luma), ...colors];
  return new VideoFrame(deeper ? new Uint16Array(samples) : new Uint8Array(samples), {
    format: format as VideoPixelFormat, codedWidth: WIDTH, codedHeight: HEIGHT, timestamp: 0,
    colorSpace: { matrix: matrix as VideoMatrixCoefficients, primaries: 'bt709', transfer: 'bt709', fullRange: false },
  });
}

test.each([
  ['bt709', 'I420'], ['bt709', 'NV12'], ['bt709', 'I422'], ['bt709', 'I444'], ['bt709', 'I420P10'], ['bt709', 'I422P10'],
  ['smpte170m', 'I420'], ['bt2020-ncl', 'I420'], ['bt2020-ncl', 'I420P10'],
] as const)('a film of %s in %s has its own colours as red, green and blue', async (matrix, format) => {
  for (const color of COLORS) {
    const frame = frameOf(color, matrix, format);
    const pixels = new Uint8Array(WIDTH * HEIGHT * 4);
    await readRgba(frame, pixels);
    frame.close();
    for (const at of [0, pixels.length - 4]) {
      const off = color.map((value, k) => Math.abs(pixels[at + k]! - value));
      // Colour and pixels are part of the comparison only so that a failure prints them.
      expect([color, [...pixels.subarray(at, at + 4)], Math.max(...off) <= 2]).toEqual([color, expect.anything(), true]);
    }
  }
});

test('a film with an odd number of pixels has them all', async () => {
  const frame = frameOf([0, 0, 191], 'bt709', 'I420');
  // Cuts the frame to 21 by 9 pixels, where halved colour planes no longer divide evenly.
  const odd = new VideoFrame(frame, { visibleRect: { x: 0, y: 0, width: WIDTH - 1, height: HEIGHT - 1 } });
  const pixels = new Uint8Array((WIDTH - 1) * (HEIGHT - 1) * 4);
  await readRgba(odd, pixels);
  for (const each of [frame, odd]) each.close();
  const [red, green, blue, alpha] = pixels.subarray(-4);
  expect([red, green, Math.abs(blue! - 191) <= 2, alpha]).toEqual([0, 0, true, 255]);
});
