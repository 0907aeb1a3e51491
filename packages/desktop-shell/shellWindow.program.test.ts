import { spawn } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { openScreen } from '../../test/screen';
import type { DebugPipe } from './debugPipe';
import { ShellWindow } from './shellWindow';
import { WindowHints } from './x11/windowHints';

test('a window goes to the task bar by its manager, which knows whether it was maximized', async () => {
  const screen = await openScreen(320, 240);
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
    await window.minimize();
    return heard;
  }).toMatch(/ClientMessage event.*window 0x600002,\s+message_type 0x\w+ \(WM_CHANGE_STATE\)/);
  hints.close();
});
