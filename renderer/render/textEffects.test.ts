import { expect, test } from 'vitest';
import { rational } from '../../src/core/time/rational';
import { newEffect } from '../model/effects/effects';
import { addTestItem, testClip, testTimeline } from '../model/timeline/testTimeline';
import { textOf } from './textEffects';

const NTSC = rational(30_000, 1001);
const MINUTE = 1800;

test.each([
  ['generate', 'timecode-drop', '', '00:01:00;02'],
  ['generate', 'timecode-nondrop', '', '00:01:00:00'],
  ['clip', 'timecode-drop', '', '00:00:59;00'],
  ['media', 'timecode-nondrop', '00:59:59;29', '01:00:00;29'],
  ['media', 'timecode-drop', '01:00:00:00', '01:00:01:00'],
  ['media', 'timecode-drop', '23:59:59:00', '00:00:00:00'],
] as const)('burnt-in timecode of the %s in a sequence that shows %s says what cameras and monitors say', (source, displayFormat, startTimecode, said) => {
  const context = testTimeline({ V1: [testClip(30, 3000, { id: 'a', itemId: 'take' })] });
  context.sequence.settings.displayFormat = displayFormat;
  const video = { index: 0, codec: 'h264', width: 16, height: 9, frameRate: NTSC, pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 100 } as const;
  addTestItem(context, { id: 'take', media: { path: '/take.mov', fileName: 'take.mov', container: 'mov', sizeBytes: 1, durationSeconds: 100, audio: [], video, startTimecode } });
  const subject = { project: context.project, clipId: 'a', source: { itemId: 'take', sourceFrame: 30 }, clipTime: MINUTE - 30, frame: MINUTE, rate: NTSC };
  expect(textOf(newEffect('timecode', undefined, { source }), subject)).toBe(said);
});

test('clip names and timecode on an adjustment layer are those of the picture under it, whatever titles lie there', () => {
  const on = (id: string, start: number, end: number) => testClip(start, end, { id, itemId: id, name: id });
  const context = testTimeline({ V1: [on('talk', 0, 100), on('end', 100, 200)], V2: [on('cutaway', 50, 100)], V3: [on('title', 0, 100)], V4: [on('layer', 0, 300)], V5: [on('logo', 0, 300)] });
  for (const [id, kind] of [['title', 'graphic'], ['layer', 'adjustment-layer'], ['talk', 'media']] as const) addTestItem(context, { id, kind });
  const named = (frame: number, clipId = 'layer', source = 'current') => textOf(newEffect('clip-name', undefined, { source }), {
    project: context.project, clipId, source: { itemId: 'talk', sourceFrame: 0 }, clipTime: frame, frame, rate: rational(25),
  });
  expect([10, 60, 110, 210].map((frame) => named(frame))).toEqual(['talk', 'cutaway', 'end', '']);
  // What a title there would write covers the timecode of the picture.
  const timecode = (itemId: string, clipId: string) => textOf(newEffect('timecode', undefined, { source: 'media' }), {
    project: context.project, clipId, source: { itemId, sourceFrame: 0 }, clipTime: 10, frame: 10, rate: rational(25),
  });
  expect([timecode('talk', 'layer'), timecode('title', 'layer'), timecode('title', 'title')]).toEqual(['00:00:00:10', '', '00:00:00:10']);
  expect([named(60, 'talk'), named(60, 'layer', 'all')]).toEqual(['talk', 'logo\nlayer\ntitle\ncutaway\ntalk']);
});
