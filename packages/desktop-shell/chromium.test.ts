/*
 * Tests the search for a browser and the clean-up of a window opener, using empty executables and
 * a shell script in temporary folders in place of a real browser.
 */
import { spawn } from 'node:child_process';
import { chmodSync, existsSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { findChromium, openAppWindow } from './chromium';

afterEach(() => { vi.unstubAllEnvs(); });

test('the browser is the one that was named, and another once that was removed', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'browsers-'));
  const [own, usual] = ['own', 'chromium'].map((name) => path.join(folder, name)) as [string, string];
  for (const file of [own, usual]) {
    writeFileSync(file, '');
    chmodSync(file, 0o755);
  }
  // Leaves CHROMIUM out entirely when no name is given. The first PATH folder doesn't exist, so
  // the search must go on to the second.
  const found = (CHROMIUM?: string) => findChromium({ PATH: `/nowhere:${folder}`, ...CHROMIUM && { CHROMIUM } });
  expect([found(), found(own), found('own'), found('/removed/own'), found('removed')]).toEqual([usual, own, own, usual, usual]);
  expect(() => findChromium({ PATH: '/nowhere' })).toThrow(/chromium/i);
});

test('a window that was still opening as the browser ended starts no browser of its own', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'browsers-'));
  const [slow, begun, stopped] = ['chromium', 'begun', 'stopped'].map((name) => path.join(folder, name)) as [string, string, string];
  // The trap is set before the "begun" file appears, so a signal sent after that is caught. Short
  // sleeps matter, because a shell runs its trap only once the current command has ended.
  writeFileSync(slow, `#!/bin/sh\ntrap 'touch ${stopped}; exit' TERM\ntouch ${begun}\nfor i in $(seq 100); do sleep 0.1; done\n`);
  chmodSync(slow, 0o755);
  vi.stubEnv('CHROMIUM', slow);
  const browser = spawn('sleep', ['60']);
  openAppWindow(browser, folder, 'http://app.localhost/');
  await expect.poll(() => existsSync(begun)).toBe(true);
  browser.kill();
  await expect.poll(() => existsSync(stopped)).toBe(true);
});
