/*
 * Paints one canvas step by step, from untouched to a picture with contrast, and asks thumbnailOf
 * for a thumbnail after each step.
 */
import { expect, test } from 'vitest';
import { thumbnailOf } from './projectThumbnail';

test('a project gets no empty picture, as while its film is still being drawn or before that begins', () => {
  const preview = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });
  expect(thumbnailOf(preview)).toBeNull();
  const context = preview.getContext('2d')!;
  const fill = (color: string, width: number) => {
    context.fillStyle = color;
    context.fillRect(0, 0, width, 180);
  };
  fill('black', 320);
  expect(thumbnailOf(preview)).toBeNull();
  // The pattern behind empty places.
  fill('#292929', 320);
  // These greys are levels 41 and 33, so their contrast of 8 stays under the 24 required.
  fill('#212121', 160);
  expect(thumbnailOf(preview)).toBeNull();
  fill('navy', 60);
  expect(thumbnailOf(preview)).toMatch(/^data:image\/jpeg/);
});
