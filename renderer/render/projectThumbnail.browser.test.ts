import { expect, test } from 'vitest';
import { thumbnailOf } from './projectThumbnail';

test('a project gets no black picture while its film is still being drawn', () => {
  const preview = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });
  expect(thumbnailOf(preview)).toBeNull();
  preview.getContext('2d')!.fillRect(0, 0, 320, 180);
  expect(thumbnailOf(preview)).toMatch(/^data:image\/jpeg/);
});
