/*
 * Drives the dialogs that work on whole media files: synchronizing by sound, rendering and
 * replacing, restoring, and moving a project elsewhere. A test builds a project in memory, open
 * writes it to disk and starts the program with it, and choose and confirm work the menus and
 * dialogs. The outcome is read in two ways: savedFilm parses the saved project, and factsOf
 * exports the film and measures the numbers in its pictures and the times of its beeps. Where a
 * step must not change the film, facts from before and after it are compared with expectSame. The
 * tests share one folder, and open writes Film.corvel anew for each of them.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { probeMedia } from '../packages/app-core/media/probe';
import { toText } from '../renderer/model/saving/projectText';
import { addItemToBin } from '../renderer/model/timeline/items';
import { addTestItem, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import type { Project } from '../src/core/model/project';
import { parseProjectFile } from '../src/core/project/file';
import { rational } from '../src/core/time/rational';
import { beepsIn, makeShot, numbersOn, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-media-dialogs-'));
const at = (name: string) => path.join(folder, name);
afterEach(closePrograms);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

async function open(project: Project, env: Record<string, string> = {}): Promise<Program> {
  writeFileSync(at('Film.corvel'), toText({ ...project, movri: { mode: 'advanced' } }, '1.0.0'));
  const program = await startProgram({ settings: { onboardingDone: true }, args: [at('Film.corvel')], env });
  await program.page.locator('.advanced-project', { hasText: 'Film' }).waitFor();
  return program;
}

async function choose({ page }: Program, menu: string, ...items: string[]): Promise<void> {
  await page.getByRole('menubar').getByText(menu, { exact: true }).click();
  // A submenu's entry is clicked after the one that opens it, so the items have to be given from
  // the outside in. Of several entries with the same text the last one is taken.
  for (const item of items) await page.getByRole('menu').getByText(item, { exact: true }).last().click();
}

const confirm = ({ page }: Program) => page.getByRole('dialog').getByRole('button', { name: 'OK', exact: true }).click();

/** What is open, once it is saved and passes the test. */
const savedFilm = ({ page }: Program, isReady: (project: Project) => boolean, file = at('Film.corvel')): Promise<Project> => until(async () => {
  // Pressed anew at each try, because the change that isReady looks for may come after an earlier
  // save.
  await page.keyboard.press('Control+s');
  // Each press writes a file and a version: on a busy machine, more of them than anybody makes would queue up.
  await page.waitForTimeout(500);
  const project = parseProjectFile(readFileSync(file, 'utf8'));
  // null means that the change is not in the file yet, and the next try saves again.
  return isReady(project) ? project : null;
}, 'the saved film');

/** Bursts that come ever more quickly, so that no two stretches of it are alike. */
const EVENTS = 'aevalsrc=exprs=0.6*(random(0)-0.5)*lt(mod(t*t/3\\,1)\\,0.1/(1+t/3)):d=24:s=48000';

/** One event as three devices recorded it, which were switched on at different moments: 3.4 s later, and 2.72 s earlier. */
const RECORDINGS = {
  'Camera.mp4': { filter: 'anull', codec: ['-c:v', 'libx264', '-preset', 'ultrafast', '-c:a', 'aac'] },
  'Web camera.webm': { filter: 'atrim=start=3.4,asetpts=PTS-STARTPTS', codec: ['-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-cpu-used', '8', '-c:a', 'libopus'] },
  'Recorder.wav': { filter: 'adelay=2720:all=1', codec: ['-vn'] },
};

test('recordings of one event meet by their sound, on the timeline and as cameras', async () => {
  const context = testTimeline({ V1: [], V2: [], A1: [], A2: [], A3: [] });
  const { project, sequence } = context;
  // The expected positions below are frames at 30 a second.
  sequence.settings.timebase = rational(30);
  // The order of RECORDINGS gives the tracks: camera on A1 and V1, web camera on A2 and V2,
  // recorder on A3 without a picture.
  for (const [i, [name, { filter, codec }]] of Object.entries(RECORDINGS).entries()) {
    // The event lasts 24 seconds, so even the recording that begins 3.4 seconds into it still has
    // 20.6 and fills its 20.
    execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', `testsrc=s=160x90:r=${[25, 30, 25][i]}:d=20`, '-f', 'lavfi', '-i', EVENTS, '-af', filter, '-t', '20', ...codec, at(name)]);
    addTestItem(context, { id: name, media: await probeMedia(at(name)) });
    // The clips begin 0, 1 and 2 seconds into their recordings, so matching the beginnings of the
    // files alone would put them in the wrong places. Picture and sound of a recording share a
    // linkId.
    const fields = { itemId: name, name, linkId: name, inPoint: 30 * i, sourceDuration: 600 };
    const start = [900, 0, 400][i]!;
    sequence.audioTracks[i]!.clips = [testClip(start, start + 450, { ...fields, id: `sound ${i}`, kind: 'audio' })];
    if (i < 2) sequence.videoTracks[i]!.clips = [testClip(start, start + 450, { ...fields, id: `picture ${i}`, kind: 'video' })];
  }
  const program = await open(project);
  const { page } = program;
  await choose(program, 'Edit', 'Select All');
  await choose(program, 'Clip', 'Synchronize…');
  await page.getByRole('radio', { name: 'Audio' }).click();
  await confirm(program);
  const startsOf = (film: Project) => Object.fromEntries(film.sequences[sequence.id]!.audioTracks.flatMap(({ clips }) => clips.map(({ id, start }) => [id, start])));
  // The second sound begins at 0, so another start shows that the clips were moved.
  const synchronized = await savedFilm(program, (film) => startsOf(film)['sound 1'] !== 0);
  // Each clip begins a second further into its recording than the one before.
  expect(startsOf(synchronized)).toEqual({ 'sound 0': 900, 'sound 1': 900 + 102 + 30, 'sound 2': Math.round(900 - 81.6 + 60) });
  // Only sounds were compared, but the linked pictures have to move along with them.
  expect(synchronized.sequences[sequence.id]!.videoTracks.map(({ clips }) => clips[0]!.start)).toEqual([900, 1032]);

  const row = (name: string) => page.getByRole('row').getByText(name, { exact: true });
  await row('Camera.mp4').click();
  for (const name of ['Web camera.webm', 'Recorder.wav']) await row(name).click({ modifiers: ['Control'] });
  await choose(program, 'Clip', 'Create Multi-Camera Source Sequence…');
  await page.getByLabel('Synchronize point').selectOption('Audio');
  await page.getByLabel('Camera names').selectOption('Clip Names');
  await confirm(program);
  // The new sequence is the second one in the project and, as the last one added, comes last among
  // the values.
  const cameras = Object.values((await savedFilm(program, ({ sequences }) => Object.keys(sequences).length === 2)).sequences).at(-1)!;
  const tracks = (kind: 'videoTracks' | 'audioTracks') => cameras[kind].map(({ name, clips }) => [name, clips[0]!.start]);
  // Here whole recordings are laid out, with the earliest at 0. The recorder ran first, the camera
  // followed after 81.6 frames and the web camera 102 frames after that, at 183.6; rounded, these
  // are 82 and 184.
  const filmed = [['Camera.mp4', 82], ['Web camera.webm', 184]];
  expect([tracks('videoTracks'), tracks('audioTracks')]).toEqual([filmed, [...filmed, ['Recorder.wav', 0]]]);
});

const RATES = ['24', '25', '50', '30000/1001'];
/** How each shot is played: as it is, and backwards at twice its speed. */
const WAYS = [{}, { reverse: true, rate: 2 }];

/** A film at 25 frames a second of one shot at each rate, whose files are in the folder. */
async function filmOfAllRates(source: string): Promise<Project> {
  const context = testTimeline({ V1: [], A1: [] });
  const { project, sequence: { settings, videoTracks, audioTracks } } = context;
  Object.assign(settings, { frameWidth: 320, frameHeight: 180 });
  for (const [i, rate] of RATES.entries()) {
    // parseInt reads 30000 from "30000/1001", and the remainder by 29970 is 30. The smaller rates
    // stay as they are, so the names are Take 24, 25, 50 and 30, without a slash that a file name
    // can't have.
    const file = `Take ${Number.parseInt(rate, 10) % 29_970}.mp4`;
    addTestItem(context, { id: file, name: file, media: await probeMedia(await makeShot(source, { ...SHOTS.cinema, file, rate, size: [320, 180], seconds: 8 })) });
    for (const [n, way] of WAYS.entries()) {
      // The clips stand without gaps, 30 frames each: the second way of the second rate begins at
      // (1 * 2 + 1) * 30 = 90.
      const start = (i * WAYS.length + n) * 30;
      // 200 frames are the 8 seconds of the shot at the film's 25 a second. The clip played at
      // twice its speed uses up 60 of them for its 30 in the film.
      const fields = { ...way, itemId: file, name: file, linkId: `${i} ${n}`, inPoint: 87 + 31 * n, sourceDuration: 200 };
      videoTracks[0]!.clips.push(testClip(start, start + 30, { ...fields, kind: 'video' }));
      audioTracks[0]!.clips.push(testClip(start, start + 30, { ...fields, kind: 'audio' }));
    }
  }
  return project;
}

/** What the open film shows and when it beeps, once it was exported under a name. */
async function factsOf({ page }: Program, name: string): Promise<{ numbers: number[]; beeps: number[] }> {
  await page.keyboard.press('Control+m');
  await page.getByRole('textbox', { name: 'Output' }).fill(at(name));
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  // Waits for the name to appear in the folder, so a name that was used before would end the wait
  // with the old file.
  await until(() => readdirSync(folder).includes(name), name, 60_000);
  return { numbers: await numbersOn(at(name)), beeps: await beepsIn(at(name)) };
}

type Facts = Awaited<ReturnType<typeof factsOf>>;

function expectSame(now: Facts, before: Facts): void {
  expect(now.numbers).toEqual(before.numbers);
  // The lengths are compared first, as the loop below would not notice a beep missing at the end.
  expect(now.beeps).toHaveLength(before.beeps.length);
  // Sound is encoded anew with each export, so a beep may be off by less than 4 ms. The picture
  // numbers get no such leeway.
  for (const [i, seconds] of now.beeps.entries()) expect(Math.abs(seconds - before.beeps[i]!)).toBeLessThan(0.004);
}

test('clips show and sound the same after they were rendered and replaced, and after they were restored', async () => {
  const program = await open(await filmOfAllRates(folder));
  const before = await factsOf(program, 'Before.mp4');
  // Four rates, two ways and 30 frames a clip make 240 numbers.
  expect(before.numbers).toHaveLength(RATES.length * WAYS.length * 30);
  await choose(program, 'Edit', 'Select All');
  await choose(program, 'Clip', 'Audio Options', 'Render and Replace…');
  await confirm(program);
  // Eight pictures and their eight sounds count as 16 clips, yet only eight files are written: one
  // for each linked pair.
  await program.page.getByText('Rendered and replaced 16 clips.').first().waitFor({ timeout: 120_000 });
  expect(readdirSync(folder).filter((name) => name.includes('_rendered'))).toHaveLength(8);
  expectSame(await factsOf(program, 'Rendered.mp4'), before);
  await choose(program, 'Edit', 'Select All');
  await choose(program, 'Clip', 'Audio Options', 'Restore Unrendered');
  // The film has to match the first export again, not the rendered one, so small differences can't
  // add up unnoticed.
  expectSame(await factsOf(program, 'Restored.mp4'), before);
});

/** A colour table that changes nothing. */
const SAME_COLOURS = `LUT_3D_SIZE 2\n${[0, 1].flatMap((b) => [0, 1].flatMap((g) => [0, 1].map((r) => `${r} ${g} ${b}`))).join('\n')}\n`;

test('a project moves to another disk, as it is or with no more than it needs, and shows the same there', async () => {
  const source = at('Old disk');
  mkdirSync(source);
  const project = await filmOfAllRates(source);
  const [first] = project.sequences[project.activeSequenceId!]!.videoTracks[0]!.clips;
  // Ten frames between the marks: these are what Render In to Out makes previews of below.
  Object.assign(project.sequences[project.activeSequenceId!]!, { inPoint: 0, outPoint: 10 });
  const table = path.join(source, 'Same.cube');
  writeFileSync(table, SAME_COLOURS);
  // The table is a file named only in the parameters of an effect, not an item of the project. It
  // has to come along all the same, and its path has to be changed.
  first!.effects.push({ id: 'grade', effectId: 'ruzudod', name: 'Grade', enabled: true, params: { inputLUT: 'custom', inputLUTFile: table } });
  // No clip uses this item and its file is never made, so the move has to leave it out and must
  // not fail over it.
  addItemToBin({ project }, { id: 'unused', kind: 'media', name: 'Unused', parentId: null, createdAt: 0, media: { ...project.items['Take 25.mp4']!.media!, path: path.join(source, 'Unused.mp4') } });
  const program = await open(project);
  const { page } = program;
  // Exported while the old folder still exists. Both moved projects are measured against this.
  const before = await factsOf(program, 'There.mp4');
  await choose(program, 'Sequence', 'Render In to Out');
  await page.getByRole('dialog').getByRole('button', { name: 'Render' }).click();
  await page.getByText('Rendered 10 frames of previews.').first().waitFor({ timeout: 120_000 });
  const targets = { 'Collect Files and Copy to New Location': at('Whole'), 'Consolidate and Transcode': at('Parts') };
  for (const [mode, target] of Object.entries(targets)) {
    await choose(program, 'File', 'Project Manager…');
    await page.getByLabel('Resulting project').selectOption(mode);
    await page.getByRole('textbox', { name: 'Destination' }).fill(target);
    // The four shots are counted, the unused item is not. Together they are so small that they
    // round to 0.00 GB.
    await page.getByText('4 file(s), 0.00 GB of source media.').waitFor();
    await page.getByText('1 unused item(s) excluded.').waitFor();
    await page.getByRole('checkbox', { name: 'Include preview files' }).click();
    await confirm(program);
    // The folder is looked for first, since listing it before it exists would throw.
    await until(() => readdirSync(folder).includes(path.basename(target)) && readdirSync(target).includes('Film.corvel'), 'the project', 90_000);
  }
  // From here on nothing can be read from the old place, so a path that still led there would show
  // up as an offline item or a failing export.
  rmSync(source, { recursive: true });
  for (const target of Object.values(targets)) {
    const name = path.basename(target);
    const file = path.join(target, `${name}.corvel`);
    // Both projects arrive as Film.corvel. With names of their own, the title awaited below tells
    // which of them is open.
    renameSync(path.join(target, 'Film.corvel'), file);
    const text = readFileSync(file, 'utf8');
    // Neither the old folder's path may be left anywhere in the text, nor an item whose file was
    // not found.
    expect([text.includes(source), Object.values(parseProjectFile(text).items).filter(({ offline }) => offline)]).toEqual([false, []]);
    await program.startAgain([file]);
    await page.locator('.advanced-project', { hasText: name }).waitFor();
    expectSame(await factsOf(program, `${name}.mp4`), before);
    // Previews that showed something else would have been let go of.
    await choose(program, 'Markers', 'Add Marker');
    const [film] = Object.values((await savedFilm(program, ({ sequences }) => Object.values(sequences)[0]!.markers.length > 0, file)).sequences);
    // The single rendered range has to be there still and point into the moved project's own
    // Previews folder.
    expect(film!.renderedRanges.map((range) => path.dirname(range.file))).toEqual([path.join(target, 'Previews')]);
  }
});

// Mounting needs root. Where getuid doesn't exist, the comparison fails as well and the test is
// skipped.
test.skipIf(process.getuid?.() !== 0)('where the disk fills up or a file is gone, that is said of each, the others go on, and nothing partial stays', async () => {
  const disk = at('Small disk');
  mkdirSync(disk);
  // A disk of 3 MB in memory, so that it fills up quickly and without touching the real one.
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=3m', 'tmpfs', disk]);
  try {
    const context = testTimeline({ V1: [], A1: [] });
    // Mono sound with 16 bits at 48000 Hz takes 96 kB a second. Long.wav therefore needs about 5.8
    // MB and can't fit, while the short ones take 192 and 288 kB.
    const sizes = { 'Short.wav': 2, 'Gone.wav': 2, 'Long.wav': 60, 'Last.wav': 3 };
    for (const [i, [name, seconds]] of Object.entries(sizes).entries()) {
      execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', `sine=d=${seconds}:r=48000`, at(name)]);
      addTestItem(context, { id: name, media: await probeMedia(at(name)) });
      context.sequence.audioTracks[0]!.clips.push(testClip(i * 50, i * 50 + 50, { id: name, kind: 'audio', itemId: name, name, sourceDuration: seconds * 25 }));
    }
    // Deleted only after it was probed and put in the film, so the project knows a file that is
    // gone by the time it opens.
    rmSync(at('Gone.wav'));
    const program = await open(context.project);
    const { page } = program;
    await choose(program, 'File', 'Project Manager…');
    await page.getByRole('textbox', { name: 'Destination' }).fill(disk);
    await confirm(program);
    for (const text of ['Could not copy Gone.wav', 'Could not copy Long.wav', 'Project Manager finished: 2/4 file(s).']) await page.getByText(text).first().waitFor();
    // Last.wav comes after both failures and has to be there, and nothing of Long.wav may be left
    // behind.
    expect(readdirSync(disk).sort()).toEqual(['Film.corvel', 'Last.wav', 'Short.wav']);

    await choose(program, 'Edit', 'Select All');
    await choose(program, 'Clip', 'Audio Options', 'Render and Replace…');
    await page.getByLabel('Destination').selectOption('Custom folder…');
    await page.getByRole('textbox', { name: 'Folder' }).fill(disk);
    await page.getByRole('checkbox', { name: 'Include handles (1 second)' }).click();
    await confirm(program);
    await page.getByText('Render and Replace failed for Gone.wav.').first().waitFor();
    // Long.wav succeeds this time: its clip is only 50 frames long, and that much of it fits on
    // the disk where the whole file did not.
    await page.getByText('Rendered and replaced 3 clips.').first().waitFor();
  } finally {
    // Runs before afterEach closes the program, which may still have the disk in use. With -l it
    // is detached even then, and the folder can be removed afterwards.
    execFileSync('umount', ['-l', disk]);
  }
});
