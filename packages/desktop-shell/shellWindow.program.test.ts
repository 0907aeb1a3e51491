/*
 * Runs window code against real X screens and reads the outcome with ordinary X tools. The first
 * test drives a lone `ShellWindow` whose `frame` supplies the hints and a window number, while the
 * second starts the whole program and polls the properties of its window. Each opens a screen of
 * its own and ends its processes when it finishes.
 */
import { execFileSync, spawn } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { closePrograms, startProgram, until } from '../../test/program';
import { openScreen } from '../../test/screen';
import type { DebugPipe } from './debugPipe';
import { ShellWindow } from './shellWindow';
import { WindowHints } from './x11/windowHints';

test('a window goes to the task bar by its manager, which knows whether it was maximized', async () => {
  const screen = await openScreen(320, 240);
  // Set before `spawn`, which hands the child a copy of the environment as it is at that moment.
  process.env.DISPLAY = screen.display;
  const manager = spawn('xev', ['-root', '-event', 'substructure'], { stdio: ['ignore', 'pipe', 'ignore'] });
  onTestFinished(() => { for (const child of [manager, screen.process]) child.kill('SIGKILL'); });
  let heard = '';
  manager.stdout.setEncoding('utf8').on('data', (text: string) => { heard += text; });
  const hints = (await WindowHints.open())!;
  const window = new ShellWindow({
    // Whoever asks the browser instead is refused.
    pipe: {} as DebugPipe, frame: () => Promise.resolve({ hints, id: 0x600002 }), admit: () => Promise.resolve(), openExternal: () => {}, systemTheme: () => {},
  }, '', '', () => null);
  // It may still be starting.
  await expect.poll(async () => {
    // Asked again on each poll, since `xev` reports no message sent before it began to listen.
    await window.minimize();
    return heard;
  }).toMatch(/ClientMessage event.*window 0x600002,\s+message_type 0x\w+ \(WM_CHANGE_STATE\)/);
  hints.close();
});

test('a window’s smallest size counts in a page’s pixels, not in the finer ones of a screen', async () => {
  const { display, process: screen } = await openScreen(2600, 1700);
  onTestFinished(async () => {
    await closePrograms();
    screen.kill('SIGKILL');
  });
  const ask = (command: string, ...args: string[]) => {
    try {
      return execFileSync(command, args, { env: { ...process.env, DISPLAY: display }, encoding: 'utf8', stdio: 'pipe' });
    } catch {
      // A search without a match exits with an error; the empty text then makes `window` empty
      // below, which counts as not there yet.
      return '';
    }
  };
  const program = startProgram({ size: [1100, 700], browserArgs: ['--force-device-scale-factor=2'], env: { DISPLAY: display } });
  // Lists the windows as a manager does.
  const smallest = await until(() => {
    const [window] = ask('xdotool', 'search', '--onlyvisible', '--class', 'movri-video-editor').split('\n');
    if (!window) return null;
    ask('xprop', '-root', '-f', '_NET_CLIENT_LIST', '32c', '-set', '_NET_CLIENT_LIST', window);
    return /minimum size: (.*)/.exec(ask('xprop', '-id', window, 'WM_NORMAL_HINTS'))?.[1];
  }, 'the smallest size');
  // At two screen pixels for one of a page's, this is 1024 by 680. The screen measures 1300 by 850
  // in page pixels, so the cap of nine tenths, 1170 by 765, does not cut it.
  expect(smallest).toBe('2048 by 1360');
  await program;
});
