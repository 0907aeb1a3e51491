/*
 * Checks how handed-over files are queued, and when a dropped project may take the place of the
 * open one, against a pretended main process. The first test puts a stub in for the advanced
 * editor and logs its calls in `done`; the others open a film in the real simple editor and spy on
 * its methods. That works because `editorInFront()` answers the same object to the test and to
 * `openFiles`.
 */
import { expect, test, vi } from 'vitest';
import { pretendMain } from '../../bridge/testing';
import { toText } from '../../model/saving/projectText';
import { newProject } from '../../model/simple/project';
import { simpleStore } from '../store/simpleStore';
import type { AdvancedEditor } from './editors';
import { editorInFront, openInEditor, setAdvancedEditor } from './editors';
import { openFiles } from './openFiles';

test('media come in the order in which they were handed over, and after a project that is still being asked about', async () => {
  const done: string[] = [];
  const after = (ms: number, what: string) => new Promise<void>((resolve) => { setTimeout(() => { done.push(what); resolve(); }, ms); });
  pretendMain({});
  setAdvancedEditor(async () => ({
    open: () => undefined,
    close: () => undefined,
    takeProject: () => null,
    // Answers no after 30 ms, so no project is read here, while the wait shows whether anything
    // overtakes the question.
    mayLeave: () => (done.push('asks'), after(30, 'asked')).then(() => false),
    // The first file takes longer than the second: without the queue, '/short.mp4' would be logged
    // first.
    takeMedia: ([file]) => after(file === '/long.mp4' ? 30 : 0, file!),
  } as Partial<AdvancedEditor> as AdvancedEditor));
  await openInEditor({ project: { ...newProject('Film', '16:9'), movri: { shape: '16:9', mode: 'advanced' } }, path: null, key: 'film', dirty: true });
  await Promise.all([['/long.mp4'], ['/short.mp4']].map(openFiles));
  await Promise.all([['/other.movrivid'], ['/late.mp4']].map(openFiles));
  expect(done).toEqual(['/long.mp4', '/short.mp4', 'asks', 'asked', '/late.mp4']);
  // A double click on one that is still being asked about.
  await Promise.all([['/other.movrivid'], ['/other.movrivid']].map(openFiles));
  // Two questions at once would give 'asks', 'asks', 'asked', 'asked'.
  expect(done.slice(5)).toEqual(['asks', 'asked', 'asks', 'asked']);
});

test.each([['saved before', false, ['saved again']], ['given up', true, []]])('a film that was %s, and edited while a dropped project was read, is kept unless it was given up', async (_, wasUnsaved, expected) => {
  const done: string[] = [];
  let unsaved = wasUnsaved;
  pretendMain({
    'project:recoverable': () => [], 'media:missing': () => [], 'project:opened': () => null,
    'project:read': () => {
      // The edit falls into the reading, after `mayLeave` was answered. Starting from false,
      // `wereGivenUp` is false and the film is autosaved; starting from true, it is true and
      // nothing is saved.
      unsaved = true;
      return toText(newProject('Other', '16:9'), '1.0.0');
    },
  });
  const film = { project: newProject('Film', '16:9'), path: null, key: 'film', dirty: false };
  await openInEditor(film);
  vi.spyOn(editorInFront(), 'mayLeave').mockResolvedValue(true);
  vi.spyOn(editorInFront(), 'unfinishedWork').mockImplementation(() => ({ unsaved, exports: 0 }));
  vi.spyOn(editorInFront(), 'autosave').mockImplementation(async () => (done.push('saved again'), null));
  await openFiles(['/Other.movrivid']);
  expect([simpleStore.get().project?.name, done]).toEqual(['Other', expected]);
});

test.each([[false, 'edited'], [true, 'theirs']])('a double click on the film that is open leaves it as it is, unless somebody else changed its file (%s)', async (isChanged, shown) => {
  // Both versions carry the name 'Film', so the id tells which one is open.
  const ofProject = (shape: string) => ({ ...newProject('Film', '16:9'), id: shape });
  pretendMain({ 'project:changed': () => isChanged, 'project:read': () => toText(ofProject('theirs'), '1.0.0') });
  await openInEditor({ project: ofProject('edited'), path: '/Film.movrivid', key: 'film', dirty: true });
  vi.spyOn(editorInFront(), 'mayLeave').mockResolvedValue(true);
  vi.spyOn(editorInFront(), 'autosave').mockResolvedValue(null);
  await openFiles(['/Film.movrivid']);
  expect(simpleStore.get().project?.id).toBe(shown);
});
