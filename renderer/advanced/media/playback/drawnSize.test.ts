import { expect, test } from 'vitest';
import { drawnSize } from './drawnSize';

const HD = { frameWidth: 1920, frameHeight: 1080 };

test('a monitor draws the chosen resolution, and no more than fills it', () => {
  expect(drawnSize(HD, '1', 1920)).toEqual({ width: 1920, height: 1080 });
  expect(drawnSize(HD, '1', 1681)).toEqual({ width: 1920, height: 1080 });
  expect(drawnSize(HD, '1', 961)).toEqual({ width: 1200, height: 675 });
  expect(drawnSize(HD, '1', 960)).toEqual({ width: 960, height: 540 });
  expect(drawnSize(HD, '1/4', 1920)).toEqual({ width: 480, height: 270 });
  expect(drawnSize({ frameWidth: 20, frameHeight: 10 }, '1/16', 0)).toEqual({ width: 2, height: 2 });
});
