import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createDialogs } from '../packages/desktop-shell/dialogs';
import { until } from './program';
import { openScreen } from './screen';

const folder = mkdtempSync(path.join(tmpdir(), 'dialogs-'));
const blocked: boolean[] = [];
const dialogs = createDialogs({
  replaceQuestion: (file) => ({ type: 'question', message: `Replace ${path.basename(file)}?`, buttons: ['Replace', 'Cancel'], defaultId: 1 }),
  attach: () => {
    blocked.push(true);
    return () => { blocked.pop(); };
  },
});
let screen: Awaited<ReturnType<typeof openScreen>>;

beforeAll(async () => {
  screen = await openScreen(1000, 700);
  vi.stubEnv('DISPLAY', screen.display);
  vi.stubEnv('LC_ALL', 'C.UTF-8');
});
afterAll(() => {
  screen.process.kill();
  rmSync(folder, { recursive: true, force: true });
});

const xdotool = (...args: string[]) => execFileSync('xdotool', args, { encoding: 'utf8', stdio: 'pipe', timeout: 5000 }).trim();
const dialogWindow = () => {
  try {
    return xdotool('search', '--onlyvisible', '--class', 'zenity').split('\n').at(-1) ?? '';
  } catch {
    return '';
  }
};

let last = '';
/** Presses keys in the next dialog that opens. */
async function press(...keys: string[]): Promise<void> {
  last = await until(() => {
    const found = dialogWindow();
    // Numbers are used again once a window is gone.
    if (found === '') last = '';
    return found === last ? '' : found;
  }, 'a dialog');
  xdotool('windowfocus', last);
  // The first key may reach a dialog before its list is filled.
  await new Promise((filled) => { setTimeout(filled, 300); });
  xdotool('key', '--delay', '60', ...keys);
}

test('several files are chosen, whatever their names hold', async () => {
  const names = ['a|b "c".mov', 'ü\nnew.MP4'];
  for (const name of [...names, 'notes.txt']) writeFileSync(path.join(folder, name), '');
  const chosen = dialogs.open({ start: folder, multiple: true, filters: [{ name: 'Films | all', extensions: ['mov', 'mp4'] }] });
  await press('Down', 'ctrl+a', 'Return');
  expect((await chosen).sort()).toEqual(names.map((name) => path.join(folder, name)).sort());
  const cancelled = dialogs.open({ folder: true, start: folder });
  await press('Escape');
  expect([await cancelled, blocked]).toEqual([[], []]);
});

test('saving adds the extension and asks before it replaces', async () => {
  writeFileSync(path.join(folder, 'film.webm'), '');
  const saved = dialogs.save({ start: path.join(folder, 'film'), filters: [{ name: 'WebM', extensions: ['webm'] }] });
  await press('Return');
  await press('Return');
  await press('End', '2', 'Return');
  expect(await saved).toBe(path.join(folder, 'film.webm2.webm'));
});

test.each([['Return', 2], ['Escape', 1], ['shift+Tab shift+Tab Return', 0]])('a question with three buttons, %s pressed, answers %i', async (keys, index) => {
  const answer = dialogs.message({ type: 'question', message: 'A < B & \\n?', buttons: ['Save', 'Cancel', 'Discard'], defaultId: 2, cancelId: 1 });
  await press(...keys.split(' '));
  expect(await answer).toBe(index);
});
