/*
 * Checks how a film's name becomes a file name, and that a new film avoids the names of the
 * project's items.
 */
import { expect, test } from 'vitest';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import { addTestItem, testTimeline } from '../../../model/timeline/testTimeline';
import { besideLast, nameFor } from './outputPath';

test.each([
  ['Sequence 01', 'Sequence_01.mp4'], ['Größe: 9/16', 'Größe_9_16.mp4'], ['Лето на даче', 'Лето_на_даче.mp4'], ['夏 2026', '夏_2026.mp4'], ['Day 1.mov', 'Day_1.mp4'],
])('the film "%s" is exported as %s', (film, file) => {
  expect(nameFor(film, 'h264')).toBe(file);
});

test.each(['Keel', 'Keel.mp4'])('a film that is called %s like its clip is exported beside that', (film) => {
  const context = testTimeline({});
  addTestItem(context, { id: 'keel', name: 'Keel.mp4' });
  // Keel.mp4 is taken by the clip, so the second try is made from "Keel 2". The ending goes before
  // the number is added, hence one result for both spellings.
  expect(besideLast({ ...defaultExportSettings(), outputPath: '/films/Last.mp4' }, context.project, film)).toBe('/films/Keel_2.mp4');
});
