import { expect, test } from 'vitest';
import { deepCopy } from '../../../src/core/model/copy';
import type { MediaInfo } from '../../../src/core/model/media';
import { newEffect } from '../../model/effects/effects';
import { addItem } from '../../model/simple/addItem';
import { newProject } from '../../model/simple/project';
import { testItem } from '../../model/simple/testFilm';
import { createMask } from '../../render/masks/mask';
import { lossesByFiles } from './lossesByFiles';
import { replaceFile } from './replacedFiles';

test.each([
  ['another take', { path: '/week 2/a.mp4', durationSeconds: 7 }, ['gaussian-blur']],
  ['the same take, graded', { path: '/graded/a.mp4' }, ['gaussian-blur', 'alpha-adjust']],
  ['the same file, exported anew', { durationSeconds: 7 }, ['gaussian-blur', 'alpha-adjust']],
])('an outline stays only with the pictures that it was cut from: %s', (_, fields, kept) => {
  const project = newProject('Film', '16:9');
  const item = testItem(project, 'a', { length: 100 });
  const before: MediaInfo = Object.assign(item.media!, { path: '/week 1/a.mp4', fingerprint: '9:one' });
  const [clip] = addItem(project, item);
  const matte = { file: '/mattes/a.mvmt', rate: 6, start: 0, count: 12, width: 16, height: 9 };
  clip!.effects.push(newEffect('gaussian-blur'), { ...newEffect('alpha-adjust'), masks: [{ ...createMask('rectangle'), kind: 'matte', matte }] });
  const unchanged = deepCopy(project);
  replaceFile(project, item.id, { media: { ...before, fingerprint: '9:two', ...fields } });
  expect(clip!.effects.map(({ effectId }) => effectId)).toEqual(kept);
  expect(lossesByFiles(unchanged, project).join(' ').includes('background')).toBe(kept.length === 1);
});
