/*
 * Draws a film with oblong pixels on a real canvas through CameraScreen, and checks both the size
 * of the canvas and the colours at its two ends.
 */
import { expect, test } from 'vitest';
import { pretendMain } from '../../../bridge/testing';
import { addressOf } from '../../../media/testing/files';
import { testItem } from '../../../model/simple/testFilm';
import { createProject } from '../../../../src/core/model/project';
import { CameraScreen } from './cameraScreen';

test('a camera with oblong pixels is seen as it filmed', async () => {
  pretendMain({ 'media:url': addressOf });
  const { media } = testItem(createProject('Cameras'), 'camera', { length: 5, width: 64 });
  const canvas = document.createElement('canvas');
  const screen = new CameraScreen(canvas);
  // 64 × 32 is few enough pixels for smallFilmAt to name the film itself, so no copy is awaited.
  screen.show({ media: { ...media!, path: 'oblong.mp4', video: { ...media!.video!, height: 32 } }, seconds: 0, isPlaying: false });
  const colorAt = (x: number) => Array.from(canvas.getContext('2d')!.getImageData(x, 28, 1, 1).data, (value) => value > 128);
  await expect.poll(() => [canvas.width, canvas.height]).toEqual([128, 32]);
  // Red on the left and blue on the right: the picture has to fill all 128 pixels across.
  await expect.poll(() => [colorAt(20), colorAt(100)]).toEqual([[true, false, false, true], [false, false, true, true]]);
  screen.dispose();
});
