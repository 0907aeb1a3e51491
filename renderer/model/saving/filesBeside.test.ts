import { expect, test } from 'vitest';
import type { Project } from '../../../src/core/model/project';
import { pretendMain } from '../../bridge/testing';
import { newEffect } from '../effects/effects';
import { withOtherFiles } from '../housekeeping/namedFiles';
import { addTestItem, testClip, testTimeline } from '../timeline/testTimeline';
import { filesBeside } from './filesBeside';

/** In their folders. */
const SHOTS = ['old/sea', 'old/sky', 'card/sun'];

/** A film of three shots, one of them graded by a colour table. */
function film(): Project {
  const context = testTimeline({ V1: [testClip(0, 50, { effects: [newEffect('ruzudod', undefined, { inputLUTFile: '/old/Effects/Warm.cube' })] })] });
  for (const name of SHOTS) {
    const media = { path: `/${name}.mov`, fileName: `${name}.mov`, container: 'mov', sizeBytes: 1, durationSeconds: 2, audio: [], fingerprint: name };
    addTestItem(context, { id: name, media });
  }
  return context.project;
}

const mediaOf = ({ items }: Project) => SHOTS.map((id) => items[id]!.media!.path);

test('what was moved together with a project is found beside it, but no other film of the same name', async () => {
  // The sky was rendered anew since it was imported.
  const there = new Map([['/disk/sea.mov', 'old/sea'], ['/disk/sky.mov', 'new'], ['/disk/sun.mov', 'another'], ['/disk/Effects/Warm.cube', '']]);
  pretendMain({
    'media:missing': (paths: string[]) => paths.filter((path) => !there.has(path)),
    'media:fingerprint': (paths: string[]) => paths.map((path) => there.get(path)),
  });
  const project = film();
  const moved = withOtherFiles(project, await filesBeside(project, '/disk/Film.corvel'));
  expect(mediaOf(moved)).toEqual(['/disk/sea.mov', '/disk/sky.mov', '/card/sun.mov']);
  expect(JSON.stringify(moved.sequences)).toContain('"/disk/Effects/Warm.cube"');

  for (const name of SHOTS) there.set(`/${name}.mov`, name);
  expect(await filesBeside(project, '/disk/Film.corvel')).toEqual(new Map());
});
