/*
 * Checks how matte pictures are stored, read in pieces and blended between two moments, using
 * bytes built in memory and readers that log their calls. Tests hand over data with
 * `registerMatte` or a reader with `openMatte`, then draw with `matteFrameAt`, after `matteReady`
 * where a read must finish first. The store belongs to the module, so it is emptied after each
 * test; listeners outlive that until their own end function is called.
 */
import { afterEach, expect, test } from 'vitest';
import {
  forgetMattePictures, hasMatte, matteFrameAt, matteReady, onMatteArrival, openMatte, parseMatteFile, registerMatte, releaseMattes,
} from './mattes';

afterEach(releaseMattes);

/**
 * Each picture is filled with one value, so a single pixel tells which was drawn. By default,
 * picture `index` lies at 10 + index / 2 seconds.
 */
function matteFile(width: number, height: number, pictures: number[], rate = 2, start = 10): Uint8Array {
  const bytes = new Uint8Array(20 + width * height * pictures.length);
  const view = new DataView(bytes.buffer);
  bytes.set([...'MVMT'].map((letter) => letter.charCodeAt(0)));
  view.setUint16(4, width, true);
  view.setUint16(6, height, true);
  view.setFloat32(8, rate, true);
  view.setUint32(12, pictures.length, true);
  view.setFloat32(16, start, true);
  pictures.forEach((value, index) => bytes.fill(value, 20 + index * width * height, 20 + (index + 1) * width * height));
  return bytes;
}

const record = (file: string, width: number, height: number, count: number) =>
  ({ file, width, height, count, rate: 2, start: 10 });

test('a file tells its size, pace and pictures', () => {
  const { data, ...header } = parseMatteFile(matteFile(3, 2, [7, 9]));
  expect(header).toEqual({ width: 3, height: 2, rate: 2, count: 2, start: 10 });
  expect(Array.from(data)).toEqual([7, 7, 7, 7, 7, 7, 9, 9, 9, 9, 9, 9]);
  // Long enough for a header but with the wrong first letters; the next has the right letters but
  // fewer than 20 bytes.
  expect(() => parseMatteFile(new TextEncoder().encode('RIFFxxxxxxxxxxxxxxxxxxxx'))).toThrow('not a matte file');
  expect(() => parseMatteFile(new TextEncoder().encode('MVMT'))).toThrow('not a matte file');
});

// 10.75 s is (10.75 - 10) * 2 = 1.5 pictures in: halfway from 100 to 201 is 150.5, rounded to 151.
// Times outside the file are clamped to its first or last picture.
test.each(
  [[0, 0], [10, 0], [10.25, 50], [10.5, 100], [10.75, 151], [99, 201]],
)('at %f s coverage is %i', (seconds, value) => {
  registerMatte('m', parseMatteFile(matteFile(2, 1, [0, 100, 201])).data);
  expect(Array.from(matteFrameAt(record('m', 2, 1, 3), seconds) ?? [])).toEqual([value, value]);
});

test('pixels that a file lacks are background, a file that is unknown has no picture', () => {
  // Two pictures of two pixels need four bytes; the second picture has only one, so its other
  // pixel stays 0.
  registerMatte('short', Uint8Array.of(255, 255, 255));
  expect(Array.from(matteFrameAt(record('short', 2, 1, 2), 10.5) ?? [])).toEqual([255, 0]);
  expect(Array.from(matteFrameAt(record('short', 2, 1, 0), 10) ?? [])).toEqual([0, 0]);
  expect(hasMatte('gone')).toBe(false);
  expect(matteFrameAt(record('gone', 2, 1, 1), 10)).toBeUndefined();
});

test('a long file is read piece by piece, where it is drawn', async () => {
  // 1 MB a picture: four to a piece.
  const file = matteFile(1024, 1024, Array.from({ length: 9 }, (_, index) => index * 10));
  const reads: number[] = [];
  openMatte('long', (from, to) => {
    reads.push(from);
    return Promise.resolve(file.slice(from, to));
  });
  const matte = record('long', 1024, 1024, 9);
  const arrived = new Promise<void>((resolve) => {
    const end = onMatteArrival(() => { end(); resolve(); });
  });
  expect(matteFrameAt(matte, 11)).toBeUndefined();
  await arrived;
  expect(matteFrameAt(matte, 11)?.[5]).toBe(20);
  // Pictures 2 and 3 were both missing but lie in the same piece, so they share one read, which
  // starts after the 20 header bytes.
  expect(reads).toEqual([20]);
  // Between the last picture of one piece and the first of the next.
  await matteReady(matte, 11.75);
  expect(matteFrameAt(matte, 11.75)?.[5]).toBe(35);
  await matteReady(matte, 99);
  expect(matteFrameAt(matte, 99)?.[5]).toBe(80);
  // One read each for pictures 0 to 3, 4 to 7, and 8.
  expect(reads.length).toBe(3);
});

test('a file that was written anew is read again, also if it was just being read; others keep their pictures', async () => {
  const reads: string[] = [];
  const contents = { old: 10, other: 30 };
  const open = (path: keyof typeof contents) => openMatte(`/mattes/${path}`, async () => {
    reads.push(path);
    const picture = Uint8Array.of(contents[path]);
    await Promise.resolve();
    return picture;
  });
  open('old');
  open('other');
  const [old, other] = [record('/mattes/old', 1, 1, 1), record('/mattes/other', 1, 1, 1)];
  // The reader takes the value 10 before this call returns, so only a second read can give 20.
  const reading = matteReady(old, 10);
  await matteReady(other, 10);
  contents.old = 20;
  forgetMattePictures('/mattes/old');
  await reading;
  await matteReady(old, 10);
  expect([matteFrameAt(old, 10), matteFrameAt(other, 10)]).toEqual([Uint8Array.of(20), Uint8Array.of(30)]);
  expect(reads).toEqual(['old', 'other', 'old']);
});

test('a file that cannot be read is asked for again at the next drawing only', async () => {
  let asked = 0;
  openMatte('broken', () => {
    asked += 1;
    return Promise.reject(new Error('gone'));
  });
  const matte = record('broken', 2, 2, 2);
  onMatteArrival(() => { throw new Error('nothing arrived'); });
  await matteReady(matte, 10);
  expect(matteFrameAt(matte, 10)).toBeUndefined();
  // The drawing above already began the second read; this call joins it, so the count stops at 2.
  await matteReady(matte, 10);
  expect(asked).toBe(2);
});
