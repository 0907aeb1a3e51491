/*
 * Measures how fast data crosses between a DesktopShell window and the process that opened it.
 * bridgeFigures gives the shell a screen and a profile of their own, loads the built page and runs
 * MEASURE in it; the script leaves three durations in window.measured, which are polled for and
 * turned into megabytes per second and milliseconds. What was set up, the DISPLAY variable
 * included, is undone in the end even if the measurement fails.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { serveApp } from '../packages/app-core/pages/pageFiles';
import { DesktopShell } from '../packages/desktop-shell/shell';
import { until } from './program';
import { openScreen } from './screen';

const PAGES = path.resolve(import.meta.dirname, '../dist/pages');
/** A picture of 1920 × 1080 in RGBA. */
const PICTURE_BYTES = 1920 * 1080 * 4;
const PICTURES = 40;
const QUESTIONS = 500;

/** In the page: seconds for pictures to the main process, pictures from it, and small questions one after the other. */
const MEASURE = `(async () => {
  const seconds = async (work) => { const begun = performance.now(); await work(); return (performance.now() - begun) / 1000; };
  const picture = new Uint8Array(${PICTURE_BYTES});
  const send = () => movri.invoke('export:write', picture);
  const receive = () => movri.invoke('media:url');
  await send(); await receive();
  window.measured = [
    await seconds(async () => { for (let n = 0; n < ${PICTURES}; n++) await send(); }),
    await seconds(async () => { for (let n = 0; n < ${PICTURES}; n++) await receive(); }),
    await seconds(async () => { for (let n = 0; n < ${QUESTIONS}; n++) await movri.invoke('app:ready'); }),
  ].join(' ');
})()`;

/** How fast pictures and questions travel between the window and the main process. */
export async function bridgeFigures(): Promise<({ name: string; target: number } & ({ megabytesPerSecond: number } | { ms: number }))[]> {
  const { display, process: screen } = await openScreen(1000, 700);
  const profile = mkdtempSync(path.join(tmpdir(), 'movri-bridge-'));
  const { DISPLAY: before } = process.env;
  // Set before the shell is made, as the options below name no display.
  process.env.DISPLAY = display;
  const picture = new Uint8Array(PICTURE_BYTES);
  const shell = new DesktopShell({
    origin: 'http://movri-app.localhost', profile, className: 'bench', routes: [serveApp(PAGES)], permissions: [], openExternal: () => undefined,
    devtools: false, graphicsCard: true,
  });
  try {
    const window = await shell.openWindow({
      page: '/#hud', background: '#10142b', size: [800, 500], requests: ['export:write', 'media:url', 'app:ready'],
      answer: (name) => (name === 'media:url' ? picture : true),
    });
    // MEASURE calls movri, so it must not start before the page has it.
    await until(async () => (await window.evaluate('typeof movri')).value === 'object', 'the page');
    await window.evaluate(MEASURE);
    const measured = await until(async () => (await window.evaluate('window.measured')).value, 'the measurement');
    const [toMain = 0, toPage = 0, questions = 0] = String(measured).split(' ').map(Number);
    // In millions of bytes: 40 pictures of 8,294,400 bytes are 331.776 MB, so 2 seconds would give
    // about 166.
    const speed = (seconds: number) => PICTURES * PICTURE_BYTES / 1e6 / seconds;
    return [
      { name: 'pictures from the window to the main process', megabytesPerSecond: speed(toMain), target: 150 },
      { name: 'pictures from the main process to the window', megabytesPerSecond: speed(toPage), target: 200 },
      { name: 'a question to the main process and its answer', ms: questions * 1000 / QUESTIONS, target: 1 },
    ];
  } finally {
    // The shell quits before the screen it was opened on is killed, and its profile is deleted
    // last, after it has quit.
    await shell.quit();
    screen.kill();
    // Assigning undefined would store the text undefined in the environment, so a variable that
    // was not set has to be deleted.
    if (before === undefined) delete process.env.DISPLAY;
    else process.env.DISPLAY = before;
    rmSync(profile, { recursive: true, force: true, maxRetries: 10 });
  }
}
