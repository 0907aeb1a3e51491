/*
 * Checks what surrounds the start, the closing and the updating of the program: reading the
 * command line, loading a language, joining request handlers, wording the question before closing,
 * and deciding whether an update may go ahead. Tests that depend on waiting use fake timers, and
 * afterEach brings the real ones back. The helper question() supplies the update tests with an
 * UpdateSafety and the list of what it sent.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { absoluteArgs, argOf, filesFromArgv, missingFromArgv } from './arguments';
import { closeQuestion, LastWords, readUnfinishedWork } from './closeQuestion';
import { Languages } from './language';
import { joinHandlers } from './router';
import { updateObstacle, UpdateSafety } from './updateSafety';

const folder = mkdtempSync(path.join(tmpdir(), 'start-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
afterEach(() => { vi.useRealTimers(); });

test('existing absolute paths of a command line are files to open, and projects that are gone', () => {
  const film = path.join(folder, 'a b.mp4');
  writeFileSync(film, '');
  // Of these, the relative 'a b.mp4' is left out although such a file exists in the folder. The
  // folder given as second argument is left out too, even with a slash at its end, while tmpdir()
  // stays. A project counts even when it is gone, but a missing film is reported by
  // missingFromArgv.
  const args = ['--movri-user-data=/x=y', film, path.join(folder, 'missing.mp4'), '/gone/Film.movrivid', 'a b.mp4', `${folder}/`, tmpdir()];
  expect(filesFromArgv(args, folder)).toEqual([film, '/gone/Film.movrivid', tmpdir()]);
  expect(missingFromArgv(args, folder)).toEqual([path.join(folder, 'missing.mp4')]);
  // Only the first equals sign separates name and value, so the value keeps its own.
  expect(argOf(args, 'movri-user-data')).toBe('/x=y');
});

test('a command line names files from the folder in which it was written', () => {
  // Options and the empty argument must come through unchanged. '../Film.movrivid' seen from
  // /home/me becomes /home/Film.movrivid, and an absolute path stays. The expected paths pass
  // through path.resolve too, so that they also match where paths have drive letters.
  const args = ['--movri-user-data=x', '-v', '', 'films/a b.mp4', '../Film.movrivid', path.resolve('/there/c.mp4')];
  expect(absoluteArgs(args, path.resolve('/home/me'))).toEqual([
    '--movri-user-data=x', '-v', '', ...['/home/me/films/a b.mp4', '/home/Film.movrivid', '/there/c.mp4'].map((file) => path.resolve(file)),
  ]);
});

test('only an offered code selects a language, and testing languages stay with developers', async () => {
  const load = async (setting: string, development: boolean) => (await new Languages(() => setting, development).load()).language;
  // Codes are compared whole: 'de-DE' is not shortened to 'de' but falls back to English.
  expect(await Promise.all(['en-US', 'de-DE', 'xx', 'de'].map((code) => load(code, true)))).toEqual(['en', 'en', 'en', 'de']);
  expect([await load('ar-XB', true), await load('ar-XB', false)]).toEqual(['ar-XB', 'en']);
  expect(new Languages(() => 'en', false).languages()).toEqual([
    { code: 'en', name: 'English' }, { code: 'de', name: 'Deutsch' }, { code: 'es', name: 'español' }, { code: 'fr', name: 'français' },
  ]);
});

test('a page reads the language as it is, in ASCII alone', async () => {
  // An emoji, accents, a line separator, quotes and a backslash each need escaping, and must be
  // the same after parsing.
  const loaded = { 'Cut': 'Cortar 🎬 año', 'Say "{name}"': 'Dì\u2028"{name}"\\' };
  const languages = new Languages(() => 'es', false, new Map([['es', async () => loaded]]));
  const json = await languages.json();
  expect([JSON.parse(json.toString()), json.every((byte) => byte < 128)]).toEqual([await languages.load(), true]);
});

test('the program speaks English when the chosen catalogue cannot be read', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const languages = new Languages(() => 'de', false, new Map([['de', () => Promise.reject(new Error('cut short'))]]));
  expect(await languages.handlers['i18n:load']!(undefined)).toMatchObject({ language: 'en', messages: {} });
  vi.restoreAllMocks();
});

test('a request name belongs to one area and to the allow list', () => {
  // A second handler for a name is an error, so it can't silently replace the first.
  expect(() => joinHandlers([{ 'app:info': () => 1 }, { 'app:info': () => 2 }])).toThrow('two handlers');
  expect(() => joinHandlers([{ 'app:secret': () => 1 }])).toThrow('allow list');
});

// With unsaved changes and exports together, both paragraphs appear and the button names the
// unsaved changes. The patterns with [^\n]+$ demand that nothing follows the first paragraph. The
// last row shows that undefined, unlike null, is read as unsaved changes.
test.each([
  [{ unsaved: true, exports: 0 }, /^Your latest changes are not saved\./, 'Close without saving'],
  [{ unsaved: false, exports: 1 }, /^An export is still running\. [^\n]+$/, 'Close and stop exporting'],
  [{ unsaved: true, exports: 2 }, /^2 exports are still running\..+\n\nYour latest changes are not saved\./, 'Close without saving'],
  [{ unsaved: false, exports: 0, copies: true }, /^Files are still being copied\. [^\n]+$/, 'Close and stop copying'],
  [{ unsaved: false, exports: 0, imports: true }, /^Files are still being imported\. [^\n]+$/, 'Close and stop importing'],
  [{ unsaved: false, exports: 0, recording: true }, /^Your screen is still being recorded\. [^\n]+$/, 'Close and stop recording'],
  [{ unsaved: false, exports: 0, tools: true }, /^A tool is still at work on your film\. [^\n]+$/, 'Close and stop the tool'],
  [undefined, /^Your latest changes are not saved\./, 'Close without saving'],
])('closing the window on %j says what is lost', (work, detail, button) => {
  const asked = closeQuestion(readUnfinishedWork(work)!);
  expect([asked.detail, asked.buttons?.[0]]).toEqual([expect.stringMatching(detail), button]);
});

test('what a page says of its work is heard also when it comes late, once and for a moment, and missed as unsaved changes', async () => {
  vi.useFakeTimers();
  const words = new LastWords();
  // Listening begins before the page speaks, so the promise has to wait for say().
  const late = words.hear();
  words.say(readUnfinishedWork(null));
  expect(await late).toBeNull();
  const missed = words.hear();
  // Silence is taken as the worst case, so that a page that hangs can't lose changes without a
  // question.
  await vi.advanceTimersByTimeAsync(5000);
  expect(await missed).toEqual({ unsaved: true, exports: 0 });
  // Nobody listens when this is said, and after a minute it no longer counts: the next hear() gets
  // the newer null.
  words.say({ unsaved: false, exports: 1 });
  await vi.advanceTimersByTimeAsync(60_000);
  const next = words.hear();
  words.say(null);
  expect(await next).toBeNull();
});

/**
 * Each check of the main process takes the next value from `idle`, and false once the list is used
 * up. Two values are needed for a yes, since isSafe looks before and after it asks the window.
 */
function question(idle: boolean[] = [true, true]) {
  const asked: unknown[] = [];
  const safety = new UpdateSafety((event, payload) => asked.push([event, payload]), async () => idle.shift() ?? false);
  return { safety, asked };
}

test.each([[true, true], ['true', false], [1, false], [undefined, false]])('the answer %s makes an update safe: %s', async (safe, expected) => {
  const { safety, asked } = question();
  const result = safety.isSafe();
  // The question goes out only after the first idle check has resolved, so the test polls for it
  // before answering.
  await expect.poll(() => asked).toEqual([['update:safety', { id: 1 }]]);
  // No question with id 2 waits, so this yes must not settle the first one.
  safety.answer({ id: 2, safe: true });
  safety.answer({ id: 1, safe });
  expect(await result).toBe(expected);
});

test('no update while something runs, begins meanwhile, or the window keeps silent', async () => {
  vi.useFakeTimers();
  // A busy main process ends the matter at once: the window isn't even asked.
  const busy = question([false]);
  expect([await busy.safety.isSafe(), busy.asked]).toEqual([false, []]);

  // Idle at first and busy at the second look, so the window's yes is overruled.
  const begun = question([true, false]);
  const meanwhile = begun.safety.isSafe();
  // Advancing by nothing still lets pending promises run, so the question is waiting when the
  // answer comes.
  await vi.advanceTimersByTimeAsync(0);
  begun.safety.answer({ id: 1, safe: true });
  expect(await meanwhile).toBe(false);

  const silent = question();
  const result = silent.safety.isSafe();
  // After 2000 ms the question has settled as false, and the yes that follows finds nothing
  // waiting.
  await vi.advanceTimersByTimeAsync(2000);
  silent.safety.answer({ id: 1, safe: true });
  expect(await result).toBe(false);
});

// Only the scope "user" leaves no obstacle. An unknown scope, JSON null, broken JSON and no marker
// at all share one reason. A null argument doesn't trigger the default parameter, so this
// computer's own marker isn't read.
test.each([
  ['{"scope":"user"}', null], ['{"scope":"machine"}', 'administrator approval'], ['{"scope":"moon"}', 'could not be verified'],
  ['null', 'could not be verified'], ['{', 'could not be verified'], [null, 'could not be verified'],
])('the install marker %s: %s', (marker, reason) => {
  if (reason) expect(updateObstacle(marker)).toContain(reason);
  else expect(updateObstacle(marker)).toBeNull();
});
