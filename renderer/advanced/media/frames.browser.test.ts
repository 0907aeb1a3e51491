/*
 * Requests numbered frames through the project's cache and reads the numbers back from the
 * pictures.
 */
import { expect, test } from 'vitest';
import { createProject } from '../../../src/core/model/project';
import { rational } from '../../../src/core/time/rational';
import { addressOf, numberOn } from '../../media/testing/files';
import { openForTest } from '../core/testing';
import { cachedFrame, requestFrame } from './frames';

test('frames of files are decoded once for all who ask, and found again', async () => {
  openForTest(createProject('Film'), { 'media:url': (path: string) => addressOf(path).catch(() => null) });
  // At 25 frames a second, frame 30 is requested at 30.5 / 25 = 1.22 seconds, inside the frame and
  // not on its edge.
  const ask = (frame: number, path = '/numbered.mp4') => requestFrame(path, frame, 80, 45, rational(25));
  expect(cachedFrame('/numbered.mp4', 30)).toBeUndefined();
  const [one, same, other] = await Promise.all([ask(30), ask(30), ask(7)]);
  expect([one, cachedFrame('/numbered.mp4', 30)]).toEqual([same, same]);
  expect([one, other].map((frame) => numberOn(frame!.image!))).toEqual([30, 7]);
  // The film fails when its reader is opened, the photo on the path for stills; both must end in
  // undefined, not in a rejection.
  expect([await ask(3, '/gone.mp4'), await ask(0, '/gone.png')]).toEqual([undefined, undefined]);
});
