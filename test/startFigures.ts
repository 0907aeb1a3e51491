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

/**
 * When the page began, in milliseconds since the epoch, and how long after it the largest part of the first screen was painted.
 * All that was painted before is told at once.
 */
const PAINTED = `new Promise((painted) => {
  new PerformanceObserver((list) => painted([performance.timeOrigin, list.getEntries().at(-1).startTime]))
    .observe({ type: 'largest-contentful-paint', buffered: true });
})`;

interface Start {
  /** From the command to the drawn home screen. */
  whole: number;
  /** The page's part of it, after the browser's own start. */
  page: number;
}

async function startOnce(display: string, userData: string): Promise<Start> {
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
  const [opened, drawn] = await page.evaluate(PAINTED) as [number, number];
  const ended = once(program, 'exit');
  await page.close();
  await ended;
  return { whole: opened + drawn - begun, page: drawn };
}

const middle = (times: readonly number[]): number => times.toSorted((a, b) => a - b)[times.length >> 1]!;

/** How long a person waits for the program, built and started before, and how much longer for one that is translated. */
export async function startFigures(): Promise<{ name: string; ms: number; target: number }[]> {
  const { display, process: screen } = await openScreen(1448, 908);
  const people = ['en', 'de'].map((language) => {
    const userData = mkdtempSync(path.join(tmpdir(), 'movri-start-'));
    writeFileSync(path.join(userData, 'settings.json'), JSON.stringify({ language }));
    return { userData, starts: [] as Start[] };
  });
  try {
    for (const { userData } of people) await startOnce(display, userData);
    for (let run = 0; run < RUNS; run++) {
      for (const { userData, starts } of run % 2 ? people : people.toReversed()) starts.push(await startOnce(display, userData));
    }
    const [english, german] = people.map(({ starts }) => starts) as [Start[], Start[]];
    return [
      { name: 'from "npm start" to the drawn home screen', ms: middle(english.map(({ whole }) => whole)), target: 1500 },
      // The browser starts the same way in every language, but scatters by more than one costs.
      { name: 'longer by that in German', ms: middle(german.map(({ page }) => page)) - middle(english.map(({ page }) => page)), target: 20 },
    ];
  } finally {
    screen.kill();
    for (const { userData } of people) rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
  }
}
