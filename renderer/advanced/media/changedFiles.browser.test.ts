import { expect, test } from 'vitest';
import { addTestItem, testTimeline } from '../../model/timeline/testTimeline';
import { lutFile, registerLutFile } from '../../render/files/lutFiles';
import { mutate } from '../core/store/edits';
import { openForTest } from '../core/testing';
import { followChangedFiles } from './changedFiles';

/** A colour table that makes all one grey. */
const cube = (grey: number) => `LUT_3D_SIZE 2\n${`${grey} ${grey} ${grey}\n`.repeat(8)}`;

test('files that were written anew in another program are read anew when the window comes forward, and no others', async () => {
  const context = testTimeline({});
  addTestItem(context, { id: 'shot', media: { path: '/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1, durationSeconds: 4, audio: [] } });
  let changed: string[] = [];
  let looks = 0;
  let readAnew = 0;
  openForTest(context.project, {
    'media:changed': () => { looks++; return changed; },
    'sx:media.readFile': () => new TextEncoder().encode(cube(1)),
    'sx:media.releaseDecoders': () => { readAnew++; },
  });
  await registerLutFile('/grade.cube', new Blob([cube(0)]));
  const before = lutFile('/grade.cube');
  const end = followChangedFiles();
  const comeForward = async (files: string[]) => {
    const past = looks;
    changed = files;
    window.dispatchEvent(new Event('focus'));
    await expect.poll(() => looks).toBeGreaterThan(past);
  };
  await comeForward([]);
  expect(readAnew).toBe(0);
  await comeForward(['/shot.mov']);
  await expect.poll(() => readAnew).toBe(1);
  expect(lutFile('/grade.cube')).toBe(before);
  await comeForward(['/grade.cube']);
  await expect.poll(() => readAnew).toBe(2);
  expect(lutFile('/grade.cube')).not.toEqual(before);
  end();
});

test('what has come in since is looked at before somebody works on it in another program', async () => {
  let seen: string[] = [];
  openForTest(testTimeline({}).project, { 'media:changed': (paths: string[]) => { seen = paths; return []; } });
  const end = followChangedFiles();
  mutate('Import', (project, sequence) => {
    addTestItem({ project, sequence: sequence! }, { id: 'shot', media: { path: '/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1, durationSeconds: 4, audio: [] } });
  });
  window.dispatchEvent(new Event('blur'));
  await expect.poll(() => seen).toEqual(['/shot.mov']);
  end();
});
