/*
 * Puts the request handlers of projectServices to work on real files: projects are saved, opened,
 * renamed, collected and trashed, and then the project file, its versions, its recovery copies and
 * the recent list are compared. Each test has its own TestContext with its own data folder, and
 * the context also records dialogs, progress and trashed files. Pipes, links, mounts and folders
 * put in the way stand in for slow, full or missing disks, so a good part needs Linux.
 */
import { execFile, execFileSync } from 'node:child_process';
import { existsSync, linkSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { flushedBy } from '../../../packages/app-core/files/testing';
import { unfinishedPath } from '../../../packages/app-core/files/unfinished';
import { askMediaDisk } from '../../../packages/app-core/media/mediaDisks';
import type { TextBytes } from '../../../packages/desktop-shell/wire';
import { journalKey, shortJournalKey } from '../../core/project/journalKey';
import { folderIdOf } from './backups';
import { projectServices } from './projects';
import { TestContext } from './testContext';

let context: TestContext;
let ask: (name: string, payload?: unknown) => Promise<unknown>;
beforeEach(() => {
  context = new TestContext();
  const handlers = projectServices(context);
  // Being async, this turns an error that a handler throws at once into a rejected promise, so
  // tests can expect refusals with rejects either way.
  ask = async (name, payload) => handlers[name]!(payload);
});
afterEach(() => context.dispose());

/**
 * Indented on purpose: a rename that rewrites the name inside the file gives compact text, which
 * tells the two apart.
 */
const text = (name: string) => JSON.stringify({ magic: 'x', project: { name } }, null, 2);
const meta = (name: string) => ({ name, shape: '16:9, 1920 × 1080', seconds: 4, thumb: null });
/**
 * Keeps the order in which the versions are listed, newest first, so the comparisons below check
 * that order too.
 */
const versionTexts = async (file: string) =>
  (await ask('project:versions', file) as { file: string }[]).map((version) => readFileSync(version.file, 'utf8'));

test('a save writes the file, keeps the newest versions and drops the recovery copy', async () => {
  context.settings.set({ versions: 3 });
  const file = context.at('Film.movrivid');
  await ask('project:autosave', { key: journalKey(file), text: 'unsaved' });
  for (let n = 1; n <= 5; n++) {
    await ask('project:save', { path: file, text: `version ${n}`, meta: meta('Film'), key: journalKey(file) });
    // Versions are named by the millisecond.
    await new Promise((passed) => setTimeout(passed, 2));
  }
  expect(readFileSync(file, 'utf8')).toBe('version 5');
  expect(await versionTexts(file)).toEqual(['version 5', 'version 4', 'version 3']);
  // Three versions and one entry more. Only versions have names that begin with a digit, which the
  // next test relies on to find one.
  expect(readdirSync(context.at(`data/backups/${folderIdOf(file)}`))).toHaveLength(4);
  expect(await ask('project:recoverable')).toEqual([]);
  expect(context.settings.get().recent).toEqual([{ ...meta('Film'), path: file, edited: expect.any(Number) as number }]);
  // Without a version the file is still replaced, but the list keeps its three entries.
  expect(await ask('project:save', { path: file, text: 'quick', version: false })).toMatchObject({ isNew: false });
  expect(await versionTexts(file)).toHaveLength(3);
});

test('after the clock was set back, a new version is still the latest and stays', async () => {
  context.settings.set({ versions: 2 });
  const file = context.at('Film.movrivid');
  const folder = context.at(`data/backups/${folderIdOf(file)}`);
  expect(await ask('project:save', { path: file, text: 'first' })).toMatchObject({ isNew: true });
  // Moves the first version about 104 days ahead (9e9 ms), as if it had been saved before the
  // clock was set back. With room for two, going by the time alone would drop the new versions and
  // keep this one.
  renameSync(path.join(folder, readdirSync(folder).find((name) => /^\d/.test(name))!), path.join(folder, `${Date.now() + 9e9}.movrivid`));
  for (const text of ['second', 'third']) await ask('project:save', { path: file, text });
  expect(await versionTexts(file)).toEqual(['third', 'second']);
});

test('work that somebody else put into the file is kept as a version, and the person is asked', async () => {
  const file = context.at('Shared.movrivid');
  // Saves as the automatic saving does: no version of its own, and no leave to replace what others
  // wrote. Single calls override this through the second argument.
  const save = (text: string, more = {}) => ask('project:save', { path: file, text, version: false, replace: false, ...more });
  writeFileSync(file, 'opened');
  await ask('project:read', file);
  expect(await ask('project:changed', file)).toBe(false);
  writeFileSync(file, 'theirs');
  expect(await ask('project:changed', file)).toBe(true);
  expect(await save('mine, edited')).toEqual({ changedElsewhere: true });
  // Asking twice must not keep their work twice: the list below has it once, and the file still
  // holds it until somebody decides with replace.
  expect(await save('mine, edited again')).toEqual({ changedElsewhere: true });
  expect([readFileSync(file, 'utf8'), await versionTexts(file)]).toEqual(['theirs', ['theirs']]);
  expect(await save('decided', { replace: true })).toMatchObject({ path: file });
  // Only touched, as by programs that sync a folder.
  utimesSync(file, 1, 1);
  expect(await save('mine again')).toMatchObject({ path: file });

  // A film that was never opened in this run, such as one that "Save as" replaces.
  const other = context.at('Other.movrivid');
  writeFileSync(other, 'an old film');
  // Without replace: false nobody is asked. The old content still becomes a version, below the new
  // one.
  expect(await ask('project:save', { path: other, text: 'a new film' })).toMatchObject({ path: other });
  expect(await versionTexts(other)).toEqual(['a new film', 'an old film']);
});

test('work that a crash left doesn\'t go unasked over a film that was saved elsewhere', async () => {
  const files = ['Mine', 'Synced'].map((name) => context.at(`${name}.movrivid`)) as [string, string];
  for (const file of files) await ask('project:save', { path: file, text: 'before the crash' });
  for (const file of files) await ask('project:autosave', { key: journalKey(file), text: JSON.stringify({ path: file }) });
  writeFileSync(files[1], 'theirs');
  // Loading the module anew drops what it holds in memory, as a new start of the program would.
  // The context stays, so what was saved before the crash can only be known from there.
  vi.resetModules();
  const { projectServices: start } = await import('./projects');
  const restarted = start(context);
  // Whoever opens the file again, which is open as recovered work, sees that come forward.
  expect(await Promise.all(files.map(restarted['project:changed']!))).toEqual([false, true]);
  const save = (file: string) => restarted['project:save']!({ path: file, key: journalKey(file), text: 'recovered', version: false, replace: false });
  expect(await Promise.all(files.map(save))).toMatchObject([{ path: files[0] }, { changedElsewhere: true }]);
  // The refused save left their text in the file and added it to the versions, above the one from
  // before the crash.
  expect([readFileSync(files[1], 'utf8'), await versionTexts(files[1])]).toEqual(['theirs', ['theirs', 'before the crash']]);
});

// What was opened becomes a version with the first save over it, dated by the file's own time:
// 1,700,000,000 seconds give 1,700,000,000,000 ms. Later automatic saves add none until the
// project is opened again.
test('a project stays among the versions as it was opened, though it is only saved automatically', async () => {
  const file = context.at('Sent.movrivid');
  const save = (text: string, more = {}) => ask('project:save', { path: file, text, version: false, ...more });
  writeFileSync(file, 'sent');
  utimesSync(file, 1_700_000_000, 1_700_000_000);
  await ask('project:read', file);
  // On a disk that is nearly full there may be room for the work only, so that is written first.
  const inTheWay = unfinishedPath(file, 'saving');
  // A folder where the unfinished file should go makes the save fail. That no version exists
  // afterwards shows that the work is written before the version.
  mkdirSync(inTheWay);
  await expect(save('cut')).rejects.toThrow();
  expect(await versionTexts(file)).toEqual([]);
  rmSync(inTheWay, { recursive: true });
  for (const text of ['cut', 'cut again']) await save(text);
  expect(await versionTexts(file)).toEqual(['sent']);
  expect(await ask('project:versions', file)).toMatchObject([{ at: 1_700_000_000_000 }]);
  // The next day, and after a save that is a version already.
  await ask('project:read', file);
  await save('the next day', { version: true });
  await ask('project:read', file);
  await save('the day after');
  // Opening again made cut again a version. The next day was one already by its own save, so it
  // isn't listed twice.
  expect(await versionTexts(file)).toEqual(['the next day', 'cut again', 'sent']);
});

// The key tells whose work is saved. As long as it stays the same, automatic saves replace each
// other without a version. When a save comes with another key or none, the state in the file is
// kept first: an hour later goes in before first again, and going on before the copy.
test('the last state of a film, only saved automatically, is kept when an older version or another film takes its file', async () => {
  const file = context.at('Film.movrivid');
  const own = { path: file, key: journalKey(file) };
  await ask('project:save', { ...own, text: 'first' });
  await ask('project:save', { ...own, text: 'an hour later', version: false });
  await ask('project:save', { path: file, key: 'unsaved-older', text: 'first again' });
  await ask('project:save', { ...own, text: 'going on', version: false });
  await ask('project:save', { path: file, replace: true, text: 'the copy of another film' });
  expect(await versionTexts(file)).toEqual(['the copy of another film', 'going on', 'first again', 'an hour later', 'first']);
});

test('a film is saved though nothing beside it can be written, which is told apart', async () => {
  const file = context.at('Film.movrivid');
  // A file in place of the backups folder leaves no room for versions, and below a folder in place
  // of settings.json keeps the recent list from being written. With both in the way, the missing
  // version is the one that is told.
  writeFileSync(context.at('data/backups'), 'no folder');
  const settings = context.at('data/settings.json');
  rmSync(settings, { force: true });
  mkdirSync(settings);
  for (const [version, warning] of [[true, 'no version'], [false, 'not in the list']] as const) {
    expect(await ask('project:save', { path: file, text: 'film', meta: meta('Film'), version }))
      .toMatchObject({ path: file, warning: expect.stringContaining(`The project is saved, but ${warning}`) as string });
  }
  expect(readFileSync(file, 'utf8')).toBe('film');
});

test('projects whose long paths end alike keep their own versions and recovery copies', async () => {
  const files = ['2023', '2024'].map((year) => context.at(`${year}/Our summer holiday film.movrivid`)) as [string, string];
  for (const file of files) mkdirSync(path.dirname(file));
  // Makes sure that the test tests something: both projects share one backups folder, so their
  // versions have to be told apart by more than its name.
  expect(folderIdOf(files[0])).toBe(folderIdOf(files[1]));
  for (const file of files) await ask('project:autosave', { key: journalKey(file), text: JSON.stringify({ path: file }) });
  expect(await ask('project:recoverable', files[0])).toMatchObject([{ key: journalKey(files[0]) }]);
  for (const file of files) await ask('project:save', { path: file, text: file, key: journalKey(file) });
  expect(await Promise.all(files.map(versionTexts))).toEqual(files.map((file) => [file]));
  expect(await ask('project:recoverable')).toEqual([]);
});

test('only the copy of the project that is saved goes; one that nobody has decided about stays findable by its file', async () => {
  const file = context.at('a long enough folder/Film.movrivid');
  mkdirSync(path.dirname(file));
  const kept = async () => (await ask('project:recoverable', file) as { text: string }[]).map(({ text: entry }) => JSON.parse(entry).name as string);
  await ask('project:autosave', { key: journalKey(file), text: JSON.stringify({ path: file, name: 'closed without saving' }) });
  await ask('project:autosave', { key: shortJournalKey(file), text: JSON.stringify({ path: file, name: 'of an earlier program' }) });
  await ask('project:autosave', { key: 'unsaved-1', text: JSON.stringify({ path: null, name: 'another film' }) });
  // Another film takes the file's place, and its next copy the place of the first one.
  await ask('project:save', { path: file, text: '', key: 'unsaved-1' });
  await ask('project:autosave', { key: journalKey(file), text: JSON.stringify({ path: file, name: 'newest' }) });
  expect((await kept()).sort()).toEqual(['closed without saving', 'newest', 'of an earlier program']);
  expect(await ask('project:recoverable')).toHaveLength(3);
});

test('an autosave asked for before its discarding does not come back', async () => {
  // Both keys come down to the same one, as dots, slashes and spaces are dropped. The 3 MB make
  // the writing slow enough for the discarding to overtake it if the two didn't wait for each
  // other.
  await Promise.all([
    ask('project:autosave', { key: 'unsaved-../proj 1', text: 'x'.repeat(3e6) }), ask('project:discardAutosave', 'unsaved-proj1'),
  ]);
  expect(await ask('project:recoverable')).toEqual([]);
});

// A rename touches several places: the name in the file, the versions, the recovery copy with its
// path, and the recent entry. The wished name is trimmed, and the colon becomes an underscore.
test('versions, unsaved work and the recent entry go with a renamed project', async () => {
  const file = context.at('Old.movrivid');
  await ask('project:save', { path: file, text: text('Old'), meta: meta('Old') });
  await ask('project:autosave', { key: journalKey(file), text: JSON.stringify({ name: 'Old', path: file }) });
  const renamed = await ask('project:rename', { path: file, name: '  Trip: Rome  ' });
  expect(renamed).toBe(context.at('Trip_ Rome.movrivid'));
  expect(readFileSync(String(renamed), 'utf8')).toBe('{"magic":"x","project":{"name":"Trip_ Rome"}}');
  expect([existsSync(file), context.settings.get().recent[0]]).toMatchObject([false, { path: renamed, name: 'Trip_ Rome' }]);
  expect([await versionTexts(String(renamed)), await versionTexts(file)]).toEqual([[text('Old')], []]);
  expect(await ask('project:recoverable', renamed)).toMatchObject([{ text: JSON.stringify({ name: 'Trip_ Rome', path: renamed }) }]);
  // The same name again is no clash with itself, and the file has to survive it.
  await ask('project:rename', { path: renamed, name: 'Trip_ Rome' });
  expect(existsSync(String(renamed))).toBe(true);
  await ask('project:save', { path: file, text: text('Old') });
  await expect(ask('project:rename', { path: file, name: 'Trip_ Rome' }))
    .rejects.toThrow('A project called Trip_ Rome already exists in that folder.');
  // 300 letters are more than the file system takes in a name. The failure must leave the file
  // where it was, with its text as it was.
  await expect(ask('project:rename', { path: file, name: 'x'.repeat(300) })).rejects.toThrow('ENAMETOOLONG');
  expect(readFileSync(file, 'utf8')).toBe(text('Old'));
});

test('a project that is only opened is a recent one, as old as its file', async () => {
  const [file, other] = ['Old', 'Other'].map((name) => context.at(`${name}.movrivid`)) as [string, string];
  writeFileSync(file, text('Old'));
  utimesSync(file, 1000, 1000);
  await ask('project:save', { path: other, text: text('Other'), meta: { ...meta('Other'), thumb: 'data:' } });
  await ask('project:opened', { path: file, meta: meta('Old') });
  expect(context.settings.get().recent).toMatchObject([{ path: file, name: 'Old', edited: 1_000_000, thumb: null }, { path: other }]);
  // This meta has no picture, yet the one that the save stored stays. Opening only moves the entry
  // to the front.
  await ask('project:opened', { path: other, meta: meta('Other') });
  expect(context.settings.get().recent).toMatchObject([{ path: other, thumb: 'data:' }, { path: file }]);
});

test('work is kept while the disk of its project doesn\'t answer, and outlives what is saved there in the end', async () => {
  const file = context.at('far.movrivid');
  const key = journalKey(file);
  // Whoever reads a pipe waits for its other end.
  const media = context.at('far.mp4');
  execFileSync('mkfifo', [file, media]);
  // Four opens that wait would fill the four threads that Node has for file work by default. They
  // go through askMediaDisk, so some are held back and the autosave below still finds a thread.
  const takes = [1, 2, 3, 4].map(() => askMediaDisk(media, async () => (await open(media)).close()));
  await ask('project:autosave', { key, text: JSON.stringify({ path: file, name: 'first' }) });
  const saved = ask('project:save', { path: file, text: text('far'), key });
  const later = JSON.stringify({ path: file, name: 'later' });
  // The save still waits for the pipe, and the autosave has to be done before it. After two
  // seconds the race gives late instead of true.
  const kept = await Promise.race([ask('project:autosave', { key, text: later }), new Promise((late) => { setTimeout(late, 2000, 'late'); })]);
  // Opens the other end of the pipe and closes it again, which lets the save go on. It must not be
  // run synchronously: the shell waits for a reader, and this process couldn't become one while it
  // is blocked.
  await promisify(execFile)('sh', ['-c', ': > "$1"', 'sh', file]);
  await saved;
  // Opened for reading and writing, a pipe on Linux waits for nobody, and it gives the waiting
  // takes their writer. It has to stay open until they are done, and closes at the end of the
  // test.
  await using _other = await open(media, 'r+');
  await Promise.all(takes);
  // The later copy was made after the save was asked for, so it holds newer work and stays. Only
  // the next save removes it.
  expect([kept, readFileSync(file, 'utf8'), await ask('project:recoverable', file)]).toMatchObject([true, text('far'), [{ text: later }]]);
  await ask('project:save', { path: file, text: text('far'), key });
  expect(await ask('project:recoverable', file)).toEqual([]);
});

test('a film whose disk doesn\'t answer holds up none on another disk', async () => {
  const far = context.at('far.movrivid');
  execFileSync('mkfifo', [far]);
  // Memory that Linux offers as a file system of its own, and so another disk than the one with
  // the pipe.
  const near = mkdtempSync('/dev/shm/movri-near-');
  onTestFinished(() => rmSync(near, { recursive: true }));
  const opened = ask('project:read', far);
  const file = path.join(near, 'Film.movrivid');
  const saved = ask('project:save', { path: file, text: 'near' });
  // The near file has to appear while the far one still waits. The pipe is answered in any case,
  // or a failure here would leave the read hanging.
  await expect.poll(() => existsSync(file)).toBe(true).finally(() => promisify(execFile)('sh', ['-c', 'echo far > "$1"', 'sh', far]));
  await Promise.all([opened, saved]);
});

test('a project gets other capitals where the disk takes both names for one', async () => {
  const [file, other] = ['trip', 'Trip'].map((name) => context.at(`${name}.movrivid`)) as [string, string];
  await ask('project:save', { path: file, text: text('trip'), meta: meta('trip') });
  await ask('project:autosave', { key: journalKey(file), text: JSON.stringify({ name: 'trip', path: file }) });
  // Two names for one file, as on a disk that doesn't tell capitals apart. The new name exists
  // already, but must not count as another project.
  linkSync(file, other);
  expect(await ask('project:rename', { path: file, name: 'Trip' })).toBe(other);
  expect([await versionTexts(other), await ask('project:recoverable')]).toMatchObject([[text('trip')], [{ text: JSON.stringify({ name: 'Trip', path: other }) }]]);
});

test('a project of the advanced editor is opened and saved alike, and keeps its ending', async () => {
  const file = context.at('Cut.corvel');
  await ask('project:save', { path: file, text: text('Cut'), meta: meta('Cut') });
  const { bytes } = await ask('project:read', file) as TextBytes;
  expect(JSON.parse(Buffer.from(bytes).toString())).toEqual(JSON.parse(text('Cut')));
  expect(await ask('project:rename', { path: file, name: 'Final' })).toBe(context.at('Final.corvel'));
});

test('a project in the trash leaves the recent list, not its versions', async () => {
  const files = ['Film.MOVRIVID', 'Trip.movrivid'].map((name) => context.at(name)) as [string, string];
  writeFileSync(files[0], '');
  await ask('project:save', { path: files[1], text: '', meta: meta('Trip') });
  for (const file of files) expect(await ask('project:trash', file)).toBe(true);
  expect([context.heard, context.settings.get().recent]).toEqual([files.map((file) => ['trash', file]), []]);
  // Only the second project was ever saved through the handlers, so only it has versions, and
  // these outlive the trash.
  expect(await ask('project:backups')).toEqual([files[1]]);
});

test('collecting keeps both files of one name, and never replaces a project', async () => {
  const folder = context.at('Collected');
  for (const name of ['a', 'b']) {
    mkdirSync(context.at(name));
    writeFileSync(context.at(`${name}/clip.mp4`), name);
  }
  const [a, b] = [context.at('a/clip.mp4'), context.at('b/clip.mp4')];
  const copies = await ask('project:collect', { folder, files: [a, b, a, context.at('gone.mp4'), 'relative.mp4'] });
  // The same file given twice is copied once, and the missing and the relative one are left out
  // without an error. Progress still counts to the 5 that were asked for, and ends at 2.
  expect(copies).toEqual({ [a]: path.join(folder, 'Media/clip.mp4'), [b]: path.join(folder, 'Media/clip (2).mp4') });
  expect(readFileSync(path.join(folder, 'Media/clip (2).mp4'), 'utf8')).toBe('b');
  expect(context.heard).toEqual([1, 2].map((done) => ['progress:collect', { done, total: 5 }]));

  writeFileSync(path.join(folder, 'Film.movrivid'), 'another');
  // With beside the save takes the next free name and answers with it, so the caller has to go on
  // with that path.
  const saved = await ask('project:save', { path: path.join(folder, 'Film.movrivid'), text: 'this', beside: true });
  expect(saved).toMatchObject({ path: path.join(folder, 'Film (2).movrivid') });
  expect(readFileSync(path.join(folder, 'Film.movrivid'), 'utf8')).toBe('another');
});

test.each([
  ['project:save', { path: '/tmp/Film.MOVRIVID', text: '' }, 'not a project file'],
  ['project:save', { path: 'Film.movrivid', text: '' }, 'not a project file'],
  ['project:save', { path: '/no/disk/Film.movrivid', text: '' }, '/no/disk is not there any more.'],
  ['project:read', '/etc/passwd', 'not a project file'],
  ['project:readVersion', '/tmp/data/backups/../x.movrivid', 'not a version'],
  ['project:rename', { path: '/tmp/Film.movrivid', name: '  ' }, 'not a project file'],
  ['project:collect', { folder: 'here', files: [] }, 'choose a folder'],
])('%s refuses %o', async (name, payload, reason) => {
  // The reason is only a part of the message. The path of the version begins in the backups folder
  // but leads out of it again, so it has to be resolved before it is judged.
  await expect(ask(name, payload)).rejects.toThrow(reason);
});

// Mounting needs root, so the test is skipped for others, and where there is no getuid.
test.skipIf(process.getuid?.() !== 0)('nothing is saved into the empty folder of a disk that was pulled out', async () => {
  const disk = context.at('disk');
  const file = path.join(disk, 'Film.movrivid');
  mkdirSync(disk);
  // The list of disks is read anew after some seconds.
  let now = performance.now();
  // Each look at the clock is 10 seconds later than the last, so a list of disks read before
  // counts as old at the next save.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 10_000));
  onTestFinished(() => void vi.restoreAllMocks());
  execFileSync('mount', ['-t', 'tmpfs', 'tmpfs', disk]);
  try {
    await ask('project:save', { path: file, text: 'there' });
  } finally {
    // The folder itself remains, empty and writable, which is why looking whether it exists isn't
    // enough. Detached lazily, the disk goes even if something on it is still open.
    execFileSync('umount', ['-l', disk]);
  }
  await expect(ask('project:save', { path: file, text: 'gone' })).rejects.toThrow('Is its disk still connected?');
  expect(readdirSync(disk)).toEqual([]);
});

test('collected files are on the disk, which may be a stick that goes along to another computer', async () => {
  const film = context.at('film.mp4');
  writeFileSync(film, 'film', { mode: 0o444 });
  // The file is flushed before the folder that names it. The film is read-only, which must not
  // keep its copy from being flushed.
  const names = await flushedBy(() => ask('project:collect', { folder: context.at('Stick'), files: [film] }));
  expect(names).toEqual([expect.stringMatching(/^film\.mp4/), 'Media']);
});

test('a file that cannot be collected is named', async () => {
  const film = context.at('film.mp4');
  writeFileSync(film, 'film');
  // Nobody can write there.
  symlinkSync('/proc', context.at('Media'));
  await expect(ask('project:collect', { folder: context.at(''), files: [film] })).rejects.toThrow('film.mp4 could not be copied: ');
});

test('while the disk of the project folder isn\'t connected, projects go to the usual one', async () => {
  // Has to be read before the setting changes, as the context then gives the chosen folder.
  const usual = context.projectFolder();
  // Nobody can make a folder there.
  writeFileSync(context.at('disk'), '');
  context.settings.set({ projectDir: context.at('disk/Projects') });
  expect(await ask('project:defaultDir')).toBe(usual);
  await ask('dialog:saveProject', 'Gala');
  expect(context.heard).toMatchObject([{ start: path.join(usual, 'Gala.movrivid') }]);
  expect(existsSync(usual)).toBe(true);
});

// The slash in Day 1/2 would make a folder of Day 1, so it becomes an underscore. The first dialog
// gets the path pushed here, the second finds none left and gives null, as when somebody cancels.
test('the save dialog proposes a file name that every system takes, in a folder that is there', async () => {
  context.chosen.push('/chosen.movrivid');
  expect(await ask('dialog:saveProject', 'Day 1/2')).toBe('/chosen.movrivid');
  expect(context.heard).toMatchObject([{ title: 'Save project', start: context.at('Videos/Movri Video Editor/Day 1_2.movrivid') }]);
  expect(existsSync(context.projectFolder())).toBe(true);
  expect(await ask('dialog:openProject')).toBeNull();
  expect(context.heard.at(-1)).toMatchObject({ start: context.projectFolder() });
});
