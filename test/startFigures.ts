import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { chromium } from 'playwright-core';
import { until } from './program';
import { openScreen } from './screen';

const ROOT = path.resolve(import.meta.dirname, '..');
/** Single starts scatter by more than a language costs. With both, that takes three minutes. */
const RUNS = 25;

/** When the largest part of the first screen was painted, in milliseconds since the epoch. All that was painted before is told at once. */
const PAINTED = `new Promise((painted) => {
  new PerformanceObserver((list) => painted(performance.timeOrigin + list.getEntries().at(-1).startTime))
    .observe({ type: 'largest-contentful-paint', buffered: true });
})`;

async function startOnce(display: string, userData: string): Promise<number> {
  const portFile = path.join(userData, 'window/DevToolsActivePort');
  rmSync(portFile, { force: true });
  const begun = Date.now();
  const program = spawn('npm', ['start', '--silent'], {
    cwd: ROOT, stdio: 'ignore', env: { ...process.env, DISPLAY: display, MOVRI_USER_DATA: userData, MOVRI_DEVTOOLS: '1' },
  });
  const port = await until(() => (existsSync(portFile) ? readFileSync(portFile, 'utf8').split('\n')[0] : ''), 'the window');
  // Attaching costs the program time, so it is left alone until it stands.
  await new Promise((settled) => { setTimeout(settled, 2000); });
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = browser.contexts()[0]!.pages()[0]!;
  const painted = await page.evaluate(PAINTED) as number;
  const ended = once(program, 'exit');
  await page.close();
  await ended;
  return painted - begun;
}

const middle = (times: readonly number[]): number => times.toSorted((a, b) => a - b)[times.length >> 1]!;

/** How long a person waits for the program, built and started before, and how much longer for one that is translated. */
export async function startFigures(): Promise<{ name: string; ms: number; target: number }[]> {
  const { display, process: screen } = await openScreen(1448, 908);
  const people = ['en', 'de'].map((language) => {
    const userData = mkdtempSync(path.join(tmpdir(), 'movri-start-'));
    writeFileSync(path.join(userData, 'settings.json'), JSON.stringify({ language }));
    return { userData, times: [] as number[] };
  });
  try {
    for (const { userData } of people) await startOnce(display, userData);
    for (let run = 0; run < RUNS; run++) {
      for (const { userData, times } of run % 2 ? people : people.toReversed()) times.push(await startOnce(display, userData));
    }
    const [english, german] = people.map(({ times }) => times) as [number[], number[]];
    return [
      { name: 'from "npm start" to the drawn home screen', ms: middle(english), target: 1500 },
      { name: 'longer by that in German', ms: middle(german.map((time, run) => time - english[run]!)), target: 20 },
    ];
  } finally {
    screen.kill();
    for (const { userData } of people) rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
  }
}
