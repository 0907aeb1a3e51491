import '../../../longTexts';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { t } from '../../../../../packages/app-core/i18n/translator';
import { createProject } from '../../../../../src/core/model/project';
import type { PretendedMain } from '../../../../bridge/testing';
import { clearPage } from '../../../../ui/testing';
import { register } from '../../../core/registry/register';
import { getState, set } from '../../../core/store/store';
import { openForTest } from '../../../core/testing';
import { layoutFrame, layoutSplit } from '../../../core/workspace/layout';
import { expectUsable, showPanel } from '../../../showPanel';
import project from '../project/project.panel';
import mediaBrowser from './mediaBrowser.panel';
import { folderAround } from './useFolder';

// What `import.meta.glob` finds would load before the long texts.
register({ 'mediaBrowser.panel.tsx': mediaBrowser, 'project.panel.tsx': project });

const entry = (path: string, directory = false) => ({ path, name: path.split('/').at(-1)!, directory, sizeBytes: 3_500_000, modifiedAt: 0 });
const FOLDERS: Record<string, ReturnType<typeof entry>[]> = {
  '/home/ann': [
    entry('/home/ann/Films', true), entry('/home/ann/Ridge.MOV'), entry('/home/ann/film.corvel'), entry('/home/ann/notes.txt'), entry('/home/ann/list.stl'), entry('/home/ann/mov'),
  ],
  '/home/ann/Films': [entry('/home/ann/Films/Lake.mp4'), entry('/home/ann/Films/Sea.MTS')],
  '/home': [],
};
let main: PretendedMain;
/** Folders whose listing waits until it is let go. */
let held: Map<string, () => void>;

beforeEach(async () => {
  held = new Map();
  main = openForTest(createProject('Film'), {
    'sx:media.homeDirectory': () => '/home/ann',
    'sx:media.listDirectory': async ([path]: string[]) => {
      if (path === '/home/ann/F') await new Promise<void>((resolve) => { held.set(path, resolve); });
      if (!FOLDERS[path!]) throw new Error(`ENOENT: no such file or directory, scandir '${path}'`);
      return FOLDERS[path!];
    },
    // What is brought in is told by this request.
    'media:expand': () => [], 'sx:media.exists': () => true,
  });
  set({ mediaBrowserPath: null });
  await showPanel('media-browser', 500);
  await expect.poll(names).toHaveLength(4);
});
afterEach(clearPage);

const names = () => [...document.querySelectorAll('.data-table__row > [aria-colindex="1"]')].map(({ textContent }) => textContent);
const nameOf = (item: string) => page.getByText(item, { exact: true });
const path = () => page.getByRole('textbox', { name: t('Path') });
const imported = () => main.payloads('media:expand');

test('the home folder is shown with what can be brought in, and everybody can use it', async () => {
  expect([names(), getState().mediaBrowserPath]).toEqual([['Films', 'Ridge.MOV', 'list.stl', 'mov'], '/home/ann']);
  await userEvent.click(nameOf('Ridge.MOV'));
  await expectUsable('media-browser');
  await userEvent.fill(path(), '/gone');
  await expect.poll(() => document.querySelector('.mv-empty')?.textContent).toContain('no such file');
  await expectUsable('media-browser', 'media-browser-error');
});

test('Delete means no clip on the timeline while a file is selected', async () => {
  // Ends what was typed a moment ago.
  await userEvent.keyboard('{Escape}');
  const isTaken = () => !document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true, cancelable: true }));
  expect(isTaken()).toBe(false);
  await userEvent.click(nameOf('Ridge.MOV'));
  expect(isTaken()).toBe(true);
  set({ focusedPanel: 'timeline' });
  expect(isTaken()).toBe(false);
});

test('Select All means everything in the folder', async () => {
  set({ focusedPanel: 'media-browser' });
  await userEvent.keyboard('{Control>}a{/Control}');
  await page.getByRole('button', { name: t('Import {value}', { value: '(4)' }) }).click();
  expect(imported()).toEqual([['/home/ann/Films', '/home/ann/Ridge.MOV', '/home/ann/list.stl', '/home/ann/mov']]);
});

test('folders are opened and left, and files keep their selection and are brought in', async () => {
  await userEvent.click(nameOf('Ridge.MOV'));
  await userEvent.dblClick(nameOf('Films'), { modifiers: ['Shift'] });
  await expect.poll(names).toEqual(['Lake.mp4', 'Sea.MTS']);
  await userEvent.click(nameOf('Sea.MTS'), { modifiers: ['Shift'] });
  await userEvent.click(page.getByRole('button', { name: t('Import {value}', { value: '(3)' }) }));
  await userEvent.dblClick(nameOf('Lake.mp4'));
  expect(imported()).toEqual([['/home/ann/Ridge.MOV', '/home/ann/Films', '/home/ann/Films/Sea.MTS'], ['/home/ann/Films/Lake.mp4']]);
  await userEvent.click(page.getByRole('button', { name: t('Up one level') }));
  await expect.poll(names).toHaveLength(4);
});

test('a path that is half typed is told, and a late answer to it forgotten', async () => {
  await userEvent.fill(path(), '/home/ann/F');
  await userEvent.fill(path(), '/home/ann/Fi');
  await expect.poll(() => document.querySelector('.mv-empty')).not.toBeNull();
  await userEvent.fill(path(), '/home/ann/Films');
  await expect.poll(names).toEqual(['Lake.mp4', 'Sea.MTS']);
  held.get('/home/ann/F')!();
  await new Promise((wait) => { setTimeout(wait, 50); });
  expect(names()).toEqual(['Lake.mp4', 'Sea.MTS']);
});

test('all selected files are dragged into the bin that the Project panel shows', async () => {
  set({ layout: layoutSplit('root', 'column', [layoutFrame('only', ['media-browser']), layoutFrame('bin', ['project'])]) });
  await expect.poll(names).toHaveLength(4);
  await userEvent.dragAndDrop(nameOf('Ridge.MOV'), page.getByText(t('This bin is empty')));
  await userEvent.click(nameOf('Ridge.MOV'));
  await userEvent.click(nameOf('list.stl'), { modifiers: ['Control'] });
  await userEvent.dragAndDrop(nameOf('Ridge.MOV'), page.getByText(t('This bin is empty')));
  await expect.poll(imported).toEqual([['/home/ann/Ridge.MOV'], ['/home/ann/Ridge.MOV', '/home/ann/list.stl']]);
  // A press that is no drag selects the file alone.
  await userEvent.click(nameOf('list.stl'));
  await expect.element(page.getByRole('button', { name: t('Import {value}', { value: '(1)' }) })).toBeVisible();
});

test.each([['/home/ann', '/home'], ['/home', '/'], ['/', '/'], ['C:\\Users', 'C:'], ['/a/b/', '/a']])('the folder around %s is %s', (of, around) => {
  expect(folderAround(of)).toBe(around);
});
