/*
 * Checks that a project opened in the advanced editor is handed back without `advancedEdited`
 * until it is really edited, and again once that edit is undone.
 */
import { expect, test } from 'vitest';
import type { Project } from '../../src/core/model/project';
import { testFilm } from '../model/simple/testFilm';
import { mutate, touchProject, undo } from './core/store/edits';
import { openForTest } from './core/testing';

const rename = (project: Project) => { project.items.a!.name = 'Sea'; };

test('a film whose files are only looked into stays that of the simple editor, also after an edit that is taken back', async () => {
  const project = testFilm(100);
  openForTest(project, { 'media:changed': () => [], 'media:replaced': () => [] });
  // It asks the main process as soon as it is there.
  const { advancedEditor } = await import('./advancedEditor');
  const isMagnetic = () => advancedEditor.takeProject()?.project.movri?.advancedEdited === undefined;
  advancedEditor.open({ project, path: null, key: 'unsaved-1', dirty: false });
  // Changes the project without counting as an edit, so the timecode becomes part of the state
  // that the undo below is compared with, and it must survive that undo.
  touchProject(({ items }) => { items.a!.media!.startTimecode = '10:00:00:00'; });
  expect(isMagnetic()).toBe(true);
  mutate('Rename', rename);
  expect(isMagnetic()).toBe(false);
  undo();
  expect([isMagnetic(), advancedEditor.takeProject()?.project.items.a!.media!.startTimecode]).toEqual([true, '10:00:00:00']);
});
