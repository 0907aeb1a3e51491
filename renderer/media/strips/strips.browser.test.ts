/*
 * Draws strips, thumbnails, sound levels and photo sizes in a browser page and compares them with
 * what is known of small test films. The pretended answer to `media:url` decides which file a path
 * leads to, so a test swaps a file by pretending anew. Thumbnails and levels are kept in queues
 * that outlast a single test. A strip and `thumbnailAt` get the same string for the same path and
 * time, which is why backgrounds can be compared as text.
 */
import { createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { createClip } from '../../../src/core/model/clip';
import { pretendMain } from '../../bridge/testing';
import { addTestItem, testClip, testTimeline } from '../../model/timeline/testTimeline';
import { clearPage, show } from '../../ui/testing';
import { forgetReaders } from '../reading/mediaReaders';
import { addressOf } from '../testing/files';
import { FilmStrip } from './FilmStrip';
import { usePictureSize } from './pictureSize';
import { requestSoundLevels } from './soundLevels';
import { damagedPhotos, drawThumbnail, forgetThumbnails, thumbnailAt } from './thumbnails';

beforeEach(() => { pretendMain({ 'media:url': addressOf }); });

async function sizeOf(url: string | null): Promise<[number, number] | null> {
  if (url === null) return null;
  const image = await createImageBitmap(await (await fetch(url)).blob());
  return [image.width, image.height];
}

// The width is 108 times the proportions, held between 0.4 and 2.4: 1080 / 1920 gives 60.75, so
// 61, while 4000 / 1000 is cut to 2.4 and gives 259.
test.each([[1920, 1080, 192], [1080, 1920, 61], [4000, 1000, 259], [100, 1000, 43]])(
  'a thumbnail of %i × %i is %i wide', async (width, height, expected) => {
    expect(await sizeOf(drawThumbnail(new OffscreenCanvas(width, height), width, height))).toEqual([expected, 108]);
  },
);

test('files have thumbnails at any time, and sounds have none', async () => {
  // The film lasts two seconds, so 99 is brought back to 0.05 s before its end, where there still
  // is a frame.
  expect(await sizeOf(await thumbnailAt('numbered.mp4', 99))).toEqual([192, 108]);
  expect(await sizeOf(await thumbnailAt('turned.mp4'))).toEqual([61, 108]);
  // A name without a test film makes `addressOf` throw, which the queue turns into null.
  expect(await Promise.all(['voice.webm', 'foreign.mp4', 'gone.mp4'].map((path) => thumbnailAt(path)))).toEqual([null, null, null]);
});

test.each([[422, ['scan.tif']], [503, []]])('a photo of which FFmpeg answers %i is damaged: %j', async (status, damaged) => {
  // Kept before the stub takes its place, so that addresses without a question mark still reach
  // the real one.
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (address: string) => (address.includes('?') ? Promise.resolve(new Response('', { status })) : fetch(address)));
  pretendMain({ 'media:url': () => 'data:,' });
  const photo = addTestItem(testTimeline({}), {
    id: 'scan.tif', media: { path: 'scan.tif', fileName: 'scan.tif', container: 'image', still: true, sizeBytes: 1, durationSeconds: 5, audio: [] },
  });
  // The queue only says null, so a second attempt goes past it, and its error tells a damaged
  // photo from an undecided one. Failures aren't kept, so both cases can use the same path.
  expect((await damagedPhotos([photo])).map(({ id }) => id)).toEqual(damaged);
  vi.unstubAllGlobals();
});

test('a GIF that moves has a thumbnail for each time', async () => {
  // The numbered film plays the GIF: at times other than 0 a `.gif` is read as a film is, under a
  // key for each time.
  pretendMain({ 'media:url': () => addressOf('numbered.mp4') });
  const [early, late] = [await thumbnailAt('Moving.gif', 0.2), await thumbnailAt('Moving.gif', 1.7)];
  expect(early).not.toBe(late);
  expect(await Promise.all([early, late].map(sizeOf))).toEqual([[192, 108], [192, 108]]);
});

test('where a strip has no picture of its own yet, the nearest known one stands', async () => {
  // Awaited before the strip is drawn, so that both are among the moments to choose the nearest
  // from.
  const [early, late] = [await thumbnailAt('numbered.mp4', 0.2), await thumbnailAt('numbered.mp4', 1.7)];
  const clip = createClip({ kind: 'video', duration: 60 });
  const pictureAt = (frame: number) => ({ path: 'numbered.mp4', seconds: Math.floor(frame) / 30 });
  const strip = show(createElement(FilmStrip, { clip, pictureAt, width: 384, from: 0, to: 384 }));
  const pictures = [...strip.querySelectorAll('i')].map((tile) => tile.style.backgroundImage);
  // The 60 frames span 2 s, and the known times meet at 0.95 s: the first two of four tiles lie
  // nearer to 0.2, the others nearer to 1.7.
  expect(pictures).toEqual([early, early, late, late].map((picture) => `url("${picture}")`));
  clearPage();
});

test.each([
  [{ quarters: 2, flipH: false, flipV: false }, ['96px', '40px', -1, -1]],
  [{ quarters: 1, flipH: false, flipV: false }, ['40px', '96px', 0, 0]],
  [{ quarters: 0, flipH: true, flipV: false }, ['96px', '40px', -1, 1]],
])('pictures of a clip that turns its file by %o lie as they are seen, and fill their places', (turn, expected) => {
  const clip = createClip({ kind: 'video', duration: 60 });
  const strip = createElement(FilmStrip, { clip, pictureAt: () => ({ path: 'numbered.mp4', seconds: 1 }), width: 192, from: 0, to: 192, turn });
  const shown = show(createElement('div', { style: { position: 'relative', width: 192, height: 40 } }, strip));
  // This is the size before the turn: a box of 40 × 96, turned by a quarter, covers a place of 96
  // × 40.
  const { width, height, transform } = getComputedStyle(shown.querySelector('i')!, '::before');
  const { a, d } = new DOMMatrix(transform);
  // Adding 0 makes 0 of -0, which `toEqual` tells apart.
  expect([width, height, Math.round(a) + 0, Math.round(d) + 0]).toEqual(expected);
  clearPage();
});

test('a strip in sight shows what its file has become', async () => {
  const clip = createClip({ kind: 'video', duration: 60 });
  const strip = show(createElement(FilmStrip, { clip, pictureAt: () => ({ path: 'replaced.mp4', seconds: 1 }), width: 192, from: 0, to: 192 }));
  const shown = () => strip.querySelector('i')?.style.backgroundImage;
  const pictureOf = async (name: string) => {
    pretendMain({ 'media:url': () => addressOf(name) });
    forgetReaders();
    forgetThumbnails();
    return `url("${await thumbnailAt('replaced.mp4')}")`;
  };
  const before = await pictureOf('numbered.mp4');
  await expect.poll(shown).toBe(before);
  const after = await pictureOf('turned.mp4');
  expect(after).not.toBe(before);
  await expect.poll(shown).toBe(after);
  clearPage();
});

// Levels 150 to 190 are 0.75 s to 0.95 s. 210 lies past the end, so that range is empty and counts
// as silence.
test('a sound has 200 levels a second, and a silent film none', async () => {
  const levels = (await requestSoundLevels('voice.webm').value)!;
  const { loudest } = levels;
  expect(loudest).toBeGreaterThan(0.05);
  expect(loudest).toBeLessThanOrEqual(1);
  // It lasts a second.
  expect([levels.between(150, 190) > 0, levels.between(210, 400)]).toEqual([true, 0]);
  expect(await requestSoundLevels('turned.mp4').value).toBeNull();
});

test('the size of a photo is known once its drive is back, and when another photo is in its place', async () => {
  const context = testTimeline({ V1: [testClip(0, 50, { itemId: 'photo' })] });
  addTestItem(context, { id: 'photo', media: { path: 'photo.png', fileName: 'photo.png', container: 'png', sizeBytes: 1, durationSeconds: 0, audio: [] } });
  const Size = () => {
    const size = usePictureSize(context.project, context.sequence, context.sequence.videoTracks[0]!.clips[0]!);
    return createElement('b', null, size && `${size.width} × ${size.height}`);
  };
  // Each call mounts the component anew under another address; its text stays empty until a size
  // is known.
  const sizeShown = async (url: string | null) => {
    pretendMain({ 'media:url': () => url });
    const place = show(createElement(Size));
    await expect.poll(() => place.textContent).not.toBe('');
    const text = place.textContent;
    clearPage();
    return text;
  };
  const photo = Object.assign(document.createElement('canvas'), { width: 40, height: 30 }).toDataURL();
  expect([await sizeShown(null), await sizeShown(photo)]).toEqual(['1920 × 1080', '40 × 30']);
  const other = Object.assign(document.createElement('canvas'), { width: 30, height: 50 }).toDataURL();
  forgetThumbnails();
  expect(await sizeShown(other)).toBe('30 × 50');
});
