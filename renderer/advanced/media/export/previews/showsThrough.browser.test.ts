/*
 * Renders ranges of a small test timeline in the browser and checks which of them showsThrough
 * reports as letting the background through.
 */
import { expect, test } from 'vitest';
import { newEffect, setParams } from '../../../../model/effects/effects';
import { addTestItem, testClip, testTimeline } from '../../../../model/timeline/testTimeline';
import { showsThrough } from './showsThrough';

test('a range in which the background shows is told from one that is covered, also where only a part or a moment is free', async () => {
  const small = newEffect('motion');
  setParams(small, { scale: 50 });
  const context = testTimeline({
    V1: [testClip(0, 100, { id: 'whole', itemId: 'matte' }), testClip(200, 300, { id: 'small', itemId: 'matte', effects: [small] })],
  });
  addTestItem(context, { id: 'matte', kind: 'color-matte', durationFrames: 1000 });
  const film = { project: context.project, sequence: context.sequence };
  // The third range is split at frame 100, where the clip ends, so frames 50 and 105 are looked at
  // and only 105 is empty. The last range touches no clip.
  const ranges: [from: number, to: number][] = [[0, 100], [200, 300], [0, 110], [120, 150]];
  const found: boolean[] = [];
  for (const [from, to] of ranges) found.push(await showsThrough(film, from, to));
  expect(found).toEqual([false, true, true, true]);
});
