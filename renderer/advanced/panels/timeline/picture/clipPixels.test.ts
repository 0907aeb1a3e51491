import { expect, test } from 'vitest';
import { keepSoundLevelsIn, requestSoundLevels } from '../../../../media/strips/soundLevels';
import { addTestItem, testClip, testTimeline } from '../../../../model/timeline/testTimeline';
import type { Block, Lane } from './blocks';
import { placeMedia } from './clipPixels';
import type { Pixels } from './pixels';

test('the waveform of a nested sequence goes on over the cuts inside it', async () => {
  keepSoundLevelsIn({ find: () => Promise.resolve(new Float32Array(2000).fill(1)), keep: () => Promise.resolve() });
  await requestSoundLevels('/street.mov').value;
  const sound = (start: number, end: number) => testClip(start, end, { kind: 'audio', itemId: 'street', inPoint: start, channelMap: [1] });
  const scene = testTimeline({ A1: [sound(0, 30), sound(30, 50), sound(50, 100)] });
  addTestItem(scene, { id: 'street', media: { path: '/street.mov', audio: [{}] } as never });
  const clip = testClip(0, 100, { kind: 'audio', itemId: 'scene' });
  const film = testTimeline({ A1: [clip] });
  Object.assign(film.project.items, scene.project.items);
  film.project.sequences[scene.sequence.id] = scene.sequence;
  addTestItem(film, { id: 'scene', kind: 'sequence', sequenceId: scene.sequence.id });

  const drawn: number[] = [];
  const pixels = { width: 200, column: (_color: number, x: number) => { drawn.push(x); } } as Partial<Pixels> as Pixels;
  const view = { ...film, scale: 0.5, scroll: 0 };
  const tone = { edgeWidth: 2, mark: 1 };
  placeMedia(pixels, { view, ratio: 1, row: { kind: 'audio' } } as Lane, { clip, tone, box: { left: 0, top: 0, right: 200, bottom: 40 } } as Block, new Map());
  expect(drawn).toEqual(Array.from({ length: 196 }, (_, i) => i + 2));
});
