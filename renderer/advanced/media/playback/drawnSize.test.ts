/*
 * Checks the sizes that drawnSize gives for pictures at rest and in motion, the former also
 * against what pictureSize fits into a panel.
 */
import { expect, test } from 'vitest';
import { pictureSize } from '../../panels/monitors/pictureSize';
import { drawnSize } from './drawnSize';

const HD = { frameWidth: 1920, frameHeight: 1080 };

test('a monitor draws the chosen resolution, and no more than fills it', () => {
  expect(drawnSize(HD, '1', 1920)).toEqual({ width: 1920, height: 1080 });
  expect(drawnSize(HD, '1', 3840)).toEqual({ width: 1920, height: 1080 });
  expect(drawnSize(HD, '1/4', 1920)).toEqual({ width: 480, height: 270 });
  // A shown width of 0 would give no pixels at all; each side is kept at 2 or more.
  expect(drawnSize({ frameWidth: 20, frameHeight: 10 }, '1/16', 0)).toEqual({ width: 2, height: 2 });
});

test('while something moves, sizes go by steps', () => {
  const moving = (width: number) => drawnSize(HD, '1', width, true).width;
  // For 961, half of 1920 is too narrow, and 8 × 961 / 1920 rounds up to 5 eighths: 1200. For 530,
  // one halving leaves 960, of which 5 eighths are 600.
  expect([1920, 1681, 961, 960, 530, 529].map(moving)).toEqual([1920, 1920, 1200, 960, 600, 600]);
});

test.each([[1920, 1080], [1080, 1920], [2048, 858], [720, 540]])('a picture of %i × %i that rests has the very pixels in which it is shown', (frameWidth, frameHeight) => {
  for (let width = 200; width < 700; width += 7) {
    const shown = pictureSize({ width, height: 390 }, frameWidth / frameHeight, 'fit');
    expect(drawnSize({ frameWidth, frameHeight }, '1', shown.width)).toEqual(shown);
  }
});
