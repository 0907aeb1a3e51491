import { expect, test } from 'vitest';
import { nameFor } from './outputPath';

test.each([
  ['Sequence 01', 'Sequence_01.mp4'], ['Größe: 9/16', 'Größe_9_16.mp4'], ['Лето на даче', 'Лето_на_даче.mp4'], ['夏 2026', '夏_2026.mp4'], ['Day 1.mov', 'Day_1.mp4'],
])('the film "%s" is exported as %s', (film, file) => {
  expect(nameFor(film, 'h264')).toBe(file);
});
