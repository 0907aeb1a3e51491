/*
 * Makes a film, photo or sound for the endings that the import dialog offers, drops them into a
 * running program, then saves and exports through its buttons and keys. The films and photos carry
 * numbers in their pictures and the sounds carry beeps, so the exported film can be compared with
 * the clips of the saved project. A small script stands in for the desktop's save dialog and
 * answers with a fixed path, which the helpers that start and finish a run share.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { fromText } from '../renderer/model/saving/projectText';
import { mainTrack, musicTrack, seqOf } from '../renderer/model/simple/lanes';
import { fileDialogServices } from '../src/main/services/fileDialogs';
import { beepsDue, beepsIn, FORMATS, makeShot, numbersOn, wrongFrames } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** A file of every kind that the import dialog offers comes in as what it is, and leaves in the film as it came. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-formats-'));
const at = (name: string) => path.join(home, name);
const saved = at('Formats.movrivid');
const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { cwd: home });

const PHOTOS = [
  'Photo.jpg', 'Phone photo.jpeg', 'Mail.jfif', 'Drawing.png', 'Web picture.webp', 'Animation.gif', 'Old picture.bmp', 'Newer phone.heic', 'Scan.tif',
  'Plan.tiff', 'Archive.jp2', 'Film scan.dpx', 'Render.exr', 'Old drawing.tga',
];
/**
 * All of these are cut from the sound of one film, so they share its beeps.
 */
const SOUNDS = [
  'Song.mp3', 'Narration.m4a', 'Recording.wav', 'Concert.flac', 'Free song.ogg', 'Radio.aac', 'Studio.aif', 'Tape.aiff', 'Message.opus', 'Old song.wma',
];
/** What every photo shows. */
const NUMBER = 37;

beforeAll(async () => {
  mkdirSync(at('Videos'));
  // Answers the question where to save.
  writeFileSync(at('zenity'), `#!/bin/sh\necho '${saved}'\n`);
  // The program looks the dialog up in PATH, where this folder comes first, so the script must be
  // executable to be found before the desktop's own.
  chmodSync(at('zenity'), 0o755);
  // The films have to be there first: the photos and sounds below are taken from Camera.mp4.
  await Promise.all(FORMATS.map((shot) => makeShot(home, shot)));
  // Picks the frame with n = 37, counted from 0. The comma is escaped because a bare one would
  // begin the next filter.
  ffmpeg('-i', 'Camera.mp4', '-vf', `select=eq(n\\,${NUMBER})`, '-frames:v', '1', 'numbered.png');
  for (const photo of PHOTOS) {
    // HEIC has an encoder of its own. For .jfif FFmpeg is told the format, as it doesn't know that
    // ending.
    if (photo.endsWith('heic')) execFileSync('heif-enc', [at('numbered.png'), '-o', at(photo)]);
    else ffmpeg('-i', 'numbered.png', ...photo.endsWith('jfif') ? ['-f', 'mjpeg'] : [], photo);
  }
  // FFmpeg's WMA begins 2,048 samples late.
  for (const sound of SOUNDS) ffmpeg('-i', 'Camera.mp4', '-vn', '-ac', '2', ...sound.endsWith('wma') ? ['-af', 'atrim=start_sample=2048,asetpts=PTS-STARTPTS'] : [], sound);
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

test('there is a file of every kind that the dialog offers', async () => {
  let offered: readonly string[] = [];
  // Stands in for the desktop's dialog: it keeps the endings it is asked to offer and answers as
  // if nothing had been chosen.
  const open = (options: { filters: { extensions: readonly string[] }[] }) => {
    offered = options.filters[0]!.extensions;
    return Promise.resolve([]);
  };
  await fileDialogServices({ desktop: { dialogs: { open } } } as never)['dialog:import']!(null);
  const made = new Set([...FORMATS.map(({ file }) => file), ...PHOTOS, ...SOUNDS].map((name) => path.extname(name).slice(1).toLowerCase()));
  // Lists the endings that lack a file, so a kind newly offered in the dialog fails here until one
  // is added above.
  expect(offered.filter((ending) => !made.has(ending))).toEqual([]);
});

async function startWith(names: readonly string[]): Promise<Program> {
  // The end of a run is seen by this file appearing, so one left by an earlier test would be taken
  // for the new one.
  rmSync(saved, { force: true });
  const program = await startProgram({ settings: { onboardingDone: true }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
  await program.page.getByRole('button', { name: 'Create project' }).click();
  await program.page.getByText('Drag clips here').waitFor();
  await program.dropFiles(700, 300, names.map(at));
  return program;
}

/** Saves the project and exports its film. Answers both. */
async function finish({ page, userData }: Program, destination: string) {
  await page.keyboard.press('Control+s');
  // The export starts after the project is on disk, so the clips read back below are those of the
  // exported film.
  await until(() => existsSync(saved), 'the saved film');
  await page.keyboard.press('Control+e');
  await page.getByRole('radio', { name: destination }).click();
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  const list = path.join(userData, 'exports.json');
  await until(() => existsSync(list), 'the export', 170_000);
  const [{ path: film } = { path: '' }] = JSON.parse(readFileSync(list, 'utf8')) as { path: string }[];
  // Reads the project back from its file, so the film is compared with what was saved and not with
  // what the window holds.
  return { film, project: fromText(readFileSync(saved, 'utf8')) };
}

/** The number on the preview's picture. */
const numberInSight = ({ page }: Program): Promise<number> => page.evaluate(() => {
  const preview = document.querySelector<HTMLCanvasElement>('.player canvas')!;
  const { width, height } = preview;
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(preview, 0, 0);
  // A single row of pixels, a thirtieth of the height down, is enough. Sixteen samples in the
  // middle of equal stripes each give a bit by their red value; in a picture 640 wide they lie at
  // 20, 60, 100 and so on. A row without bright stripes gives 0.
  const { data } = context.getImageData(0, Math.round(height / 30), width, 1);
  return Array.from({ length: 16 }, (_, bit) => (data[Math.round((bit + 0.5) * width / 16) * 4]! > 125 ? 2 ** bit : 0)).reduce((a, b) => a + b);
});

/** By how much the beep that is farthest off is, in seconds; infinite when there are others than there should be. */
const farthest = (beeps: readonly number[], due: readonly number[]): number =>
  (beeps.length === due.length ? Math.max(...beeps.map((beep, i) => Math.abs(beep - due[i]!))) : Infinity);

test('films and photos of every kind are prepared, played, worked on and exported', async () => {
  const program = await startWith([...FORMATS.map(({ file }) => file), ...PHOTOS]);
  const { page } = program;
  const count = FORMATS.length + PHOTOS.length;
  await page.getByText(`, ${count} clips`).waitFor();
  await page.getByText(/^\d+ files have to be prepared/).waitFor();
  await page.getByRole('button', { name: 'Prepare', exact: true }).click();
  // Waits until both the request and the progress text are gone, since the preview and the export
  // below need the finished copies.
  await until(async () => await page.getByText(/^Prepar|have to be prepared/).count() === 0, 'the copies', 120_000);

  // The window can read neither the picture nor the sound of the first one.
  expect(await numberInSight(program)).toBe(0);
  await page.keyboard.press('Space');
  await until(async () => await numberInSight(program) > 25, 'the first second');
  await page.keyboard.press('Space');

  const { film, project } = await finish(program, 'Small file');
  const { clips } = mainTrack(seqOf(project));
  // The films were dropped before the photos, so the clips split at this count. The comparison of
  // names that follows proves the order on which both slices rest.
  const films = clips.slice(0, FORMATS.length);
  expect(clips.map(({ name }) => name)).toEqual([...FORMATS.map(({ file }) => file), ...PHOTOS]);
  expect(await wrongFrames(film, films, FORMATS, 25)).toEqual([]);
  // 0.03 s is a little less than one frame at 30 a second.
  expect(farthest(await beepsIn(film), beepsDue(films, FORMATS, 25))).toBeLessThan(0.03);
  const numbers = await numbersOn(film);
  // Names each photo that shows another number than 37 in any frame of its clip, so the first and
  // last frames count too.
  expect(clips.slice(FORMATS.length).filter(({ start, duration }) =>
    numbers.slice(start, start + duration).some((number) => number !== NUMBER)).map(({ name }) => name)).toEqual([]);

  await page.keyboard.press('Shift+Z');
  await page.getByRole('group', { name: 'Video', exact: true }).getByRole('button', { name: /^Old film/ }).click({ position: { x: 6, y: 8 } });
  // These tools have to read the film's pictures and sound themselves. Each step waits for its
  // result before the next begins, so a tool that can't read this kind of film stops the test at
  // its own line.
  await page.getByRole('switch', { name: 'Stabilise shaky video' }).click();
  await page.getByText(/^Stabilised: /).waitFor();
  await page.getByRole('switch', { name: 'Remove the background' }).click();
  // Their pictures are read to the end, and show nobody.
  await page.getByText('Nobody was found in these pictures').waitFor({ timeout: 90_000 });
  await page.getByRole('complementary', { name: 'Inspector' }).getByRole('radio', { name: 'Audio' }).click();
  await page.getByRole('button', { name: 'Remove silences', exact: true }).click();
  await page.getByText(/pauses? removed/).waitFor();
});

test('sounds of every kind are heard in their place', async () => {
  const program = await startWith(SOUNDS);
  // The sounds arrive one by one; saving before all ten lie on the track would leave some out of
  // the film.
  await until(async () => await program.page.getByRole('group', { name: 'Music', exact: true }).locator('[data-clip]').count() === SOUNDS.length, 'the sounds');
  const { film, project } = await finish(program, 'Sound only');
  // The due beeps are looked up by the name of a film, and these clips bear the names of sounds.
  // They borrow the name of the first film, while their places stay their own.
  const clips = musicTrack(seqOf(project)).clips.map((clip) => ({ ...clip, name: FORMATS[0]!.file }));
  expect(farthest(await beepsIn(film), beepsDue(clips, FORMATS, 30))).toBeLessThan(0.03);
});
