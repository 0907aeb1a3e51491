/*
 * Checks the pool of spare buffers: one that is given back twice comes out once, and beyond the
 * limit the oldest go.
 */
import { expect, test } from 'vitest';
import { giveBack, usedMemory } from './memory';

const MEGABYTE = 2 ** 20;
const picture = (bytes: number) => ({ data: new Uint8Array(usedMemory(bytes)) });

test('memory that was given back is used again, once', () => {
  const [first, second] = [picture(64), picture(64)];
  // The second return of the first is ignored, so the third request below needs fresh memory.
  for (const each of [first, second, first]) giveBack(each);
  const used = [picture(64), picture(64), picture(64)].map(({ data }) => data.buffer);
  expect(new Set(used).size).toBe(3);
  expect(used.slice(0, 2)).toEqual(expect.arrayContaining([first.data.buffer, second.data.buffer]));
  expect(picture(65).data.length).toBe(65);
});

test('what was given back last is kept, up to a limit', () => {
  // Three times 50 MB fit into the 160 that are kept, four don't: the picture given back first is
  // dropped.
  const pictures = Array.from({ length: 4 }, () => picture(50 * MEGABYTE));
  pictures.forEach(giveBack);
  const kept = new Set(pictures.slice(1).map(({ data }) => data.buffer));
  const used = pictures.map(() => picture(50 * MEGABYTE).data.buffer);
  expect(used.map((buffer) => kept.has(buffer))).toEqual([true, true, true, false]);
});
