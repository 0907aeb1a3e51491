import { expect, test } from 'vitest';
import type { MediaInfo } from '../../../../src/core/model/media';
import { rational } from '../../../../src/core/time/rational';
import { addTestItem, testTimeline } from '../../../model/timeline/testTimeline';
import { sourceFilm } from './sourceFilm';

test.each([
  ['a surveillance camera that leaves out every other line', 704, 288, rational(6, 11), [704, 528]],
  ['a television camera', 704, 576, rational(12, 11), [768, 576]],
  ['a phone', 1920, 1080, rational(1), [1920, 1080]],
])('the source monitor shows all pixels of %s, and stills have them', (_, width, height, pixelAspect, size) => {
  const context = testTimeline({});
  const media: MediaInfo = {
    path: '/film.mkv', fileName: 'film.mkv', container: 'mkv', sizeBytes: 1, durationSeconds: 60, audio: [],
    video: { index: 0, codec: 'mjpeg', width, height, frameRate: rational(25), pixelAspect, fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 60 },
  };
  addTestItem(context, { id: 'film', media });
  const { settings } = sourceFilm(context.project, context.project.items.film!).sequence;
  expect([settings.frameWidth, settings.frameHeight]).toEqual(size);
});
