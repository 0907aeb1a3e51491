/*
 * Lays films whose frames carry their own number in a project, and compares the numbers that come
 * out with those the project's model asks for. The scenes are made once, before the tests, and
 * shared by two of them: one exports the film and reads its frames and beeps, the other steps and
 * plays through the program monitor. Both save a copy in the mode they need and take the due
 * numbers from the same function. Another test builds its own project and measures films of
 * unusual shapes against FFmpeg's scaling.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { probeMedia } from '../packages/app-core/media/probe';
import { clipFrameSource } from '../renderer/model/frameGraph/frameSource';
import { createMediaItem } from '../renderer/model/housekeeping/createMediaItem';
import { toText } from '../renderer/model/saving/projectText';
import { mainTrack, seqOf, voiceTrack } from '../renderer/model/simple/lanes';
import { newProject } from '../renderer/model/simple/project';
import { addItemToBin } from '../renderer/model/timeline/items';
import { clipAt } from '../renderer/model/timeline/lookup';
import { applyTransition } from '../renderer/model/timeline/transitions';
import type { Clip } from '../src/core/model/clip';
import { createClip } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import { exportedFilm } from './exportedFilm';
import type { Shot } from './footage';
import { beepsIn, makeShot, numbersOn, rateOf, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** Films that the window can't decode are seen and heard like all others, frame by frame, at every rate. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-foreign-'));
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const FPS = 30;
const SCENE = 60;
const RATES = ['24000/1001', '25', '30000/1001', '60000/1001'];
/**
 * The place in this list is also the number of the scene. The GIF has no sound and stays last,
 * since the check of the beeps takes the first five scenes.
 */
const shots: readonly Shot[] = [
  ...RATES.map((rate) => ({ ...SHOTS.master, file: `${rate.replace('/', '-')}.mov`, rate, size: [640, 360], seconds: 4 } as const)),
  { ...SHOTS.broadcast, size: [640, 360], seconds: 4 },
  // Its ending is that of photos too.
  { file: 'Moving.gif', rate: '25', size: [320, 180], seconds: 4, codec: ['-an'] },
];

let project: Project;

/** A scene of each film, one played backwards, and a film that dissolves into another part of itself. */
beforeAll(async () => {
  project = newProject('Foreign', '16:9');
  const sequence = seqOf(project);
  // Lays the same piece on the picture and voice tracks under one linkId. Times count in frames of
  // the project, not of the film: 4 s are 120 at any rate. The given fields come last and so
  // override the defaults.
  const place = (itemId: string, fields: Partial<Clip>) => {
    const clip = { itemId, duration: SCENE, sourceDuration: 4 * FPS, linkId: `scene ${fields.start}`, ...fields };
    mainTrack(sequence).clips.push(createClip({ ...clip, kind: 'video' }));
    voiceTrack(sequence).clips.push(createClip({ ...clip, kind: 'audio' }));
  };
  // Promise.all keeps the order of the shots, so ids[i] belongs to shots[i] although the films are
  // made side by side.
  const files = await Promise.all(shots.map((shot) => makeShot(home, shot)));
  const ids: string[] = [];
  for (const [i, file] of files.entries()) {
    // The two flags come after the probe's facts and win over them, so the GIF counts as a film
    // and not as a still.
    const item = createMediaItem(project, { ...await probeMedia(file), still: false, decodable: false }, project.rootBinId);
    addItemToBin({ project }, item);
    ids.push(item.id);
    place(item.id, { start: i * SCENE, inPoint: 11 });
  }
  place(ids[1]!, { start: 6 * SCENE, inPoint: 20, speed: { rate: 1, reverse: true, maintainAudioPitch: true, interpolation: 'frame-sampling' } });
  // One film cut in two: frames 10 to 40, then 70 to 100, out of 120. Both pieces have unused film
  // beyond the cut, which a dissolve needs to overlap them.
  place(ids[2]!, { start: 7 * SCENE, inPoint: 10, duration: 30 });
  place(ids[2]!, { start: 7 * SCENE + 30, inPoint: 70, duration: 30 });
  applyTransition(sequence, { effectId: 'cross-dissolve', trackId: mainTrack(sequence).id, cutAt: 7 * SCENE + 30, durationFrames: 10 });
});

const END = 8 * SCENE;
/**
 * Where two pictures lie over each other no number can be read. The cut is at 450, so 444 to 456
 * are left out, a little more than the 10 frames of the dissolve.
 */
const isMixed = (frame: number) => Math.abs(frame - (7 * SCENE + 30)) <= 6;

/** The number that a frame of the film should show. */
function numberAt(frame: number): number {
  // Throws where no clip lies, so the frame must be from 0 to END - 1. As the answer is the
  // model's own, the export test also holds it against plain arithmetic: 19 frames into a scene
  // that begins at 11 is frame 30, one second, so the film at 25 a second must show about 25.
  const sequence = seqOf(project);
  return clipFrameSource(project, sequence, clipAt(mainTrack(sequence), frame)!, frame)!.sourceFrame;
}

/**
 * The spreads leave the shared project as it was, so neither test sees the other's mode.
 */
function save(name: string, mode: 'simple' | 'advanced'): string {
  const file = path.join(home, name);
  writeFileSync(file, toText({ ...project, movri: { ...project.movri, mode, advancedEdited: true } }, '1.0.0'));
  return file;
}

test('an exported film shows every frame in its place, also backwards and beside a dissolve, with its beeps', async () => {
  const film = await exportedFilm(home, save('Export.movrivid', 'simple'), 'foreign');
  const numbers = await numbersOn(film);
  expect(numbers.length).toBe(END);
  const wrong = numbers.flatMap((number, frame) => (isMixed(frame) || number === numberAt(frame) ? [] : [`${frame}: ${number} for ${numberAt(frame)}`]));
  expect(wrong).toEqual([]);
  // The map of time itself: a film's 25th frame comes after a second at 25 a second.
  expect(shots.map((shot, i) => Math.abs(numberAt(i * SCENE + 19) - rateOf(shot)) < 1.01)).toEqual(shots.map(() => true));
  const beeps = (await beepsIn(film)).filter((second) => second < 5 * SCENE / FPS);
  // Each scene begins 11 frames into its film, whose beeps come in the middle of every second.
  const due = shots.slice(0, 5).flatMap((_, i) => [0.5, 1.5].map((second) => i * SCENE / FPS + second - 11 / FPS));
  // The count is checked first because the next line pairs beeps by their place, and the maximum
  // of an empty list, minus infinity, would pass there. Scene 0 is due at 0.5 - 11/30 = 0.133 s
  // and at 1.133 s.
  expect(beeps.length).toBe(due.length);
  expect(Math.max(...beeps.map((beep, i) => Math.abs(beep - due[i]!)))).toBeLessThan(0.6 / FPS);
});

/** Films of other shapes, and how FFmpeg itself fits them into a wide picture of HD. */
const SHAPES: readonly { shot: Shot; colors: string }[] = [
  { shot: { ...SHOTS.master, file: 'Wide.mov', rate: '30', seconds: 1 }, colors: '' },
  { shot: { ...SHOTS.master, file: 'Upright.mov', rate: '30', size: [1080, 1920], turn: 90, seconds: 1 }, colors: '' },
  { shot: { ...SHOTS.master, file: 'Narrow.mov', rate: '30', size: [640, 480], seconds: 1 }, colors: ':in_color_matrix=bt601:out_color_matrix=bt709' },
  // Stored narrower than it is seen, as on DVDs.
  { shot: { ...SHOTS.oldCamera, file: 'Squeezed.avi', rate: '30', size: [720, 480], seconds: 1, codec: [...SHOTS.oldCamera.codec, '-aspect', '16:9'] }, colors: ':in_color_matrix=bt601:out_color_matrix=bt709' },
];

test('a film of any shape looks as FFmpeg shows it', async () => {
  const film = newProject('Shapes', '16:9');
  for (const [i, { shot }] of SHAPES.entries()) {
    const item = createMediaItem(film, { ...await probeMedia(await makeShot(home, shot)), still: false, decodable: false }, film.rootBinId);
    addItemToBin({ project: film }, item);
    mainTrack(seqOf(film)).clips.push(createClip({ kind: 'video', itemId: item.id, start: i * FPS, duration: FPS, sourceDuration: FPS }));
  }
  const file = path.join(home, 'Shapes.movrivid');
  writeFileSync(file, toText(film, '1.0.0'));
  const exported = await exportedFilm(home, file, 'shapes');
  for (const [i, { shot, colors }] of SHAPES.entries()) {
    // Cuts second i out of the export, for i = 2 frames 60 to 89, and counts both streams' times
    // from zero so that ssim pairs the right frames. The film itself is first widened to its seen
    // shape, 720 to about 853 for the squeezed one, then fitted and centred on black.
    const graph = `[0]trim=start_frame=${i * FPS}:end_frame=${(i + 1) * FPS},setpts=N/30/TB[film];`
      + `[1]scale=iw*sar:ih${colors},setsar=1,scale=1280:720:force_original_aspect_ratio=decrease,pad=1280:720:-1:-1,format=yuv420p,setpts=N/30/TB[own];[film][own]ssim`;
    // FFmpeg reports on stderr while execFileSync returns stdout, hence the shell's 2>&1. The
    // paths and the graph go in as arguments, so their spaces and brackets need no quoting.
    const said = execFileSync('sh', ['-c', 'ffmpeg -hide_banner -i "$1" -i "$2" -filter_complex "$3" -f null - 2>&1', 'sh', exported, path.join(home, shot.file), graph], { encoding: 'utf8' });
    const [, likeness] = /SSIM.* All:([\d.]+)/.exec(said) ?? [];
    // Without a match the likeness is undefined, becomes NaN and fails. It stands on both sides so
    // that a failure prints it.
    expect([shot.file, Number(likeness) > 0.97, likeness]).toEqual([shot.file, true, likeness]);
  }
});

/** The number on the program monitor. */
const numberInSight = ({ page }: Program): Promise<number> => page.evaluate(() => {
  const preview = document.querySelector<HTMLCanvasElement>('canvas.monitor-picture[aria-label^="program"]')!;
  const { width, height } = preview;
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(preview, 0, 0);
  // One row near the top crosses 16 stripes, the lowest bit at the left. Bright stripes 0, 1 and 3
  // make 1 + 2 + 8 = 11.
  const { data } = context.getImageData(0, Math.round(height / 30), width, 1);
  return Array.from({ length: 16 }, (_, bit) => (data[Math.round((bit + 0.5) * width / 16) * 4]! > 125 ? 2 ** bit : 0)).reduce((a, b) => a + b);
});

/**
 * Finds the running FFmpegs through Linux's /proc, and just those with this test's folder in an
 * argument, so that other tests' processes are neither killed nor counted.
 */
const ffmpegs = (): number[] => readdirSync('/proc').filter((id) => Number(id)).map(Number).filter((id) => {
  try {
    const [name = '', ...args] = readFileSync(`/proc/${id}/cmdline`, 'utf8').split('\0');
    return path.basename(name) === 'ffmpeg' && args.some((arg) => arg.includes(home));
  } catch {
    // A process may end between the listing and the reading; it then counts as gone.
    return false;
  }
});

test('the program monitor shows the frame that one steps, jumps and plays to, also when FFmpeg is killed meanwhile', async () => {
  const program = await startProgram({ args: [save('Monitor.movrivid', 'advanced')], env: { HOME: home }, settings: { onboardingDone: true } });
  const { page } = program;
  const shows = (frame: number) => until(async () => await numberInSight(program) === numberAt(frame), `frame ${frame}, number ${numberAt(frame)}`);
  await page.locator('canvas.monitor-picture').first().waitFor();
  await shows(0);
  let at = 0;
  const press = async (key: string, by: number) => {
    await page.keyboard.press(key);
    at += by;
    await shows(at);
  };
  for (let i = 0; i < 8; i++) await press('ArrowRight', 1);
  for (let i = 0; i < 3; i++) await press('ArrowLeft', -1);
  await press('Shift+ArrowRight', 5);
  // ArrowDown goes to the next cut, so the playhead is set outright and not counted on. The step
  // after it proves that the film also runs on from there.
  for (let scene = 1; scene < 7; scene++) {
    await page.keyboard.press('ArrowDown');
    at = scene * SCENE;
    await shows(at);
    await press('ArrowRight', 1);
  }
  await page.keyboard.press('Home');
  await shows(0);
  await page.keyboard.press('Space');
  await until(async () => await numberInSight(program) > 20, 'the film to play');
  // The first film starts near number 9 and is still in its scene at 40, so reaching that after
  // the kill takes pictures from a reader started anew.
  for (const id of ffmpegs()) execFileSync('kill', ['-9', String(id)]);
  await until(async () => await numberInSight(program) > 40, 'the film to go on');
  await page.keyboard.press('Space');
  await page.keyboard.press('Home');
  await shows(0);
  await program.quit();
  // No FFmpeg may outlive the program that started it.
  expect(ffmpegs()).toEqual([]);
});
