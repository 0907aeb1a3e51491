/*
 * Runs the editor's requests against a real host and compares the answers, the files left on disk
 * and what was asked of the system. Most tests go through `ask`, which hands a request's arguments
 * to the host's handler as one list. A new context and host stand behind each test, so files
 * planted under `context.at` and dialog answers queued in `context.chosen` don't reach the next
 * one. Two tests build `HostRequests` directly, because they need a service that they can hold
 * open or a closing state that they can set.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DirectoryEntry } from '../../core/host/directoryEntry';
import { defaultPreferences } from '../../core/project/preferences';
import { Backups } from '../services/backups';
import { TestContext } from '../services/testContext';
import { HostRequests } from './hostRequests';
import { createHost } from './index';

let context: TestContext;
let host: ReturnType<typeof createHost>;
const ask = (name: string, ...args: unknown[]) => Promise.resolve(host.handlers[`sx:${name}`]!(args));

beforeEach(() => {
  context = new TestContext();
  host = createHost(context);
});
afterEach(() => {
  // Faked time outlasts the test that asked for it, so the real clock is put back here even when
  // that test fails halfway.
  vi.useRealTimers();
  context.dispose();
});

/**
 * Sorted, because the order in which a folder is read isn't guaranteed.
 */
const autosaves = () => readdirSync(context.at('data/autosave-advanced')).sort();

test('a film keeps as many automatic saves as were asked for, and none of another film are touched', async () => {
  // Only `Date` is faked: the real timers go on. Month 0 is January, so the clock starts at
  // 03:04:05 on 2 January.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 2, 3, 4, 5), toFake: ['Date'] });
  // The name begins like "Film", so choosing files by a bare prefix would take this one along.
  const other = await ask('project.autosave', 'Film-2', 'other', 5);
  for (let n = 0; n < 7; n++) {
    vi.advanceTimersByTime(1000);
    // The first six saves allow 20 and remove nothing. The seventh allows 3, which leaves those of
    // n = 4, 5 and 6, made at 03:04:10, :11 and :12.
    await ask('project.autosave', 'Film', `text ${n}`, n < 6 ? 20 : 3);
  }
  // The last number counts for each film by itself: the seventh save of "Film" ends in 07, though
  // "Film-2" was saved before it. "Film-2-" sorts first because a hyphen comes before a digit.
  expect(autosaves()).toEqual([
    'Film-2-2026-01-02T03-04-05-01.corvel', 'Film-2026-01-02T03-04-10-05.corvel', 'Film-2026-01-02T03-04-11-06.corvel',
    'Film-2026-01-02T03-04-12-07.corvel',
  ]);
  const [newest] = await ask('project.listAutosaves', 'Film') as string[];
  expect([readFileSync(newest!, 'utf8'), await ask('project.listAutosaves', 'Film-2')]).toEqual(['text 6', [other]]);
});

test('long names that begin alike have automatic saves of their own', async () => {
  // The two names differ only near their end. With a limit of 1, the second save would push out
  // the first if both were shortened to the same file name.
  const [first, second] = ['first', 'second'].map((part) => `Anna and Jonas, the wedding at the lake house in August, ${part} day`);
  const kept = await ask('project.autosave', first, 'text', 1);
  await ask('project.autosave', second, 'text', 1);
  expect(await ask('project.listAutosaves', first)).toEqual([kept]);
});

test('names that no file could have make automatic saves all the same', async () => {
  // A slash and a colon, letters beyond ASCII, and 300 characters of three UTF-8 bytes each: 900
  // bytes, where common file systems allow 255 in a name.
  for (const name of ['a/b: c', 'Фильм', '长'.repeat(300)]) {
    const file = String(await ask('project.autosave', name, 'text', 20));
    expect([path.dirname(file), await ask('project.listAutosaves', name)]).toEqual([context.at('data/autosave-advanced'), [file]]);
  }
  expect(autosaves()[0]).toMatch(/^a_b_ c-/);
});

// Stored files of a wrong shape or cut off halfway count as absent. In a list, only the unusable
// entries drop out, and a field that isn't known, such as `later`, is handed on.
test.each<[file: string, stored: string, request: string, answer: unknown]>([
  ['recents-advanced.json', '{}', 'project.recents', []],
  ['recents-advanced.json', '[null, {"path": 5}, {"path": "/a", "name": "a", "openedAt": 1, "sequenceCount": 2}]', 'project.recents', [
    { path: '/a', name: 'a', openedAt: 1, sequenceCount: 2 },
  ]],
  ['shortcuts.json', '{}', 'shortcuts.load', null],
  ['shortcuts.json', '{"bindings": [{"keys": "A"}]}', 'shortcuts.load', null],
  ['shortcuts.json', '{"bindings": [], "later": 1}', 'shortcuts.load', { bindings: [], later: 1 }],
  ['shortcuts.json', '{"bindi', 'shortcuts.load', null],
])('%s holding %s answers %s with what can be used', async (file, stored, request, answer) => {
  writeFileSync(context.at(`data/${file}`), stored);
  expect(await ask(request)).toEqual(answer);
});

test('preferences are completed, and pages of the wrong shape count as absent', async () => {
  const defaults = defaultPreferences(context.at('data/Scratch'));
  // `null` and a list stand where pages belong, so both pages come from the defaults. `trim` is a
  // proper page with one field, and keeps it while the others are filled in.
  writeFileSync(context.at('data/preferences.json'), '{"autoSave": null, "general": [1], "trim": {"largeTrimOffsetFrames": 9}}');
  expect(await ask('prefs.load')).toEqual({ ...defaults, trim: { ...defaults.trim, largeTrimOffsetFrames: 9 } });
  // The list is evaluated in order, so the load runs after the reset has ended and shows that the
  // old file no longer counts.
  expect([await ask('prefs.reset'), await ask('prefs.load')]).toEqual([defaults, defaults]);
});

test('a copy is written whole, with its folder; other paths than absolute ones are refused', async () => {
  await ask('project.write', context.at('new/folder/Copy.corvel'), 'text');
  expect(await ask('project.read', context.at('new/folder/Copy.corvel'))).toBe('text');
  for (const request of ['project.read', 'project.write', 'shell.openPath', 'shell.showItemInFolder']) {
    await expect(ask(request, 'Copy.corvel')).rejects.toThrow('not an absolute path');
  }
});

test('a project over which a copy is written stays in the backups', async () => {
  const file = context.at('films/Other.corvel');
  // The first write finds nothing to replace and so leaves no version, which is why `others` is
  // empty below. The second one replaces "another film".
  for (const text of ['another film', 'the copy']) await ask('project.write', file, text);
  const [version, ...others] = await new Backups(context.at('data/backups')).versions(file);
  expect([readFileSync(version!.file, 'utf8'), others, await ask('project.read', file)]).toEqual(['another film', [], 'the copy']);
});

test('backups lie beside their project, so many of them, and hold a text or what its file does', async () => {
  const open = context.at('films/Film.corvel');
  await ask('project.write', open, 'old');
  // Without a text, the backup holds what the project's file does, here "old". The limit of 2 then
  // pushes out "one", so the folder holds two backups and the project itself.
  for (const text of ['one', 'two', undefined]) await ask('project.backup', open, 2, text);
  const files = readdirSync(context.at('films')).sort();
  expect(files.map((file) => readFileSync(context.at(`films/${file}`), 'utf8'))).toEqual(['two', 'old', 'old']);
  await expect(ask('project.backup', 'Film.corvel', 2)).rejects.toThrow('not an absolute path');
});

test('a path that a project names opens no program, whatever it is called', async () => {
  // Only the first has a film's content. The others are a desktop entry by name alone, a shell
  // script, an ELF program, and a desktop entry whose header follows a comment line.
  const files = { 'film.mp4': '\0\0\0\x18ftypmp42', 'run.desktop': '', 'clip.mov': '#!/bin/sh\nrm -rf ~', 'tone.wav': '\x7fELF\x02', 'photo.png': '# x\n[Desktop Entry]\nExec=x' };
  for (const [name, text] of Object.entries(files)) writeFileSync(context.at(name), text, 'latin1');
  for (const name of Object.keys(files)) {
    expect(await ask('shell.openPath', context.at(name)), name).toBe(name === 'film.mp4' ? '' : 'This file is a program. It isn’t opened from here.');
  }
  expect(context.heard).toEqual([['opens', context.at('film.mp4')]]);
});

test('dialogs begin at a name among the projects, and dismissing one presses its last button', async () => {
  await ask('dialog.save', { title: 'Save', defaultPath: 'Day 1/2.corvel', filters: [{ name: 'Projects', extensions: ['corvel'] }] });
  expect(context.heard).toMatchObject([{ start: path.join(context.projectFolder(), 'Day 1_2.corvel'), filters: [{ extensions: ['corvel'] }] }]);
  // Three buttons give the index 2, and a message that names none gives 0.
  expect([await ask('dialog.message', { message: 'Save?', buttons: ['Save', 'No', 'Cancel'] }), await ask('dialog.message', { message: 'Well' })])
    .toEqual([2, 0]);
});

test('what is delivered together goes to one folder, and projects stay in theirs', async () => {
  const save = (defaultPath: string) => ask('dialog.save', { defaultPath, filters: [{ name: '', extensions: [defaultPath.split('.')[1]] }] });
  // Answers in the order of the saves below; `null` dismisses a dialog. The first one sets the
  // folder for deliveries, the dismissed one leaves it, and the project saved to /films doesn't
  // move it, so Trailer.otio still starts in "/client/reel 1".
  context.chosen.push('/client/reel 1/Trailer.edl', null, '/films/Trailer.corvel');
  for (const name of ['Trailer.edl', 'Trailer.aaf', 'Trailer.corvel', 'Trailer.otio']) await save(name);
  // Stems go into a folder, films come from wherever they are.
  for (const directory of [true, false]) await ask('dialog.open', { directory });
  expect(context.heard.map((options) => (options as { start?: string }).start)).toEqual([
    path.join(context.projectFolder(), 'Trailer.edl'), '/client/reel 1/Trailer.aaf', path.join(context.projectFolder(), 'Trailer.corvel'), '/client/reel 1/Trailer.otio',
    '/client/reel 1', undefined,
  ]);
  await ask('dialog.open', { filters: [{ name: '', extensions: ['corvel', 'movrivid'] }] });
  expect(context.heard.at(-1)).toMatchObject({ start: context.projectFolder() });
});

test('a request under way keeps the host busy, unless it ends in a moment, also by failing', async () => {
  let end = () => {};
  const requests = new HostRequests({ closing: false });
  // The handler calls its service before it first waits, so `end` already fails this very request
  // once the handler returns.
  const asking = requests.handlers({ 'project.read': () => new Promise((_, fail) => { end = () => fail(new Error('ENOENT')); }) })['sx:project.read']!([]);
  // Takes the whole second of patience in real time, as the request is still open.
  expect(await requests.areDone()).toBe(false);
  // Begins while the request is still open, so it has to notice the end by looking again. The
  // count goes down in a `finally`, hence also after a failure.
  const done = requests.areDone();
  end();
  await expect(asking).rejects.toThrow('ENOENT');
  expect(await done).toBe(true);
});

test('while an update is prepared no new work begins, and the rest goes on', async () => {
  // Of these two, only `media.writeFile` is among the names that are held back while closing.
  const requests = new HostRequests({ closing: true }).handlers({ 'media.writeFile': () => 'written', 'media.readFile': () => 'read' });
  await expect(requests['sx:media.writeFile']!([])).rejects.toThrow('The update is being prepared');
  expect(await requests['sx:media.readFile']!([])).toBe('read');
});

test('the editor learns where it runs', async () => {
  const info = await ask('info');
  expect(info).toMatchObject({ engine: 'Chrome/142.0', runtime: process.versions.node, paths: { scratch: context.at('data/Scratch') } });
  expect((info as { memoryBytes: number }).memoryBytes).toBeGreaterThan(2 ** 28);
  expect((info as { ffmpeg: { encoders: string[] } }).ffmpeg.encoders).toContain('aac');
});

test('a folder is listed with folders first, without hidden files and broken links, and its faults are told', async () => {
  for (const name of ['media/Zoo/in.mov', 'media/take 1.mov', 'media/.hidden.mov']) {
    mkdirSync(path.dirname(context.at(name)), { recursive: true });
    writeFileSync(context.at(name), 'film');
  }
  // Reading the folder reports the link itself, not what it leads to, so it is listed as no
  // directory although its details can be read.
  symlinkSync(context.at('media/Zoo'), context.at('media/a link'));
  // Its target doesn't exist: reading its details fails, and the entry is left out without failing
  // the whole list.
  symlinkSync(context.at('media/gone'), context.at('media/broken'));
  const entries = await ask('media.listDirectory', context.at('media')) as DirectoryEntry[];
  expect(entries.map(({ name, directory }) => [name, directory])).toEqual([['Zoo', true], ['a link', false], ['take 1.mov', false]]);
  expect(entries[2]).toMatchObject({ path: context.at('media/take 1.mov'), sizeBytes: 4 });
  await expect(ask('media.listDirectory', 'media')).rejects.toThrow('not an absolute path');
  // Only failures to read the details of single entries are swallowed; one to read the folder
  // itself reaches whoever asked.
  await expect(ask('media.listDirectory', context.at('gone'))).rejects.toThrow('no such file or directory');
  expect(path.isAbsolute(await ask('media.homeDirectory') as string)).toBe(true);
});
