import { expect, test } from 'vitest';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import { createClip } from '../../../../src/core/model/clip';
import { pretendMain } from '../../../bridge/testing';
import { addressOf, filmOf, testCache } from '../../../media/testing/files';
import { newEffect } from '../../../model/effects/effects';
import { ExportedFilm } from './exportedFilm';

test('a part of a film shows the same echoes of the clip before it as the whole film', async () => {
  pretendMain({ 'media:url': addressOf });
  const film = await filmOf(testCache(), { name: 'numbered.mp4', duration: 25 }, { name: 'target25.mp4', duration: 25 });
  film.project.items.layer = { id: 'layer', kind: 'adjustment-layer', name: '', parentId: null, createdAt: 0 };
  film.sequence.videoTracks[1]!.clips = [createClip({ itemId: 'layer', start: 0, duration: 50, effects: [newEffect('echo', undefined, { echoTime: -0.4 })] })];
  const pictureAt30 = async (start: number) => {
    const made = new ExportedFilm({
      ...film, start, end: 50, settings: defaultExportSettings(), size: { width: 160, height: 90 }, pixels: 'rgba', renderer: 'gpu',
    });
    for (let frame = start; frame < 30; frame++) await made.nextPicture();
    const picture = await made.nextPicture() as Uint8Array;
    made.close();
    return picture.join();
  };
  expect(await pictureAt30(30) === await pictureAt30(0)).toBe(true);
});
