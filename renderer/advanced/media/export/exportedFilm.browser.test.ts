/*
 * Runs whole exports through ExportedFilm, with real media files or captions, and looks at the
 * bytes that come out. A test builds a small film, asks for pictures or sound one after another as
 * an export would, and closes the film before it compares. The comparisons are between two ways to
 * the same result, such as a part against the whole, or check that there is something to hear.
 */
import { expect, test } from 'vitest';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import { sentSize } from '../../../../src/core/export/pictures';
import { createCaptionStyle } from '../../../../src/core/model/captions';
import { createClip } from '../../../../src/core/model/clip';
import { createProject } from '../../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { pretendMain } from '../../../bridge/testing';
import { heardWithCopies, withCopies } from '../../../media/export/editingCopies';
import { addressOf, filmOf, testCache } from '../../../media/testing/files';
import { newEffect } from '../../../model/effects/effects';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { ExportedFilm } from './exportedFilm';

test('a part of a film shows the same echoes of the clip before it as the whole film', async () => {
  pretendMain({ 'media:url': addressOf });
  const film = await filmOf(testCache(), { name: 'numbered.mp4', duration: 25 }, { name: 'target25.mp4', duration: 25 });
  film.project.items.layer = { id: 'layer', kind: 'adjustment-layer', name: '', parentId: null, createdAt: 0 };
  // The echo reaches 0.4 s back, so picture 30 needs film from before it, which a range that
  // starts at 30 doesn't hold itself.
  film.sequence.videoTracks[1]!.clips = [createClip({ itemId: 'layer', start: 0, duration: 50, effects: [newEffect('echo', undefined, { echoTime: -0.4 })] })];
  const pictureAt30 = async (start: number) => {
    const made = new ExportedFilm({
      ...film, start, end: 50, settings: defaultExportSettings(), size: { width: 160, height: 90 }, pixels: 'rgba', renderer: 'gpu',
    });
    // Pictures come in order from the start of the range, so those before 30 are asked for and
    // dropped. With a start of 30 the loop doesn't run.
    for (let frame = start; frame < 30; frame++) await made.nextPicture();
    const picture = await made.nextPicture() as Uint8Array;
    made.close();
    return picture.join();
  };
  // Compared outside of expect, a difference is reported as false and not as two texts of 57,600
  // numbers each.
  expect(await pictureAt30(30) === await pictureAt30(0)).toBe(true);
});

test.each([
  ['its own file', 'numbered.mp4', 'turned.mp4'],
  ['the copy of a file that is away', 'gone.mp4', 'numbered.mp4'],
  ['the copy of a file whose place is forgotten', '', 'numbered.mp4'],
])('a film that is drawn from copies is heard from %s', async (_, path, proxyPath) => {
  pretendMain({ 'media:url': addressOf });
  const film = await filmOf(testCache(), { name: 'numbered.mp4', duration: 50 });
  const [item] = Object.values(film.project.items).filter(({ media }) => media);
  const media = { ...item!.media!, path };
  // Once with the tracks as they are, once with two tracks that are made from the first and differ
  // in their index.
  for (const audio of [media.audio, [0, 1].map((index) => ({ ...media.audio[0]!, index }))]) {
    Object.assign(item!, { proxyPath, media: { ...media, audio } });
    // Pictures come from `project`, where copies stand in, and sound from `heard`, which is told
    // that gone.mp4 is away.
    const made = new ExportedFilm({
      ...film, project: withCopies(film.project), heard: heardWithCopies(film.project, new Set(['gone.mp4'])), start: 0, end: 50,
      settings: defaultExportSettings({ audioBitDepth: 16 }), size: { width: 160, height: 90 }, pixels: 'rgba', renderer: 'gpu',
    });
    let loudest = 0;
    // Skips 44 bytes of a piece, the length of a plain WAV header, so that the header can't pass
    // for sound. Silence in 16-bit samples is bytes of 0.
    for (let piece; (piece = await made.nextSound());) loudest = Math.max(loudest, piece.subarray(44).reduce((most, byte) => Math.max(most, byte), 0));
    made.close();
    expect(loudest, `${audio.length} tracks`).toBeGreaterThan(0);
  }
});

test('captions of a wide film that fills an upright one are broken as if it had been upright from the beginning', async () => {
  const settings = defaultExportSettings({ width: 90, height: 160, scaleMode: 'scale-to-fill' });
  const firstPicture = async (frameWidth: number, frameHeight: number) => {
    const project = createProject('Film');
    const sequence = createSequence('Film', defaultSequenceSettings({ frameWidth, frameHeight }));
    const style = createCaptionStyle();
    project.captionStyles[style.id] = style;
    sequence.captionTracks.push(createCaptionTrack({ cues: [{ id: 'said', start: 0, duration: 10, text: 'They said that nobody would ever see all of it' }] }));
    const size = sentSize(sequence.settings, settings);
    const made = new ExportedFilm({ project, sequence, start: 0, end: 1, settings, size, pixels: 'rgba', renderer: 'gpu' });
    const data = new Uint8ClampedArray(await made.nextPicture() as Uint8Array<ArrayBuffer>);
    made.close();
    const surface = new OffscreenCanvas(90, 160).getContext('2d')!;
    // Puts the picture in the middle of the upright frame. One that is 284 wide would begin at
    // -97, and the canvas cuts off what stands over on both sides.
    surface.putImageData(new ImageData(data, size.width), (90 - size.width) / 2, 0);
    return surface.getImageData(0, 0, 90, 160).data;
  };
  const upright = await firstPicture(1080, 1920);
  // Looks for bright red values, one in four bytes. Without a visible caption two black pictures
  // would be equal and prove nothing.
  expect(upright.some((value, at) => at % 4 === 0 && value > 200)).toBe(true);
  expect((await firstPicture(1920, 1080)).join() === upright.join()).toBe(true);
});
