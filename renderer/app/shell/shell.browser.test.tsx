/*
 * Draws the shell in a real browser page, with a pretended main process that answers by channel
 * and can send messages of its own. The tests share module state: the store, whose project is
 * closed after each test, and the advanced editor, a stub that is kept from the first project
 * opened in advanced mode onwards. From then on its `exports: 1` counts as unfinished work, so the
 * tests about closing the window have to run before the first one that opens such a project.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ExportJob } from '../../../src/core/export/exportJob';
import { defaultExportSettings } from '../../../src/core/export/exportSettings';
import { pretendMain } from '../../bridge/testing';
import { toText } from '../../model/saving/projectText';
import { newProject } from '../../model/simple/project';
import { clearPage, show } from '../../ui/testing';
import { SETTINGS } from '../home/testing';
import { simpleStore } from '../store/simpleStore';
import { AppShell } from './AppShell';
import { goHome, openInEditor, setAdvancedEditor, unfinishedWork } from './editors';
import { ScreenGuard } from './ScreenGuard';

/** Files that the advanced editor was given. */
const taken: (readonly string[])[] = [];
const other = { mayLeave: async () => true, autosave: async () => null, takeProject: () => null, unfinishedWork: () => ({ unsaved: false, exports: 1 }) };
// Only stores the loader. The stub's `Screen` has to draw the `exports` it is given, or the export
// button would be missing in the advanced editor.
setAdvancedEditor(async () => ({
  ...other, Screen: ({ exports }) => <div><p>Many tracks</p>{exports}</div>, Notices: () => <p>A film is ready</p>, open: () => undefined,
  close: () => undefined, journalNow: () => undefined,
  takeMedia: async (paths) => { taken.push(paths); },
  askForExport: () => undefined,
}));

afterEach(() => {
  simpleStore.close();
  clearPage();
});

test('a start that failed says why, and can be tried again', async () => {
  let broken = true;
  // `reportError` raises an uncaught error on the page, which would disturb the run; here the call
  // is only recorded.
  const report = vi.spyOn(globalThis, 'reportError').mockImplementation(() => undefined);
  pretendMain({
    'app:info': () => ({ name: 'Movri Video Editor', version: '1.0.0', copyright: '', theme: 'light', platform: 'linux' }),
    'settings:get': () => {
      if (broken) throw new Error('The disk is gone.');
      return SETTINGS;
    },
  });
  show(<AppShell />);
  await expect.element(page.getByText('The disk is gone.')).toBeVisible();
  broken = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByRole('button', { name: 'Create project' })).toBeVisible();
  expect(document.documentElement.dataset.theme).toBe('light');
  // The report has the channel's name before the reason, so it tells which call failed.
  expect(report).toHaveBeenCalledWith(new Error('settings:get: The disk is gone.'));
  report.mockRestore();
});

test('a screen that fails leaves the project alone and a way out', async () => {
  pretendMain({});
  simpleStore.open(newProject('Holiday', '16:9'), null);
  // Fails as long as a project is open, so trying again fails too, and only closing the project
  // makes it drawable.
  const Screen = () => {
    if (simpleStore.get().project) throw new Error('not drawable');
    return <p>Home</p>;
  };
  show(<ScreenGuard><Screen /></ScreenGuard>);
  await page.getByRole('button', { name: 'Try again' }).click();
  expect(simpleStore.get().project?.name).toBe('Holiday');
  await page.getByRole('button', { name: 'Back to projects' }).click();
  await expect.element(page.getByText('Home')).toBeVisible();
});

test('a damaged recovery copy stands in no other\'s way, and a film that got another name since keeps that', async () => {
  const at = Date.now();
  // The copy's own name, Rome, differs from the one in the project text, Holiday: the copy's is to
  // win.
  const text = JSON.stringify({ name: 'Rome', path: null, project: toText(newProject('Holiday', '16:9'), '1') });
  pretendMain({
    'app:info': () => ({ name: 'Movri Video Editor', version: '1.0.0', copyright: '', theme: 'light', platform: 'linux' }),
    'settings:get': () => SETTINGS,
    'app:pending': () => [],
    'project:recoverable': () => [{ key: 'damaged', text: text.slice(0, 400), at }, { key: 'whole', text, at: at - 1000 }],
  });
  show(<AppShell />);
  await page.getByRole('button', { name: 'Recover' }).click();
  // The damaged copy is newer and listed first, so simply taking the first would fail.
  // `openRecoveryCopy` passes over it to the one that is a second older.
  await expect.poll(() => simpleStore.get()).toMatchObject({ key: 'whole', dirty: true, project: { name: 'Rome' } });
});

// The last column is what the main process hears, in order. In the third row the save fails, so a
// recovery copy is written, and 'kept' has to come before 'told'.
test.each([
  ['left', 'in its file', goHome, ['told']],
  ['saved', 'in its file', simpleStore.save, ['told']],
  ['left', 'in its recovery copy, as its disk is gone', goHome, ['kept', 'told']],
] as const)('a window that is closed right after a film was %s waits until that is %s', async (_, place, write, expected) => {
  // Replaced when the save is asked for, so that the test decides when it ends.
  let written = () => {};
  const heard: string[] = [];
  const main = pretendMain({
    'app:info': () => ({ name: 'Movri Video Editor', version: '1.0.0', copyright: '', theme: 'light', platform: 'linux' }),
    'settings:get': () => SETTINGS, 'app:closing': () => { heard.push('told'); },
    'project:save': () => new Promise((done, fail) => { written = () => (place === 'in its file' ? done({ path: '/Holiday.movrivid' }) : fail(new Error('gone'))); }),
    'project:autosave': () => new Promise<void>((done) => { setTimeout(() => { heard.push('kept'); done(); }, 100); }),
  });
  show(<AppShell />);
  await expect.element(page.getByRole('button', { name: 'Create project' })).toBeVisible();
  // `dispatchEvent` answers false when a listener called `preventDefault`, so true means that the
  // window may close.
  const closes = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  await expect.poll(closes).toBe(true);
  // A close that was refused while the start was still busy may have told already; that doesn't
  // count.
  heard.length = 0;
  simpleStore.open(newProject('Holiday', '16:9'), '/Holiday.movrivid', { dirty: true });
  const ended = write();
  await expect.poll(() => main.payloads('project:save')).toHaveLength(1);
  // The save hangs, so the close is refused, and `tellWork` holds back its message until the write
  // ends or 4000 ms are over.
  expect([closes(), heard]).toEqual([false, []]);
  written();
  await expect.poll(() => heard).toEqual(expected);
  await ended;
  // With the write over, nothing objects to a close any more, and the last message was null:
  // nothing would be lost.
  expect([closes(), main.payloads('app:closing').at(-1)]).toEqual([true, null]);
});

test('a recording that ends comes into the editor that is in front, and what that tells is seen elsewhere too', async () => {
  const main = pretendMain({
    'app:info': () => ({ name: 'Movri Video Editor', version: '1.0.0', copyright: '', theme: 'light', platform: 'linux' }),
    'settings:get': () => SETTINGS,
  });
  show(<AppShell />);
  await expect.element(page.getByRole('button', { name: 'Create project' })).toBeVisible();
  const project = newProject('Holiday', '16:9');
  await openInEditor({ project: { ...project, movri: { shape: '16:9', mode: 'advanced' } }, path: null, key: 'holiday', dirty: false });
  await expect.element(page.getByText('Many tracks')).toBeVisible();
  main.tell('notify:recorded', { output: '/films/Screen recording 1.mp4', later: ['/films/After a pause.mp4'] });
  // No polling is needed: the listener calls `takeMedia` while the message is delivered, and the
  // stub notes the paths at once, `output` before `later`.
  expect(taken).toEqual([['/films/Screen recording 1.mp4', '/films/After a pause.mp4']]);
  // Its own screen shows them by itself.
  await expect.element(page.getByText('A film is ready')).not.toBeInTheDocument();
  // Leaving closes the project but keeps the editor loaded, so `advancedNotices()` has something
  // to show on the home screen.
  await goHome();
  await expect.element(page.getByText('A film is ready')).toBeVisible();
});

test('an export shows how far it is in both editors, whichever began it', async () => {
  await page.viewport(1440, 900);
  const project = newProject('Holiday', '16:9');
  const opened = (mode: 'simple' | 'advanced') => openInEditor({ project: { ...project, movri: { shape: '16:9', mode } }, path: null, key: 'holiday', dirty: false });
  const main = pretendMain({
    'app:info': () => ({ name: 'Movri Video Editor', version: '1.0.0', copyright: '', theme: 'light', platform: 'linux' }),
    'settings:get': () => SETTINGS, 'sx:prefs.load': () => ({ general: { showHomeOnStartup: true } }), 'exports:list': () => [], 'sx:exports.cancel': () => undefined,
    'shell:show': () => true,
  });
  show(<AppShell />);
  await expect.element(page.getByRole('button', { name: 'Create project' })).toBeVisible();
  const own = { id: 'x', name: 'Short.mp4', target: '', preset: '', started: 1, frame: 30, total: 100, fps: 0, state: 'running' as const };
  simpleStore.set({ exports: [own] });
  const job = (id: string, fields: Partial<ExportJob>): ExportJob => ({
    id, sequenceId: '', settings: defaultExportSettings(), startFrame: 0, endFrame: 50, label: 'Long.mp4', status: 'encoding', progress: 0.55, queuedAt: 2, ...fields,
  });
  // Both jobs are encoding, but the preview must not show up in the lists below, although it was
  // queued last.
  main.tell('progress:sx-exports', [job('exp_1', {}), job('preview_1', { label: 'Preview', queuedAt: 3 })]);
  const status = () => page.getByRole('button', { name: /^Exporting/ }).elements().map(({ textContent }) => textContent);
  await opened('advanced');
  await expect.poll(status).toEqual(['Exporting Short.mp4, 30%']);
  // One is the export that the stub reports, the other is 'Short.mp4', which runs in the store and
  // isn't the advanced editor's. 'Long.mp4' isn't added from the store, as the advanced editor
  // counts its own.
  expect(unfinishedWork()?.exports).toBe(2);
  await opened('simple');
  // The simple editor shows the other editor's job as well: a progress of 0.55 becomes 55%.
  await expect.poll(status).toEqual(['Exporting Long.mp4, 55%']);
  await page.getByRole('button', { name: /^Exporting/ }).click();
  await page.getByLabelText('Long.mp4', { exact: true }).getByRole('button', { name: 'Cancel' }).click();
  expect(main.payloads('sx:exports.cancel')).toEqual([['exp_1']]);
  main.tell('progress:sx-exports', [job('exp_1', { status: 'done', bytes: 2_500_000, finishedAt: Date.now() })]);
  await expect.element(page.getByText('2.5 MB')).toBeVisible();
  // Of numbered pictures, no file has the name that was chosen.
  const settings = defaultExportSettings({ format: 'png-sequence', outputPath: '/films/Titles.png' });
  main.tell('progress:sx-exports', [job('exp_2', { label: 'Titles.png', settings, status: 'done', finishedAt: Date.now() })]);
  await page.getByRole('row', { name: 'Titles.png' }).getByRole('button', { name: 'Show in folder' }).click();
  // The chosen path ends in 'Titles.png'; what is shown instead is the first numbered picture,
  // 'Titles_00001.png'.
  expect(main.payloads('shell:show')).toEqual(['/films/Titles_00001.png']);
  simpleStore.set({ exports: [] });
});

test('a project and a photo that are opened one after the other while the program starts belong together', async () => {
  pretendMain({
    'app:info': () => ({ name: 'Movri Video Editor', version: '1.0.0', copyright: '', theme: 'light', platform: 'linux' }),
    'settings:get': () => SETTINGS,
    'app:pending': () => [['/photo.png'], ['/Holiday.movrivid']],
    'project:read': () => toText(newProject('Holiday', '16:9'), '1'),
    'media:expand': (paths: string[]) => paths,
    'media:fingerprint': () => [null],
    'media:changed': () => [],
    'media:url': () => 'data:image/gif;base64,R0lGODlhAQABAAAAACw=',
  });
  show(<AppShell />);
  // The photo comes first in the pending list, yet it has to land in the project. Opened in that
  // order, `takeMedia` would begin an untitled film for it, and Holiday would then take that
  // film's place without the photo.
  await expect.element(page.getByRole('button', { name: /^photo/ })).toBeVisible();
  expect(simpleStore.get()).toMatchObject({ path: '/Holiday.movrivid', project: { name: 'Holiday' } });
});
