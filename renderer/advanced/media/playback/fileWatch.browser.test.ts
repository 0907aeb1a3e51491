/*
 * Takes a FileWatch through the states of one file by changing the stamp that the pretended host
 * answers, and counts how often it tells of a change.
 */
import { expect, test } from 'vitest';
import { testTimeline } from '../../../model/timeline/testTimeline';
import { openForTest } from '../../core/testing';
import { FileWatch } from './fileWatch';

test('a file of a picture is told of once it is gone, once it is there again, and when another program has written more of it', async () => {
  let stamp: string | undefined;
  let looks = 0;
  openForTest(testTimeline({}).project, {
    'sx:media.stamp': () => {
      looks++;
      if (stamp === undefined) throw new Error('ENOENT');
      return stamp;
    },
  });
  let told = 0;
  const files = new FileWatch(() => { told++; });
  files.watch(['/film.mov']);
  // A file gone at the very first look is told of at once; the second 'half' equals the stamp
  // before and adds nothing.
  for (const [state, due] of [[undefined, 1], ['half', 2], ['half', 2], ['whole', 3], [undefined, 4]] as const) {
    stamp = state;
    const before = looks;
    // Looks are 3 seconds apart, so the wait needs a longer timeout than usual.
    await expect.poll(() => looks, { timeout: 10_000 }).toBeGreaterThan(before);
    await expect.poll(() => told).toBe(due);
  }
  files.watch([]);
});
