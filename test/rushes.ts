import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect } from 'vitest';
import type { Recording, Shot } from './footage';
import { makeRecording, makeShot, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** What somebody who cuts for a living does with rushes in the advanced editor, by mouse and keys. */

const FPS = 25;

const H264 = SHOTS.phone.codec;

/** Numbers count from the beginning of a shot's scene, so they tell the shots apart: those from 1000 on are camera A's. */
const shots: readonly Shot[] = [
  { file: 'Camera A.mp4', rate: '25', size: [320, 180], seconds: 8, scene: { name: 'talk', from: 40 }, timecode: '10:00:40:00', codec: H264 },
  { file: 'Camera B.mxf', rate: '50', size: [320, 180], seconds: 7, scene: { name: 'talk', from: 41 }, timecode: '10:00:41:00', codec: SHOTS.broadcast.codec },
  { file: 'Interview.mp4', rate: '25', size: [320, 180], seconds: 8, scene: { name: 'interview', from: 20 }, codec: H264 },
  { file: 'Landscape.mov', rate: '24000/1001', size: [320, 180], seconds: 6, scene: { name: 'landscape', from: 10 }, codec: SHOTS.master.codec },
  { file: 'Phone.mp4', rate: '60000/1001', size: [180, 320], turn: 90, seconds: 5, scene: { name: 'phone', from: 60 }, codec: H264 },
];
const recorder: Recording = { file: 'Recorder.wav', seconds: 11, scene: { name: 'talk', from: 39 }, codec: ['-c:a', 'pcm_s24le'] };

/** What comes of it on the tracks for pictures, as "name from-to", in frames. */
export const CUT = ['Nested 0-40', 'Landscape 40-108', 'Phone 108-128', 'Interview 128-168', 'Camera 168-268'];

export const keys = async ({ page }: Program, ...pressed: readonly string[]) => { for (const key of pressed) await page.keyboard.press(key); };
/** Shift takes five frames. */
export const forward = (frames: number) => [...Array<string>(Math.floor(frames / 5)).fill('Shift+ArrowRight'), ...Array<string>(frames % 5).fill('ArrowRight')];
export const menu = async ({ page }: Program, ...names: readonly string[]) => { for (const name of names) await page.getByRole('menuitem', { name, exact: true }).click(); };
const item = ({ page }: Program, name: string) => page.getByRole('gridcell', { name, exact: true });
const inItsMenu = async (program: Program, name: string, entry: string) => {
  // A sequence that was made from a clip stands behind that.
  await item(program, name).last().click({ button: 'right' });
  await program.page.getByRole('menuitem', { name: entry }).click();
};
const rename = async (program: Program, name: string, to: string) => {
  await inItsMenu(program, name, 'Rename…');
  await program.page.keyboard.type(to);
  await keys(program, 'Enter');
};
const toProject = ({ page }: Program) => page.getByRole('navigation', { name: 'Bins' }).getByRole('button').first().click();

interface ClipOnTrack {
  name: string;
  /** Frames. */
  from: number;
  to: number;
  box: { x: number; y: number; width: number; height: number };
}

/** The clips beside a track's header, as they are pointed at. */
async function clipsOn({ page }: Program, track: string): Promise<ClipOnTrack[]> {
  const header = (await page.getByRole('group', { name: track, exact: true }).boundingBox())!;
  const all = await page.locator('[data-kind="clip"]').evaluateAll((buttons) => buttons.map((button) => {
    const { x, y, width, height } = button.getBoundingClientRect();
    return { label: button.ariaLabel!, box: { x, y, width, height } };
  }));
  const frame = (time: string) => time.split(':').map(Number).reduce((sum, part, i) => sum * [1, 60, 60, FPS][i]! + part, 0);
  return all.filter(({ box }) => Math.abs(box.y - header.y) < header.height / 2).map(({ label, box }) => {
    const [, name, from, to] = /^(\w+).*, (\S+) to (\S+)$/.exec(label)!;
    return { name: name!, from: frame(from!), to: frame(to!), box };
  }).sort((one, other) => one.from - other.from);
}

export const showsClips = (program: Program, track: string, clips: readonly string[]) =>
  expect.poll(async () => (await clipsOn(program, track)).map(({ name, from, to }) => `${name} ${from}-${to}`), { timeout: 10_000 }).toEqual(clips);

/** The middle of a clip, where nothing lies over it. */
export async function pressClip(program: Program, name: string): Promise<void> {
  const { x, y, width, height } = (await clipsOn(program, 'V1')).find((clip) => clip.name === name)!.box;
  await program.page.mouse.click(x + width / 2, y + height * 0.7);
}

/** Puts a part of a shot at the playhead, between what is there, from marks and by keys alone. */
async function add(program: Program, from: number, length: number): Promise<void> {
  await keys(program, 'Home', ...forward(from), 'i', ...forward(length - 1), 'o', ',');
}

/** Takes a clip with a tool, at a share of its width, and carries it so many frames along. The monitor tells how far it is. */
async function pull(program: Program, track: string, name: string, share: number, frames: number, tool: string, held?: string): Promise<void> {
  const { page } = program;
  await keys(program, tool);
  const { from, to, box } = (await clipsOn(program, track)).find((clip) => clip.name === name)!;
  const [x, y] = [box.x + Math.max(3, Math.min(box.width - 3, share * box.width)), box.y + box.height * 0.7];
  if (held) await page.keyboard.down(held);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + frames * box.width / (to - from), y, { steps: 4 });
  await expect.poll(() => page.locator('.monitor-trim output').textContent()).toBe(`${frames > 0 ? '+' : '-'}00:00:00:${String(Math.abs(frames)).padStart(2, '0')}`);
  await page.mouse.up();
  if (held) await page.keyboard.up(held);
  await keys(program, 'v');
}

async function sortIntoBins(program: Program, home: string): Promise<void> {
  const { page } = program;
  await item(program, 'Untitled project').waitFor();
  await program.dropFiles(200, 350, [...shots, recorder].map(({ file }) => path.join(home, file)));
  await page.getByText('Imported 6 item(s).').waitFor();
  await page.getByRole('button', { name: 'New Bin' }).click();
  await page.keyboard.type('Talk');
  await keys(program, 'Enter');
  await item(program, 'Camera A.mp4').click();
  await item(program, 'Camera B.mxf').click({ modifiers: ['Shift'] });
  await item(program, 'Camera A.mp4').dragTo(item(program, 'Talk'));
  await item(program, 'Recorder.wav').click();
  await keys(program, 'Control+x');
  await item(program, 'Talk').dblclick();
  await keys(program, 'Control+v');
  await page.getByText('3 item(s)', { exact: true }).waitFor();
}

/** One that is like the interview, and empty. */
async function beginSequence(program: Program): Promise<void> {
  await toProject(program);
  await inItsMenu(program, 'Interview.mp4', 'New Sequence From Clip');
  await showsClips(program, 'V1', ['Interview 0-200']);
  await rename(program, 'Interview.mp4', 'Cut');
  await pressClip(program, 'Interview');
  await keys(program, 'Delete');
}

/** Lines up what was recorded at once by its sound, as a sequence of its own. */
async function lineUp(program: Program): Promise<void> {
  const { page } = program;
  await item(program, 'Talk').dblclick();
  await item(program, 'Camera A.mp4').click();
  await item(program, 'Recorder.wav').click({ modifiers: ['Shift'] });
  await inItsMenu(program, 'Camera A.mp4', 'Create Multi-Camera Source Sequence…');
  await page.getByLabel('Synchronize point').selectOption({ label: 'Audio' });
  await page.getByLabel('Audio', { exact: true }).selectOption({ label: 'All Cameras' });
  await keys(program, 'Enter');
  await toProject(program);
  await item(program, 'Camera A.mp4 Multicam').waitFor();
}

async function cutRoughly(program: Program): Promise<void> {
  for (const [name, from, length] of [['Interview.mp4', 25, 50], ['Landscape.mov', 24, 48], ['Phone.mp4', 60, 60], ['Interview.mp4', 100, 50]] as const) {
    await item(program, name).dblclick();
    await add(program, from, length);
  }
  await keys(program, '\\');
  await showsClips(program, 'V1', ['Interview 0-50', 'Landscape 50-100', 'Phone 100-125', 'Interview 125-175']);
}

async function trim(program: Program): Promise<void> {
  await pull(program, 'V1', 'Interview', 1, -10, 'b');
  await showsClips(program, 'V1', ['Interview 0-40', 'Landscape 40-90', 'Phone 90-115', 'Interview 115-165']);
  await pull(program, 'V1', 'Phone', 0, 5, 'n');
  await showsClips(program, 'V1', ['Interview 0-40', 'Landscape 40-95', 'Phone 95-115', 'Interview 115-165']);
  await pull(program, 'V1', 'Landscape', 0.5, 8, 'y');
  await pull(program, 'V1', 'Phone', 0.5, 10, 'u');
  await showsClips(program, 'A1', ['Interview 0-40', 'Landscape 40-105', 'Phone 105-125', 'Interview 125-165']);
  // The phone's sound comes before its picture.
  await pull(program, 'A1', 'Phone', 0, -12, 'n', 'Alt');
  await showsClips(program, 'A1', ['Interview 0-40', 'Landscape 40-93', 'Phone 93-125', 'Interview 125-165']);
  // The cut to the phone, past that of its sound, frame by frame.
  await keys(program, 'Home', 'ArrowDown', 'ArrowDown', 'ArrowDown', 't', 'l', 'l', 'l', 'Enter');
  await showsClips(program, 'V1', ['Interview 0-40', 'Landscape 40-108', 'Phone 108-128', 'Interview 128-168']);
  await showsClips(program, 'A1', ['Interview 0-40', 'Landscape 40-96', 'Phone 96-128', 'Interview 128-168']);
}

/** Makes the first clip a scene of its own. */
async function nest(program: Program): Promise<void> {
  await pressClip(program, 'Interview');
  await menu(program, 'Clip', 'Nest…');
  await keys(program, 'Enter');
  await showsClips(program, 'V1', CUT.slice(0, 4));
}

async function cutBetweenCameras(program: Program): Promise<void> {
  await keys(program, 'End');
  await inItsMenu(program, 'Camera A.mp4 Multicam', 'Open in Source Monitor');
  await add(program, 60, 100);
  await keys(program, '\\');
  await showsClips(program, 'V1', CUT);
  await pressClip(program, 'Camera');
  await keys(program, 'Home', ...Array<string>(5).fill('ArrowDown'), ...forward(30), '2', ...forward(40), '1');
}

/** Films the rushes into a folder and cuts them. Answers the project's file. */
export async function cutRushes(home: string): Promise<string> {
  const saved = path.join(home, 'Cut.corvel');
  mkdirSync(path.join(home, 'Videos'));
  // Answers the question where to save.
  writeFileSync(path.join(home, 'zenity'), `#!/bin/sh\necho '${saved}'\n`);
  chmodSync(path.join(home, 'zenity'), 0o755);
  await Promise.all([makeRecording(home, recorder), ...shots.map((shot) => makeShot(home, shot))]);

  const program = await startProgram({ settings: { onboardingDone: true, mode: 'advanced' }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
  await program.page.getByRole('button', { name: 'Create project' }).click();
  await sortIntoBins(program, home);
  await beginSequence(program);
  await lineUp(program);
  await cutRoughly(program);
  await trim(program);
  await nest(program);
  await cutBetweenCameras(program);
  await keys(program, 'Control+s');
  await until(() => existsSync(saved), 'the saved film');
  await closePrograms();
  return saved;
}
