import { beforeAll, expect, test } from 'vitest';
import { rational } from '../../src/core/time/rational';
import { newEffect } from '../model/effects/effects';
import { testClip, testTimeline } from '../model/timeline/testTimeline';
import { loadFonts } from './overlay/fonts';
import { TextPictures } from './textEffects';

beforeAll(loadFonts);

/** The picture of a clip's name. */
function namePicture(texts: TextPictures, name: string, width: number, height: number) {
  const { project } = testTimeline({ V1: [testClip(0, 100, { id: 'a', name })] });
  const subject = { project, clipId: 'a', source: { itemId: '', sourceFrame: 0 }, clipTime: 0, frame: 0, rate: rational(25) };
  return texts.get(newEffect('clip-name', undefined, { showBox: false }), subject, { width, height });
}

test.each([[1080, 1920], [1920, 1080]])('the name that a camera gave its file is seen whole in a frame of %i × %i', (width, height) => {
  const isFree = (name: string, x: number, across: number) => {
    const { image } = namePicture(new TextPictures(), name, width, height);
    const { data } = (image as OffscreenCanvas).getContext('2d')!.getImageData(x, 0, across, height);
    return data.every((value) => value === 0);
  };
  const long = 'A001_C003_20240812_103045_001.MXF';
  expect([isFree(long, 0, 5), isFree(long, width - 5, 5), isFree(long, width / 2, 100), isFree('A001', 0, width / 3)]).toEqual([true, true, false, true]);
});

test('timecode that runs through a large film holds no more than a few of its pictures', () => {
  const texts = new TextPictures();
  const draw = (name: string) => namePicture(texts, name, 3840, 2160);
  const [name, first] = [draw('A001'), draw('0')];
  for (let frame = 1; frame < 6; frame++) {
    draw(String(frame));
    expect(draw('A001')).toBe(name);
  }
  expect(draw('0')).not.toBe(first);
});
