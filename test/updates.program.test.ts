/*
 * Runs an installed copy against a local server that offers a signed newer version, and checks
 * which ways of leaving the program start the installer. The installer is a shell script that
 * leaves a file behind, and a script named zenity answers the dialogs and writes down the
 * questions. Each test waits for a ready update, brings the program into some state, closes it and
 * then looks at those traces in the folders. Home folder, server and installed copy are made once
 * for all tests; the record of questions is removed after each.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { UpdateState } from '../packages/app-core/updater/state';
import { newPublisher, payloadFor, serve, sha256Of, signManifest } from '../packages/app-core/updater/testing';
import { buildInstalledCopy } from './installedCopy';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** An installed copy meets a newer version: when is that installed, and what becomes of the person's work? */

const home = mkdtempSync(path.join(tmpdir(), 'movri-installed-'));
const clip = path.join(home, 'clip.mp4');
/**
 * Gets a line for each dialog other than the one for saving, and does not exist until the first
 * such question.
 */
const questions = path.join(home, 'questions');
const publisher = newPublisher();
/** Notes how it was started, and how much of the last recovery copy there was by then. */
const installer = Buffer.from(`#!/bin/sh
cd "$(dirname "$0")/.."
{ echo "$@"; wc -c < ../autosave/last.movrivid; } > notes
mv notes installed
`);
let main = '';
let server: Awaited<ReturnType<typeof serve>>;

beforeAll(async () => {
  // The manifest is built on request, since the address it names is known only once the server
  // runs. Any other path gets the installer itself.
  server = await serve(({ url }, reply) => {
    if (url === '/stable.json') reply.end(signManifest(payloadFor(`${server.address}/new.exe`, installer, { version: '999.0.0' }), publisher));
    else reply.end(installer);
  });
  // The copy gets the publisher's public key, with which the manifest is signed. It may use plain
  // HTTP to this machine, and it looks for updates without delay.
  main = await buildInstalledCopy(home, {
    feedUrl: `${server.address}/{channel}.json`, publicKeys: [publisher.entry], allowLoopbackHttp: true, checkDelayMs: 0,
  });
  // Input for the helper's job below. Twenty seconds in 1920 by 1080 keep a VP9 encoder busy while
  // the window is being closed.
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=30:d=20', '-c:v', 'libx264', '-preset', 'ultrafast', clip]);
  // The film's place for the question where to save, and the first button for any other.
  writeFileSync(path.join(home, 'zenity'), `#!/bin/sh\ncase "$*" in *--save*) echo '${home}/Film.movrivid';; *) echo "$*" >> '${questions}';; esac\n`);
  // The program finds the script through PATH, in which the home folder comes first, and it can
  // run it only with this permission.
  chmodSync(path.join(home, 'zenity'), 0o755);
});
afterEach(async () => {
  // Programs are closed before the record is removed, so none can still write a question into the
  // next test. Removing is forced because some tests ask nothing and leave no record.
  await closePrograms();
  rmSync(questions, { force: true });
});
afterAll(() => {
  server.close();
  rmSync(home, { recursive: true, force: true });
});

/**
 * The function runs inside the page and cannot see variables from here, so request and payload are
 * handed over as its argument.
 */
const invoke = ({ page }: Program, request: string, payload?: unknown) => page.evaluate(
  ([asked, value]) => (globalThis as unknown as { movri: { invoke(name: string, payload?: unknown): Promise<unknown> } }).movri.invoke(asked as string, value),
  [request, payload],
);
const stateOf = (program: Program) => invoke(program, 'update:state') as Promise<UpdateState>;
/**
 * The installer works in this folder as well: it is started from the downloads folder inside it
 * and goes one level up.
 */
const inUpdates = ({ userData }: Program, file: string) => path.join(userData, 'updates', file);
const press = ({ page }: Program, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Lets the page's own handlers for leaving run, as a person's click would. Playwright does not
 * wait for the window to go then, so tests wait for the program to end.
 */
const close = ({ page }: Program) => page.close({ runBeforeUnload: true });
const askedAbout = () => (existsSync(questions) ? readFileSync(questions, 'utf8') : '');

/** The program in its simple editor, with an update that is ready. */
async function start(): Promise<Program> {
  // Starts the installed copy, not the usual build, with a search path that leads to the dialog
  // script first.
  const program = await startProgram({ main, settings: { onboardingDone: true }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
  await press(program, 'Create project');
  await program.page.getByText('Drag clips here').waitFor();
  // Closing earlier would prove nothing, because there would be no update to install or put off.
  await until(async () => (await stateOf(program)).phase === 'ready', 'the update');
  return program;
}

/**
 * A new title is the smallest change that counts as unsaved work.
 */
async function addTitle({ page }: Program): Promise<void> {
  await page.keyboard.press('t');
  await page.locator('[data-clip]').waitFor();
}

/**
 * The dialog script answers with a path ending in Film.movrivid, so the name Film on the page
 * shows that saving is through.
 */
async function save({ page }: Program): Promise<void> {
  await page.keyboard.press('Control+s');
  await page.getByText('Film', { exact: true }).waitFor();
}

/** The advanced editor has read what it keeps: requests on their way are work, too. */
const hostIsRead = ({ page }: Program) => page.getByText(/^FFmpeg \d/).waitFor();

async function installed(program: Program): Promise<string> {
  expect(await program.ended()).toBe(0);
  // The installer runs on its own and may finish after the program has ended. It renames its notes
  // when they are complete, so the file is never seen half written.
  await until(() => existsSync(inUpdates(program, 'installed')), 'the installer');
  // The note of the attempt is the trace that the tests with a postponed update look for and must
  // not find.
  expect(readFileSync(inUpdates(program, 'install-attempt.json'), 'utf8')).toBe('{"version":"999.0.0"}');
  return readFileSync(inUpdates(program, 'installed'), 'utf8');
}

test('closing with nothing to lose installs the update, once the last file is written', async () => {
  const program = await start();
  await program.page.evaluate(() => {
    const { movri } = globalThis as unknown as { movri: { invoke(name: string, payload: unknown): Promise<unknown> } };
    // Starts a large write at the last moment and does not wait for it. The installer counts the
    // bytes of that file, so 20000000 proves that the program finished writing before it started
    // the installer.
    addEventListener('beforeunload', () => void movri.invoke('project:autosave', { key: 'last', text: 'x'.repeat(2e7) }));
  });
  await close(program);
  expect(await installed(program)).toBe('/S /UPDATE\n20000000\n');
  // No dialog at all: with nothing to lose the person is not asked.
  expect(askedAbout()).toBe('');
});

test('"Install and restart" works with automatic updates off, but never over unsaved work', async () => {
  const program = await start();
  const { page } = program;
  await addTitle(program);
  await press(program, 'Updates');
  await page.getByText('Version 999.0.0 is ready.').waitFor();
  await page.getByRole('switch', { name: 'Automatic updates' }).click();
  await press(program, 'Install and restart');
  // The title is not saved yet, so the request is turned down and the program stays open.
  await page.getByText('Update deferred. Finish active work and save your changes, then try again.').waitFor();
  await press(program, 'Close');
  // Now nothing is unsaved and the same button works, here from the settings of the advanced
  // editor. Automatic updates are still off.
  await save(program);
  await page.getByRole('radio', { name: 'Advanced' }).click();
  await hostIsRead(program);
  await press(program, 'Settings');
  await press(program, 'Install and restart');
  expect(await installed(program)).toContain('/S /UPDATE');
});

/** The window may be gone before the key is up again. */
const leave = ({ page }: Program) => page.keyboard.press('Control+q').catch(() => undefined);

test('leaving the advanced editor by its menu installs it as well', async () => {
  const program = await start();
  await program.page.getByRole('radio', { name: 'Advanced' }).click();
  // Without this wait a request on its way could count as work and put the update off.
  await hostIsRead(program);
  await leave(program);
  expect(await installed(program)).toContain('/S /UPDATE');
});

test('so does saving the last changes when asked on leaving', async () => {
  const program = await start();
  await addTitle(program);
  await program.page.getByRole('radio', { name: 'Advanced' }).click();
  await hostIsRead(program);
  await leave(program);
  expect(await installed(program)).toContain('/S /UPDATE');
  // The question must have been asked: without it the install would mean that the title was
  // dropped silently. The script presses the first button, which saves.
  expect(askedAbout()).toContain('Save changes to');
});

const WORK: Record<string, (program: Program) => Promise<unknown>> = {
  'unsaved work': addTitle,
  'an export': async (program) => {
    // The title is saved before the export begins, so the export is the one piece of work left.
    // Waiting for a percentage makes sure it is running when the window closes.
    await addTitle(program);
    await save(program);
    await program.page.keyboard.press('Control+e');
    await press(program, 'Export');
    await program.page.getByText(/^Exporting .*%$/).waitFor();
  },
  'a job of the helper': (program) => invoke(program, 'helper', {
    method: 'media.job.start', params: { spec: { input: clip, output: path.join(home, 'copy.webm'), video: { encoder: 'libvpx-vp9', quality: 34, maxHeight: 720 } } },
  }),
};

test.each([
  ['unsaved work', 'Close without saving'], ['an export', 'Close and stop exporting'], ['a job of the helper', ''],
])('%s puts the update off', async (work, question) => {
  const program = await start();
  await WORK[work]!(program);
  await close(program);
  expect(await program.ended()).toBe(0);
  // Where no question is given, the pattern matches only an empty record, so the test then demands
  // that nothing was asked. A given text has to occur somewhere in the record.
  expect(askedAbout()).toMatch(question || /^$/);
  // The program has ended by now, so an attempt would have left its note.
  expect(existsSync(inUpdates(program, 'install-attempt.json'))).toBe(false);
});

/** Closes the window, and stops at the last look at the installer. The answered function lets it go on. */
async function closeHalfway(program: Program): Promise<() => void> {
  const file = inUpdates(program, `downloads/${sha256Of(installer)}.exe`);
  // Has to be there before closing starts. The copy answers with a file ending in .held and goes
  // on once the .hold file is gone.
  writeFileSync(`${file}.hold`, '');
  await close(program);
  await until(() => existsSync(`${file}.held`), 'the last look at the installer');
  return () => rmSync(`${file}.hold`);
}

test('work that begins while the installer is verified is asked about, and puts the update off', async () => {
  const program = await start();
  const goOn = await closeHalfway(program);
  // Added while the program is held, after it had found nothing to lose. It has to look again
  // before it installs.
  await addTitle(program);
  goOn();
  expect(await program.ended()).toBe(0);
  expect(askedAbout()).toContain('Close without saving');
  expect(existsSync(inUpdates(program, 'install-attempt.json'))).toBe(false);
});

test('a log-out while the installer is verified installs nothing', async () => {
  const program = await start();
  const goOn = await closeHalfway(program);
  // Not awaited yet, because the program is still held: waiting here before letting it go on could
  // block the test.
  const ended = program.quit();
  goOn();
  await ended;
  expect(existsSync(inUpdates(program, 'install-attempt.json'))).toBe(false);
});
