/*
 * Compares single exported frames with what the film export gives. The films are built from
 * numbered footage, so the number read off a picture proves which frame was drawn, while its size
 * proves how the shape of the pixels was treated. A cache of source frames is shared by all tests.
 * The cases are a film with effects and a missing file, oblong pixels, narrow pixels, and drawing
 * without WebGL.
 */
import { expect, test, vi } from 'vitest';
import { effectById } from '../../../../src/core/catalogue/effectRegistry';
import { createEffectInstance } from '../../../../src/core/model/effects';
import { exportVideo } from '../../../media/export/exportVideo';
import { filmOf, MemorySink, numberOn, readFile, testCache } from '../../../media/testing/files';
import { addText } from '../../../model/simple/titles/simpleText';
import { framePicture } from './framePicture';

const cache = testCache();
/**
 * Inside the 40 frames of the first clip, and so apart from the second, which fills 40 to 49.
 */
const FRAME = 31;

/** A graded clip, half of it blurred, under a title; another one is missing. */
async function film() {
  const film = await filmOf(cache, { name: 'numbered.mp4', duration: 40 }, { name: 'turned.mp4', duration: 10 });
  const blur = createEffectInstance(effectById('gaussian-blur')!, { params: { blurriness: 12 } });
  // The mask reaches over only a part of the picture, so a blur that ignored it would show in the
  // comparison.
  blur.masks = [{ id: 'm', name: '', kind: 'rectangle', points: [[0, 0], [0.5, 0.4]], feather: 0, opacity: 100, expansion: 0, inverted: false }];
  const grade = createEffectInstance(effectById('tint')!, { params: { amount: 40 } });
  film.sequence.videoTracks[0]!.clips[0]!.effects = [blur, grade];
  addText(film.project, 'lower-line', 20, 15, 'Above the fjord');
  return film;
}

/**
 * Both pictures are brought to 160 by 90, so that their bytes can be compared one by one.
 */
const pixelsOf = (picture: CanvasImageSource): Uint8ClampedArray => {
  const context = new OffscreenCanvas(160, 90).getContext('2d')!;
  context.drawImage(picture, 0, 0, 160, 90);
  return context.getImageData(0, 0, 160, 90).data;
};
/**
 * Mean distance per byte, from 0 for equal pictures to 255.
 */
const difference = (a: Uint8ClampedArray, b: Uint8ClampedArray) => a.reduce((sum, value, i) => sum + Math.abs(value - b[i]!), 0) / a.length;

test('a frame looks as it does in the exported film, in every format', async () => {
  const whole = await film();
  const sink = new MemorySink();
  await exportVideo(whole, { endFrame: 40, videoBitrate: 8e6 }, { frames: cache, sink });
  // Half a frame is added to land in the middle of frame 31 and not on its border: 31.5 / 25 =
  // 1.26 seconds.
  const exported = await (await readFile(sink.blob)).frameAt((FRAME + 0.5) / 25);
  const inFilm = pixelsOf(exported!);
  exported!.close();

  const lost = Object.values(whole.project.items).find(({ name }) => name === 'turned.mp4')!;
  // The second clip loses its file only after the film was exported. Frame 31 doesn't show it and
  // must still succeed; frame 45 does and must fail.
  lost.media!.path = '/lost.mp4';
  for (const type of ['image/png', 'image/jpeg'] as const) {
    const picture = await createImageBitmap(new Blob([new Uint8Array(await framePicture(whole, FRAME, type, cache))], { type }));
    expect([picture.width, picture.height, numberOn(picture)]).toEqual([160, 90, FRAME]);
    // Not zero, as the film is compressed with loss and so is the JPEG.
    expect(difference(pixelsOf(picture), inFilm)).toBeLessThan(2);
  }
  await expect(framePicture(whole, 45, 'image/png', cache)).rejects.toThrow('lost.mp4 can\'t be opened');
});

test('a frame of oblong pixels becomes as wide as it is seen', async () => {
  const whole = await filmOf(cache, { name: 'numbered.mp4', duration: 40 });
  // 120 pixels, each 4/3 as wide as high, are seen as 160: the picture grows in width and stays 90
  // high.
  Object.assign(whole.sequence.settings, { frameWidth: 120, pixelAspect: { num: 4, den: 3 } });
  const picture = await createImageBitmap(new Blob([new Uint8Array(await framePicture(whole, FRAME, 'image/png', cache))]));
  expect([picture.width, picture.height, numberOn(picture)]).toEqual([160, 90, FRAME]);
});

test('a frame of narrow pixels keeps all of them', async () => {
  const whole = await filmOf(cache, { name: 'numbered.mp4', duration: 40 });
  // 320 pixels of half width are seen as 160 by 90. To keep all 320 columns, the height is doubled
  // to 180 instead.
  Object.assign(whole.sequence.settings, { frameWidth: 320, pixelAspect: { num: 1, den: 2 } });
  const picture = await createImageBitmap(new Blob([new Uint8Array(await framePicture(whole, FRAME, 'image/png', cache))]));
  expect([picture.width, picture.height, numberOn(picture)]).toEqual([320, 180, FRAME]);
});

test('where the graphics card can\'t be used, the processor draws the frame', async () => {
  const whole = await filmOf(cache, { name: 'numbered.mp4', duration: 40 });
  // Taken before the spy is set; afterwards the same expression would give the spy, which would
  // call itself without end.
  const open = OffscreenCanvas.prototype.getContext as (...args: unknown[]) => unknown;
  // A function and not an arrow, as it needs the canvas as its this. Only webgl2 is refused, with
  // the null that browsers give; the 2d contexts still work.
  const spy = vi.spyOn(OffscreenCanvas.prototype, 'getContext').mockImplementation(function context(this: OffscreenCanvas, ...args: unknown[]) {
    return (args[0] === 'webgl2' ? null : open.apply(this, args)) as never;
  });
  try {
    const picture = await createImageBitmap(new Blob([new Uint8Array(await framePicture(whole, FRAME, 'image/png', cache))]));
    expect([picture.width, picture.height, numberOn(picture)]).toEqual([160, 90, FRAME]);
  } finally {
    // Without this, WebGL would stay refused for whatever runs later in this page.
    spy.mockRestore();
  }
});
