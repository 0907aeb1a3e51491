/*
 * Runs the home screen in a real browser against a pretended main process, and checks its pages
 * through what a person sees, clicks and types. A test calls open, which sets the settings, the
 * main process and the store and then shows the screen; the outcome is read from the page, the
 * store or the payloads that the main process received. The settings live in a variable that the
 * answers read and replace, so a change made through one call is seen by the next. The store is
 * shared by the tests, so it is emptied after each one.
 */
import axe from 'axe-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { AppSettings, RecentProject } from '../../../src/core/model/settings';
import type { Answers, PretendedMain } from '../../bridge/testing';
import { pretendMain } from '../../bridge/testing';
import { fromText, toText } from '../../model/saving/projectText';
import { newProject } from '../../model/simple/project';
import { clearPage, show, WHOLE_PAGE } from '../../ui/testing';
import { goHome, setAdvancedEditor } from '../shell/editors';
import { simpleStore } from '../store/simpleStore';
import type { SimpleExportJob, SimpleState } from '../store/state';
import { HomeScreen } from './HomeScreen';
import { AppAround, SETTINGS } from './testing';

/**
 * Taken once, so that the times in the lists below are all counted from the same day.
 */
const NOW = new Date();
/**
 * Local time at five past the hour. Date carries a day below 1 into the month before, so large
 * numbers of days work too: dayBefore(0, 0) is 00:05 today and dayBefore(1, 23) is 23:05
 * yesterday.
 */
const dayBefore = (days: number, hours = 12) => new Date(NOW.getFullYear(), NOW.getMonth(), NOW.getDate() - days, hours, 5).getTime();

/** A small picture in the colours of a sky. */
function skyPicture(from: string, to: string): string {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [192, 108];
  const context = canvas.getContext('2d')!;
  const sky = context.createLinearGradient(0, 0, 0, 108);
  sky.addColorStop(0, from);
  sky.addColorStop(1, to);
  context.fillStyle = sky;
  context.fillRect(0, 0, 192, 108);
  return canvas.toDataURL('image/jpeg');
}

/**
 * Latest first, the order that the first test expects before any sorting. The one name in lower
 * case shows whether sorting heeds case, and the row without a thumb covers a project that has no
 * picture.
 */
const recentProjects = (): RecentProject[] => [
  { path: '/v/Road trip.movrivid', name: 'Road trip, August', shape: '16:9, 1920 × 1080', seconds: 66, thumb: skyPicture('#334', '#e96'), edited: dayBefore(0, 0) },
  { path: '/v/Boat.movrivid', name: 'Boat at sunset', shape: '9:16, 1080 × 1920', seconds: 24.9, thumb: skyPicture('#a46', '#fd8'), edited: dayBefore(1, 23) },
  { path: '/v/Dunes.movrivid', name: 'a week in the dunes', shape: '4:5, 1080 × 1350', seconds: 288, thumb: null, edited: dayBefore(9) },
  { path: '/v/Camp.movrivid', name: 'Night camp', shape: '1:1, 1080 × 1080', seconds: 15, thumb: skyPicture('#113', '#226'), edited: dayBefore(40) },
];

/**
 * A running export that is half done: 450 of 900 frames at a rate of 30 is 0:15 of 0:30, and 60
 * frames a second against 30 is 2.0× real time.
 */
const job = (fields: Partial<SimpleExportJob>): SimpleExportJob => ({
  id: 'x1', name: 'Road trip.mp4', target: '/v/Road trip.mp4', preset: 'YouTube and computer, 1920 × 1080', started: 0, frame: 450, total: 900,
  fps: 60, rate: 30, state: 'running', ...fields,
});

/**
 * One job for each way that an export can look: two running films, sound only with its progress in
 * percent, a failed one and a finished one. Cinema.mp4 has a rate of 25, so 250 of 1500 frames
 * must read 0:10 of 1:00; a fixed rate of 30 would give other times.
 */
const EXPORTS: SimpleExportJob[] = [
  job({ cancel: () => undefined }),
  job({ id: 'x5', name: 'Cinema.mp4', target: '/v/Cinema.mp4', total: 1500, frame: 250, fps: 25, rate: 25 }),
  job({ id: 'x2', name: 'Podcast.mp3', target: '/v/Podcast.mp3', preset: 'Sound only, MP3', frame: 43, total: 100, fps: 0 }),
  job({ id: 'x3', name: 'Boat.mp4', target: '/v/Boat.mp4', state: 'failed', error: 'no room left', finished: dayBefore(0) }),
  job({ id: 'x4', name: 'Dunes.mp4', target: '/v/Dunes.mp4', state: 'done', bytes: 1_234_567, finished: dayBefore(0) }),
];

/**
 * Unsaved work as the main process hands it over: a JSON text whose project field is itself a
 * project's text, so it has to be parsed in two steps.
 */
const copy = { key: 'unsaved-1', at: dayBefore(2), text: JSON.stringify({ name: 'Birthday', path: null, project: toText(newProject('Birthday', '9:16'), '1.0.0') }) };

let settings: AppSettings;
let main: PretendedMain;

/**
 * What the main process answers unless a test overrides it. Asked without a path,
 * project:recoverable gives a good copy and one whose text is not valid JSON; asked about a
 * certain file, it finds nothing. The settings are read inside functions, so that an answer has
 * their present state and not that of the start.
 */
const ANSWERS: Answers = {
  'settings:get': () => settings,
  'settings:set': (change: Partial<AppSettings>) => settings = { ...settings, ...change },
  'project:defaultDir': () => '/home/anna/Videos/Movri Video Editor',
  'project:read': () => toText(newProject('Boat', '9:16'), '1.0.0'),
  'project:save': () => ({}),
  'project:discardAutosave': () => true,
  'project:recoverable': (path?: string) => path ? [] : [copy, { key: 'damaged', at: dayBefore(3), text: '{' }],
  'project:versions': () => [{ at: dayBefore(0), file: `/b/${dayBefore(0)}.movrivid` }, { at: dayBefore(3), file: `/b/${dayBefore(3)}.movrivid` }],
  'project:backups': () => ['/v/Boat.movrivid', '/v/Old trip.movrivid'],
  'project:readVersion': () => toText(newProject('Boat', '9:16'), '1.0.0'),
  'exports:list': () => [
    { path: '/v/Dunes.mp4', name: 'Dunes.mp4', bytes: 1_234_567, preset: 'listed twice', at: dayBefore(0) },
    { path: '/v/Boat.mp4', name: 'Boat.mp4', bytes: 0, preset: 'Small file, 1280 × 720', at: dayBefore(30) },
  ],
  'i18n:languages': () => ({ current: 'en', languages: [{ code: 'en', name: 'English' }, { code: 'nl', name: 'Nederlands' }] }),
};

/**
 * The settings and the main process must be in place before the screen is shown, since its
 * components may ask for them at once. Answers and state given by a test win over the defaults,
 * because they are spread last.
 */
function open(state: Partial<SimpleState> = {}, answers: Answers = {}, recent = recentProjects()): void {
  settings = { ...SETTINGS, recent };
  main = pretendMain({ ...ANSWERS, ...answers });
  simpleStore.set({ page: 'projects', exports: [], ...state });
  show(<AppAround settings={settings}><HomeScreen /></AppAround>);
}

/**
 * The whole text of a name cell, so a distinction follows the name without a space: "Road trip,
 * August" in the folder v reads "Road trip, Augustv".
 */
const rowNames = () => [...document.querySelectorAll('tbody .is-name')].map((cell) => cell.textContent);
const button = (name: string) => page.getByRole('button', { name, exact: true });
const menuItem = (name: string) => page.getByRole('menuitem', { name });

beforeEach(() => page.viewport(1440, 900));
// The page goes first, so that no mounted screen reacts to the emptied store. The toast is cleared
// by hand, as one left over could satisfy the next test's wait for a message.
afterEach(() => {
  clearPage();
  simpleStore.close();
  simpleStore.set({ toast: null });
});

const PAGES: SimpleState['page'][] = ['projects', 'exports', 'backups', 'settings', 'about'];
/**
 * Two themes times two window sizes, so four runs of the test below.
 */
const LOOKS = ['dark', 'light'].flatMap((theme) => [[1440, 900], [1024, 680]].map(([width, height]) => ({ theme, width: width!, height: height! })));

test.each(LOOKS)('every page can be used by everyone, $theme, $width × $height', async ({ theme, width, height }) => {
  await page.viewport(width, height);
  document.documentElement.dataset.theme = theme;
  for (const name of PAGES) {
    open({ page: name, exports: EXPORTS });
    // Text set in a fallback font has other widths, which would change both the screenshot and the
    // check for overflow.
    await document.fonts.ready;
    await expect.poll(() => document.querySelector('h1')).toBeTruthy();
    await page.screenshot({ path: `../../../dist/home/${name}-${theme}-${width}.png` });
    const { violations } = await axe.run(WHOLE_PAGE);
    expect(violations.flatMap(({ id, nodes }) => nodes.map((node) => `${name} ${id}: ${node.html}`))).toEqual([]);
    // Content wider than its frame would make the page scroll sideways, which the small window is
    // most likely to show.
    expect(document.querySelector('.home-scroll')!.scrollWidth).toBeLessThanOrEqual(document.querySelector('.home-scroll')!.clientWidth);
    // The next turn of the loop shows another screen, so this one has to go within the test and
    // not only after it.
    clearPage();
  }
});

test('recent projects sort by name, length and time, and open by keyboard', async () => {
  open();
  expect(rowNames()).toEqual(['Road trip, August', 'Boat at sunset', 'a week in the dunes', 'Night camp']);
  // The first click on Length puts the longest on top: 288 seconds, shown as 4:48.
  await button('Length').click();
  expect(rowNames()[0]).toBe('a week in the dunes');
  await button('Name').click();
  expect(rowNames()).toEqual(['a week in the dunes', 'Boat at sunset', 'Night camp', 'Road trip, August']);
  expect(document.querySelector('tbody tr')!.textContent).toContain('4:48');
  // The second row by name is "Boat at sunset", whose file must then be the open one.
  document.querySelectorAll<HTMLElement>('tbody tr')[1]!.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => simpleStore.get().path).toBe('/v/Boat.movrivid');
});

test('projects of one name tell in which folder or file they are', () => {
  const [first, ...rest] = recentProjects();
  // The same name in two folders: each row adds the last part of its folder's path, while names
  // that occur once stay bare.
  open({}, {}, [first!, { ...first!, path: '/media/stick/To Anna/Road trip.movrivid' }, ...rest]);
  expect(rowNames().slice(0, 3)).toEqual(['Road trip, Augustv', 'Road trip, AugustTo Anna', 'Boat at sunset']);
  clearPage();
  // Here the folder is the same as well, so only the file names can tell the two apart.
  open({}, {}, [first!, { ...first!, path: '/v/Road trip (copy).movrivid' }]);
  expect(rowNames()).toEqual(['Road trip, AugustRoad trip.movrivid', 'Road trip, AugustRoad trip (copy).movrivid']);
});

test('a project is created in the chosen shape and the start mode, by keyboard', async () => {
  open();
  document.querySelector<HTMLElement>('[role="radio"][aria-checked="true"]')!.focus();
  // The arrow moves the choice from the checked shape to 4:5, and Enter creates the project
  // without a click on any button.
  await userEvent.keyboard('{ArrowLeft}{Enter}');
  expect(simpleStore.get()).toMatchObject({ screen: 'editor', path: null, dirty: false, project: { name: 'Untitled project', movri: { shape: '4:5', mode: 'simple' } } });
});

test('a project that can\'t be opened says why', async () => {
  open({}, { 'project:read': () => { throw new Error('no such file'); } });
  await page.getByText('Boat at sunset').dblClick();
  await expect.poll(() => simpleStore.get().toast?.text).toBe('This project could not be opened: no such file');
});

test('a copy goes into the named file, with its own name and the source\'s facts', async () => {
  // The dialog answers with a path without an ending, so the expected path also proves that the
  // ending is added.
  open({}, { 'dialog:saveProject': (name: string) => `/v/${name}` });
  await button('More for Boat at sunset').click();
  await menuItem('Duplicate').click();
  // Keeping the refreshed recent list is the last step of a copy, so once this call has arrived
  // the save has been made too.
  await expect.poll(() => main.payloads('settings:set')).toHaveLength(1);
  const [saved] = main.payloads('project:save') as [{ path: string; text: string; meta: object }];
  expect(saved).toMatchObject({ path: '/v/Boat at sunset copy.movrivid', replace: true, meta: { name: 'Boat at sunset copy', shape: '9:16, 1080 × 1920', seconds: 24.9 } });
  // The source's text says "Boat", so the new name must have been written into the text and not
  // only into the meta facts.
  expect(fromText(saved.text).name).toBe('Boat at sunset copy');
});

test('renaming keeps the dialog until the name is free', async () => {
  let taken = true;
  // Refuses until the test frees the name. Then it takes 300 ms, so that the second click of a
  // double click arrives while the first renaming is still under way.
  open({}, { 'project:rename': async ({ name }: { name: string }) => {
    if (taken) throw new Error(`A project called ${name} already exists in that folder.`);
    await new Promise((wait) => { setTimeout(wait, 300); });
    settings = { ...settings, recent: settings.recent.map((row, index) => (index === 1 ? { ...row, name, path: `/v/${name}.movrivid` } : row)) };
  } });
  await page.getByText('Boat at sunset').click({ button: 'right' });
  await menuItem('Rename…').click();
  // Escape closes the dialog opened by a right click, and the same dialog must open again from the
  // row's button.
  await userEvent.keyboard('{Escape}');
  await button('More for Boat at sunset').click();
  await menuItem('Rename…').click();
  // The spaces around the name must be gone when it reaches the main process, which repeats it in
  // its message.
  await userEvent.keyboard('  Lake {Enter}');
  await expect.poll(() => simpleStore.get().toast?.text).toBe('A project called Lake already exists in that folder.');
  taken = false;
  await button('Rename').dblClick();
  await expect.poll(() => rowNames()[1]).toBe('Lake');
  // One refused call and one that succeeded: the double click has not sent a third.
  expect(main.payloads('project:rename')).toHaveLength(2);
  expect(document.querySelector('[role="dialog"]')).toBeNull();
  // Focus returns to the row's button, which by now carries the new name.
  expect(document.activeElement?.ariaLabel).toBe('More for Lake');
});

test('a project leaves the list with its file, or only the list', async () => {
  const [latest] = recentProjects();
  // The main process also puts a project at the top that the page doesn't know. The page can only
  // show it by fetching the list again, not by dropping the row from its own.
  open({}, { 'project:trash': (file: string) => {
    const recent = settings.recent.filter(({ path }) => path !== file);
    settings = { ...settings, recent: [{ ...latest!, name: 'Saved meanwhile', path: '/v/New.movrivid' }, ...recent] };
  } });
  await button('More for Boat at sunset').click();
  await menuItem('Remove from this list').click();
  await expect.poll(rowNames).not.toContain('Boat at sunset');
  // Leaving the list must not touch the file.
  expect(main.payloads('project:trash')).toEqual([]);
  await button('More for Night camp').click();
  await menuItem('Move to trash…').click();
  await button('Move to trash').click();
  // Sorted by code units, so capitals come before the small "a"; the test is about which rows
  // remain, not their order.
  await expect.poll(() => rowNames().toSorted()).toEqual(['Road trip, August', 'Saved meanwhile', 'a week in the dunes']);
  expect(main.payloads('project:trash')).toEqual(['/v/Camp.movrivid']);
});

test('exports show how far they are, how they ended, and each file once', async () => {
  open({ page: 'exports', exports: EXPORTS });
  // Running exports are no rows here. The finished Dunes.mp4 is also in the stored list under the
  // same path and appears once, while the failed Boat.mp4 stays beside an earlier file of that
  // name.
  await expect.poll(rowNames).toEqual(['Boat.mp4', 'Dunes.mp4', 'Boat.mp4']);
  const text = document.body.innerText;
  for (const part of ['0:15 of 0:30, 2.0× real time', '0:10 of 1:00, 1.0× real time', '43%', 'Failed: no room left', '1.2 MB', '0.0 MB']) expect(text).toContain(part);
  expect(text).not.toContain('listed twice');
  // 450 of 900 frames are 50 percent.
  expect(document.querySelector('[aria-label="Exporting Road trip.mp4"]')!.ariaValueNow).toBe('50');
});

test('whoever leaves a film that is being exported sees everywhere that this goes on', async () => {
  // 300 of 900 frames, shown as 33% in the entry's accessible name while another page is open.
  open({ page: 'projects', exports: [job({ id: 'a', frame: 300, total: 900 })] });
  const entry = page.getByRole('button', { name: /^Exports/ });
  await expect.element(entry).toHaveAccessibleName('Exports 33%');
  simpleStore.updateExport('a', { state: 'done' });
  await expect.element(entry).toHaveAccessibleName('Exports');
});

test('an export stays at its place when its turn comes, and its button under the pointer', async () => {
  const waiting = { isWaiting: true, frame: 0, fps: 0 };
  // The store has the latest export first and the page shows the earliest first, so "a" runs on
  // top while "b" and "c" wait below it.
  const exports = ['c', 'b', 'a'].map((id) => job({ id, name: id, target: id, ...(id !== 'a' && waiting) }));
  open({ page: 'exports', exports });
  const cards = () => Array.from(document.querySelectorAll('.home-card strong'), ({ textContent }) => textContent);
  await expect.poll(cards).toEqual(['a', 'b', 'c']);
  simpleStore.updateExport('b', { isWaiting: undefined, frame: 450 });
  await expect.element(page.getByRole('progressbar', { name: 'Exporting b' })).toHaveAttribute('aria-valuenow', '50');
  // Now "b" runs as well, and a list that grouped running and waiting exports anew could have
  // moved its card.
  expect(cards()).toEqual(['a', 'b', 'c']);
});

test('projects that are gone from the list still have their versions, and are told apart', async () => {
  // No recent projects, so the choices come from the backups alone. Two files are called Boat and
  // get their folder added; "Old trip" is unique and doesn't.
  open({ page: 'backups' }, { 'project:backups': () => ['/v/Boat.movrivid', '/v/Old trip.movrivid', '/w/Boat.movrivid'] }, []);
  await expect.poll(() => Array.from(document.querySelectorAll('option'), ({ label }) => label)).toEqual(['Boat (v)', 'Old trip', 'Boat (w)']);
  await expect.element(button('Open this version').first()).toBeVisible();
});

test('unsaved work and older versions open as changed projects that autosave under their own key', async () => {
  open({ page: 'backups' });
  // The damaged copy is still listed, and waiting for it makes sure that the list has arrived
  // before the first Open is clicked.
  await expect.element(page.getByText('damaged')).toBeVisible();
  await button('Open').first().click();
  // The key stays that of the found copy, so autosaving goes on under it instead of leaving a
  // second copy behind.
  expect(simpleStore.get()).toMatchObject({ dirty: true, path: null, key: 'unsaved-1', project: { name: 'Birthday' } });
  clearPage();

  open({ page: 'backups' });
  await button('Open this version').last().click();
  await expect.poll(() => simpleStore.get().project?.name).toBe('Boat');
  // Without a path, saving can't silently replace the present file with its older version.
  expect(simpleStore.get()).toMatchObject({ dirty: true, path: null });
  expect(simpleStore.get().toast?.text).toMatch(/^The version from .+ is open\. Save it to keep it/);
});

test('an export that is gone is told of when somebody wants to see it', async () => {
  open({ page: 'exports' }, { 'shell:open': () => { throw new Error('It is not there any more.'); } });
  await userEvent.click(button('Play').first());
  await expect.poll(() => simpleStore.get().toast).toEqual({ kind: 'error', text: 'It is not there any more.' });
});

test('a project of the advanced editor is exported again there', async () => {
  const asked: string[] = [];
  setAdvancedEditor(async () => ({
    Screen: () => null, Notices: () => null, open: ({ project }) => asked.push(project.name), close: () => undefined, takeProject: () => null,
    unfinishedWork: () => ({ unsaved: false, exports: 0 }), mayLeave: async () => true, autosave: async () => null, journalNow: () => undefined,
    takeMedia: async () => undefined, askForExport: () => asked.push('export'),
  }));
  // The mode in the project's own text decides which editor opens it.
  const boat = newProject('Boat', '9:16');
  open({}, { 'project:read': () => toText({ ...boat, movri: { ...boat.movri, mode: 'advanced' } }, '1.0.0') });
  await button('More for Boat at sunset').click();
  await menuItem('Export again').click();
  await expect.poll(() => asked).toEqual(['Boat', 'export']);
  // The clean-up after each test handles the page and the simple store only, so the test leaves
  // the advanced editor itself.
  await goHome();
});

test('a setting that can’t be kept, and a folder that can’t be chosen, say why', async () => {
  const fail = (reason: string) => () => { throw new Error(reason); };
  open({}, { 'settings:set': fail('The disk is full.'), 'dialog:folder': fail('zenity is needed for this.') });
  // Two ways to the same failing call: one changes the recent list, the other the theme.
  const change = [
    async () => {
      await button('More for Boat at sunset').click();
      await menuItem('Remove from this list').click();
    },
    async () => {
      // The toast is emptied first, or the message from the first way would pass for that of the
      // second.
      simpleStore.set({ page: 'settings', toast: null });
      await page.getByRole('radio', { name: 'Light' }).click();
    },
  ];
  for (const how of change) {
    await how();
    await expect.poll(() => simpleStore.get().toast).toEqual({ kind: 'error', text: 'The disk is full.' });
  }
  // The second way has left the settings page open, where this button is.
  await button('Change…').click();
  await expect.poll(() => simpleStore.get().toast?.text).toBe('zenity is needed for this.');
});
