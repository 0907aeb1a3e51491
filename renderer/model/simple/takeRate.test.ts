import { expect, test } from 'vitest';
import { rational } from '../../../src/core/time/rational';
import { addItem } from './addItem';
import { mainTrack, seqOf } from './lanes';
import { beatMontage, slideshow } from './montage';
import { newProject } from './project';
import { takeRate } from './takeRate';
import { layout, testFilm, testItem } from './testFilm';

test.each([
  [rational(23_976, 1000), rational(24_000, 1001)], [rational(24), rational(24)], [rational(25), rational(25)],
  [rational(2997, 100), rational(30_000, 1001)], [rational(30), rational(30)], [rational(50), rational(25)],
  [rational(5994, 100), rational(30_000, 1001)], [rational(60), rational(30)], [rational(100), rational(25)], [rational(240), rational(30)],
  [rational(15), rational(30)], [rational(17_321, 1000), rational(30)],
])('a film that begins with a video of %j frames a second has %j', (own, due) => {
  const project = newProject('Film', '16:9');
  const video = testItem(project, 'video');
  video.media!.video!.frameRate = own;
  takeRate(project, [testItem(project, 'photo', { length: 0 }), testItem(project, 'song', { picture: false }), video]);
  expect(seqOf(project).settings.timebase).toEqual(due);
});

test('a film that holds anything keeps its rate, and so does one that begins without a video', () => {
  for (const first of [{ length: 0 }, { picture: false }]) {
    const project = newProject('Film', '16:9');
    const item = testItem(project, 'first', first);
    takeRate(project, [item]);
    addItem(project, item);
    takeRate(project, [testItem(project, 'video', { fps: 25 })]);
    expect(seqOf(project).settings.timebase).toEqual(rational(30));
  }
});

test('a film that is built anew from videos and photos has their rate from the first shot on', () => {
  const project = testFilm(300);
  const [photo, video] = [testItem(project, 'photo', { length: 0 }), testItem(project, 'video', { length: 60, fps: 50 })];
  slideshow(project, [photo, video], { secondsEach: 2, transition: 'none' });
  expect(layout(mainTrack(seqOf(project)))).toBe('photo 0-50, video 50-100');
  beatMontage(project, testItem(project, 'song', { length: 120, picture: false }), [photo, video], [0, 1, 2, 3], { beatsPerCut: 1 });
  expect(layout(mainTrack(seqOf(project))).replaceAll(/@\d+/g, '')).toBe('photo 0-25, video 25-50, photo 50-75, video 75-100');
});
