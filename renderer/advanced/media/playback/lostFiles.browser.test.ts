/*
 * Takes LostFiles through the states of one file by changing the stamp that the pretended host
 * answers, and counts the calls to try it again.
 */
import { expect, test } from 'vitest';
import { testTimeline } from '../../../model/timeline/testTimeline';
import { openForTest } from '../../core/testing';
import { LostFiles } from './lostFiles';

test('a file that a picture lacks is tried again once it is there, and when another program has written more of it', async () => {
  let stamp: string | undefined;
  let looks = 0;
  openForTest(testTimeline({}).project, {
    'sx:media.stamp': () => {
      looks++;
      if (stamp === undefined) throw new Error('ENOENT');
      return stamp;
    },
  });
  let tries = 0;
  const files = new LostFiles(() => { tries++; });
  files.watch(['/film.mov']);
  // The first look only notes that the file is gone, so nothing is due. Later a stamp counts if it
  // differs from the one before, as 'half' does from none.
  for (const [state, due] of [[undefined, 0], ['half', 1], ['half', 1], ['whole', 2]] as const) {
    stamp = state;
    const before = looks;
    await expect.poll(() => looks, { timeout: 10_000 }).toBeGreaterThan(before);
    await expect.poll(() => tries).toBe(due);
  }
  // An empty list ends the loop of looks after its current pause.
  files.watch([]);
});
