import { expect, test } from 'vitest';
import { addTestItem, testTimeline } from '../../model/timeline/testTimeline';
import { openForTest } from '../core/testing';
import { followChangedFiles } from './changedFiles';

test('files that were written anew in another program are read anew when the window comes forward, and no others', async () => {
  const context = testTimeline({});
  addTestItem(context, { id: 'shot', media: { path: '/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1, durationSeconds: 4, audio: [] } });
  let changed: string[] = [];
  let looks = 0;
  let readAnew = 0;
  openForTest(context.project, {
    'media:changed': () => { looks++; return changed; },
    'sx:media.releaseDecoders': () => { readAnew++; },
  });
  const end = followChangedFiles();
  const comeForward = async (files: string[]) => {
    const before = looks;
    changed = files;
    window.dispatchEvent(new Event('focus'));
    await expect.poll(() => looks).toBeGreaterThan(before);
  };
  await comeForward([]);
  expect(readAnew).toBe(0);
  await comeForward(['/shot.mov']);
  await expect.poll(() => readAnew).toBe(1);
  end();
});
