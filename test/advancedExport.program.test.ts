/*
 * Exports films from the running program and reads them back to check their content. A take with
 * numbered frames and beeps is laid into a timeline from its frame 10 on, so a right export of the
 * two seconds shows the numbers 10 to 69. The project files are written once, before the tests,
 * which open them, fill in the export dialog and wait for files in a shared Videos folder. A
 * second film, far too long to finish, serves the test in which the window falls silent.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { probeMedia } from '../packages/app-core/media/probe';
import { EXPORT_FORMATS } from '../src/core/export/exportFormats';
import { rational } from '../src/core/time/rational';
import { beepsIn, makeShot, numbersOn, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

const home = mkdtempSync(path.join(tmpdir(), 'movri-advanced-export-'));
const at = (name: string) => path.join(home, name);

/** Two seconds of a numbered film at 30 frames a second, from its tenth frame on. */
beforeAll(async () => {
  mkdirSync(at('Videos'));
  const shot = await makeShot(home, { ...SHOTS.web, file: 'take.mp4', codec: ['-c:v', 'libx264', '-preset', 'veryfast', '-c:a', 'aac'], size: [320, 180], seconds: 4 });
  // 60 frames at 30 a second are two seconds. With an in point of 10 they are the frames 10 to 69
  // of the 120 that the four seconds of the take hold.
  const clip = (kind: 'video' | 'audio') => testClip(0, 60, { kind, linkId: 'link', itemId: 'take', inPoint: 10, sourceDuration: 120 });
  const context = testTimeline({ V1: [clip('video')], A1: [clip('audio')] });
  Object.assign(context.sequence.settings, { timebase: rational(30), frameWidth: 320, frameHeight: 180 });
  addTestItem(context, { id: 'take', media: await probeMedia(shot), frameRate: rational(30) });
  // Writes the timeline as it stands at the call, so the change of clips between the two calls
  // leaves Film alone.
  const write = (name: string) => writeFileSync(at(`${name}.corvel`), toText({ ...context.project, name, movri: { mode: 'advanced' } }, '1.0.0'));
  write('Film');
  // It takes longer than any test.
  context.sequence.videoTracks[0]!.clips = [testClip(0, 500_000, { kind: 'video', itemId: 'take', rate: 0.0002, sourceDuration: 120 })];
  // 500,000 frames at 30 a second last more than four and a half hours; at a rate of 0.0002 they
  // need just 100 frames of the take.
  write('Endless');
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const from = (first: number, count: number) => Array.from({ length: count }, (_, i) => first + i);

/** Chooses from a list of the dialog. */
const choose = async ({ page }: Program, list: string, option: string) => { await page.getByRole('combobox', { name: list, exact: true }).selectOption({ label: option }); };

/** Runs a command by its menus. */
const run = async ({ page }: Program, ...names: string[]) => { for (const name of names) await page.getByRole('menuitem', { name, exact: true }).click(); };

async function open(film = 'Film'): Promise<Program> {
  const program = await startProgram({ settings: { onboardingDone: true }, args: [at(`${film}.corvel`)], env: { HOME: home } });
  await program.page.locator('.advanced-project', { hasText: film }).waitFor();
  return program;
}

/** Exports as the dialog stands, under a name, and answers the film. */
async function exported({ page }: Program, name: string, first = name): Promise<string> {
  await page.getByRole('textbox', { name: 'Output' }).fill(at(`Videos/${name}`));
  await page.getByRole('button', { name: 'Queue', exact: true }).click();
  // Callers read the film as soon as this name shows up, so the name must not appear before the
  // film is whole. For a sequence of pictures the caller passes the picture to wait for.
  await until(() => readdirSync(at('Videos')).includes(first), first, 60_000);
  return at(`Videos/${first}`);
}

test('a film leaves as it is cut, in every format', async () => {
  const program = await open();
  const { page } = program;
  await page.keyboard.press('Control+m');
  // The apostrophe, the colon and the percent sign must reach the disk unchanged, or the wait for
  // this name fails.
  const film = await probeMedia(await exported(program, 'Tom’s film: 100% real.mp4'));
  expect(film).toMatchObject({ video: { codec: 'h264', width: 320, height: 180, frameRate: rational(30), durationSeconds: 2 }, audio: [{ codec: 'aac' }] });
  await choose(program, 'Preset', 'ProRes 4444 with alpha');
  expect(await probeMedia(await exported(program, 'Master.mov'))).toMatchObject({ video: { codec: 'prores', hasAlpha: true }, audio: [{ codec: 'pcm_s16le' }] });
  for (const { id, label, kind, extension } of EXPORT_FORMATS) {
    await choose(program, 'Format', label);
    if (kind === 'audio') {
      // The formats before have none.
      await page.getByRole('radio', { name: 'Audio' }).click();
      await page.getByRole('checkbox', { name: 'Export Audio' }).check();
      // The take's beep is expected at 0.5 seconds. Ten frames of 30 cut off 0.333, which leaves
      // about 0.167, give or take 0.05. Without a beep the result is not a number and the check
      // fails.
      const [beep] = await beepsIn(await exported(program, `${id}${extension}`));
      // The film begins ten frames into the take.
      expect([id, Math.abs(beep! - (0.5 - 10 / 30)) < 0.05]).toEqual([id, true]);
    } else if (kind === 'image-sequence') {
      // 60 frames make 60 pictures, so the sequence is complete when number 00060 appears.
      await exported(program, `${id}${extension}`, `${id}_00060${extension}`);
      expect([id, await numbersOn(at(`Videos/${id}_%05d${extension}`))]).toEqual([id, from(10, 60)]);
    } else {
      // The id stands on both sides so that a failure names its format.
      expect([id, await numbersOn(await exported(program, `${id}${extension}`))]).toEqual([id, from(10, 60)]);
    }
  }
});

test('what was rendered is marked above the timeline, and its files can be deleted', async () => {
  const program = await open();
  const { page } = program;
  await run(program, 'Sequence', 'Render In to Out');
  await page.getByRole('button', { name: 'Render', exact: true }).click();
  await page.locator('.tracks-rendered').waitFor({ timeout: 60_000 });
  const previews = path.join(program.userData, 'Scratch/Previews');
  const [file] = readdirSync(previews);
  expect(await numbersOn(path.join(previews, file!))).toEqual(from(10, 60));
  await run(program, 'File', 'Save');
  await page.getByText(`Saved ${at('Film.corvel')}`).waitFor();
  await program.quit();
  await program.start();
  // A new start has a new page, so the one taken out above can't be used any more. The mark must
  // come back as not outdated, though nothing was rendered since.
  await program.page.locator('.tracks-rendered:not(.is-outdated)').waitFor();
  await run(program, 'Sequence', 'Delete Render Files');
  await until(() => readdirSync(previews).length === 0, 'the files to go');
  await program.page.locator('.tracks-rendered').waitFor({ state: 'hidden' });
});

test('what is edited while a film waits for its turn is no part of it', async () => {
  const program = await open();
  const { page } = program;
  await page.keyboard.press('Control+m');
  const output = page.getByRole('textbox', { name: 'Output' });
  await output.fill(at('Videos/first.mov'));
  await choose(program, 'Format', 'QuickTime (Apple ProRes)');
  // This film goes first, so that the second has to wait for its turn.
  await page.getByRole('button', { name: 'Queue', exact: true }).click();
  await page.getByText('Added to the render queue.').waitFor();
  await output.fill(at('Videos/second.mov'));
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  const duration = page.locator('.monitor-duration', { hasText: '00:00:02:00' });
  await duration.waitFor();
  await run(program, 'Edit', 'Select All');
  await run(program, 'Edit', 'Clear');
  await duration.waitFor({ state: 'hidden' });
  // It is told wherever the person is by then.
  await page.getByRole('button', { name: 'Back to projects' }).click();
  await page.getByText('Exported second.mov').waitFor({ timeout: 60_000 });
  const second = at('Videos/second.mov');
  // All 60 numbers must be there, although the timeline was cleared after the film was queued.
  expect(await numbersOn(second)).toEqual(from(10, 60));
});

test('short films in a row all end', async () => {
  const program = await open();
  const { page } = program;
  await page.keyboard.press('Control+m');
  await choose(program, 'Format', 'PNG Sequence');
  await choose(program, 'Source range', 'Custom');
  await page.getByLabel('Custom end').fill('00:00:00:04');
  await page.keyboard.press('Tab');
  // An end of 00:00:00:04 gives four pictures, so a film counts as ended with its picture 00004.
  const made = () => readdirSync(at('Videos')).filter((file) => /^row .*_00004.png$/.test(file)).length;
  const names = from(1, 12).map((number) => `row ${number}`);
  for (const name of names) {
    await page.getByRole('textbox', { name: 'Output' }).fill(at(`Videos/${name}.png`));
    await page.getByRole('button', { name: 'Queue', exact: true }).click();
  }
  await until(() => made() === names.length, 'the last film', 60_000);
});

test('a window that falls silent in the midst of a film holds up neither the next one nor the end of the program, which asks first', async () => {
  const program = await open('Endless');
  const { page } = program;
  const files = () => readdirSync(at('Videos'));
  const queue = async (name: string) => {
    await page.getByRole('textbox', { name: 'Output' }).fill(at(`Videos/${name}`));
    await page.getByRole('button', { name: 'Queue', exact: true }).click();
  };
  /** Begins a film and closes the dialog. Answers how to have the window speak again. */
  const beginSilent = async () => {
    await page.keyboard.press('Control+m');
    await queue('endless.mp4');
    // The beginning of the name is enough, as the film is not expected to be finished.
    await until(() => files().some((name) => name.startsWith('endless')), 'the film to begin');
    // Both functions are replaced on their prototypes, so sockets and workers that already exist
    // fall silent too.
    await page.evaluate(() => {
      const { send } = WebSocket.prototype;
      const { postMessage } = Worker.prototype;
      // What it has to say comes later.
      const unsaid: (() => void)[] = [];
      WebSocket.prototype.send = function sendOthers(message) {
        // Only messages with this mark are held back from the socket; others pass at once. The
        // this of the call is kept, since send needs its own socket.
        if (String(message).includes('sx:respond')) unsaid.push(() => send.call(this, message));
        else send.call(this, message);
      };
      Worker.prototype.postMessage = function keepToItself(...message: unknown[]) { unsaid.push(() => Reflect.apply(postMessage, this, message)); };
      Object.assign(globalThis, { speak: () => {
        // The real functions go back first, then the held messages leave in the order in which
        // they came.
        WebSocket.prototype.send = send;
        Worker.prototype.postMessage = postMessage;
        for (const say of unsaid) say();
      } });
    });
    return () => page.evaluate('speak()');
  };
  const speak = await beginSilent();
  await choose(program, 'Source range', 'Custom');
  // Without this end, the next film would run for hours as well.
  await page.getByLabel('Custom end').fill('00:00:01:00');
  await page.keyboard.press('Tab');
  await queue('next.mp4');
  await page.keyboard.press('Escape');
  await page.locator('.advanced-status button').first().click();
  await page.getByRole('button', { name: 'Cancel', exact: true }).first().click();
  // The film was cancelled while the window was silent, and its late messages come only now. They
  // must not keep the next film from being made.
  await speak();
  await until(() => files().includes('next.mp4'), 'the next film');
  // This time speak is not called: the program has to end although the window stays silent.
  await beginSilent();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  await page.keyboard.press('Control+q');
  const question = await until(() => program.findWindow('zenity'), 'the question');
  expect(readFileSync(`/proc/${program.xdotool('getwindowpid', question)}/cmdline`, 'utf8')).toMatch(/still running/);
  // Tab moves on from the button that has the focus at first, so Return presses another one.
  program.xdotool('windowfocus', '--sync', question, 'key', 'Tab', 'Return');
  // The promise of ended might not settle. Polling its result puts a limit of 20 seconds on it,
  // and a code other than 0 fails as well.
  let code: number | null = null;
  void program.ended().then((ended) => { code = ended; });
  await until(() => code === 0, 'the end', 20_000);
});
