/*
 * Edits a film with real mouse and keys in the running program, then walks its history back to
 * nothing and forward again. The clips are read from their labels in the lanes, and `changed`
 * stores that list in `states` after steps that alter clips. The steps build on the positions the
 * earlier ones left, so their order is fixed, and the stored lists are what undo and redo are
 * compared with.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

const media = mkdtempSync(path.join(tmpdir(), 'movri-timeline-'));
const file = (name: string) => path.join(media, name);

beforeAll(() => {
  // Films and song share this source: four seconds of a 330 Hz tone, so the times below come out
  // in whole seconds.
  const sound = ['-f', 'lavfi', '-i', 'sine=f=330:d=4'];
  for (const colour of ['red', 'green', 'blue']) {
    execFileSync('ffmpeg', [
      '-v', 'error', '-f', 'lavfi', '-i', `color=${colour}:s=320x180:r=30:d=4`, ...sound, '-pix_fmt', 'yuv420p', file(`${colour}.mp4`),
    ]);
  }
  execFileSync('ffmpeg', ['-v', 'error', ...sound, file('song.wav')]);
});
afterEach(closePrograms);
afterAll(() => rmSync(media, { recursive: true, force: true }));

/** A lane's clips by name and time, as a screen reader tells them. */
const lane = ({ page }: Program, name: string) => page.getByRole('group', { name, exact: true });
/**
 * Lists the lanes one after the other, Video, Voice, then Music, so a film with sound appears
 * twice.
 */
const clips = async (program: Program) => {
  const labels = await Promise.all(['Video', 'Voice', 'Music'].map((name) =>
    lane(program, name).locator('[data-clip]').evaluateAll((all) => all.map((clip) => clip.ariaLabel))));
  return labels.flat();
};

/** Presses on one point, moves in steps, and lets go on the other. */
async function drag({ page }: Program, from: [x: number, y: number], to: [x: number, y: number]): Promise<void> {
  await page.mouse.move(...from);
  await page.mouse.down();
  // A short first move of 8 pixels towards the goal, sideways only, lets the page see a drag begin
  // before the pointer travels on.
  await page.mouse.move(from[0] + Math.sign(to[0] - from[0]) * 8, from[1], { steps: 2 });
  await page.mouse.move(...to, { steps: 5 });
  await page.mouse.up();
}

test('a film is cut by hand, and every step can be taken back and made again', async () => {
  const program = await startProgram({ settings: { onboardingDone: true } });
  const { page } = program;
  const states: unknown[] = [];
  /** Waits until a step has changed the film, and remembers how. */
  const changed = async (what: string) => {
    // The last known list is the yardstick, so `states` must have its first entry before this is
    // called. An unchanged list gives false, and `until` asks again.
    const before = JSON.stringify(states.at(-1));
    states.push(await until(async () => {
      const now = await clips(program);
      return JSON.stringify(now) !== before && now;
    }, what));
    return states.at(-1);
  };
  const boxOf = async (name: string) => (await lane(program, 'Video').getByRole('button', { name: new RegExp(`^${name}`) }).first().boundingBox())!;

  await program.dropFiles(700, 400, ['red.mp4', 'green.mp4', 'blue.mp4'].map(file));
  // Three films give three clips in Video and three in Voice.
  await until(async () => (await clips(program)).length === 6, 'the clips');
  states.push(await clips(program));
  await page.keyboard.press('Shift+Z');

  // Split where the ruler is pressed: in the middle of the second clip.
  const green = await boxOf('green');
  const ruler = (await page.getByRole('slider', { name: 'Playhead' }).boundingBox())!;
  // The middle of a clip from 0:04 to 0:08 is 0:06, where the split falls in picture and sound.
  await page.mouse.click(green.x + green.width / 2, ruler.y + 12);
  await page.keyboard.press('s');
  expect(await changed('the split')).toEqual([
    'red.mp4, 0:00 to 0:04', 'green.mp4, 0:04 to 0:06', 'green.mp4, 0:06 to 0:08', 'blue.mp4, 0:08 to 0:12',
    'red.mp4, 0:00 to 0:04', 'green.mp4, 0:04 to 0:06', 'green.mp4, 0:06 to 0:08', 'blue.mp4, 0:08 to 0:12',
  ]);

  // Trim the first clip to half, by its right edge.
  const red = await boxOf('red');
  const grip = red.y + red.height - 6;
  // Half of the red clip's four seconds goes, and the rest closes up: blue moves from 0:08 to
  // 0:06.
  await drag(program, [red.x + red.width - 3, grip], [red.x + red.width / 2 - 3, grip]);
  expect(await changed('the trim')).toContain('blue.mp4, 0:06 to 0:10');

  // Carry the last clip to the front.
  const blue = await boxOf('blue');
  await drag(program, [blue.x + blue.width / 2, blue.y + 10], [red.x + 8, blue.y + 10]);
  expect(await changed('the move')).toEqual([
    'blue.mp4, 0:00 to 0:04', 'red.mp4, 0:04 to 0:06', 'green.mp4, 0:06 to 0:08', 'green.mp4, 0:08 to 0:10',
    'blue.mp4, 0:00 to 0:04', 'red.mp4, 0:04 to 0:06', 'green.mp4, 0:06 to 0:08', 'green.mp4, 0:08 to 0:10',
  ]);

  // Drop a song from outside on its lane.
  const music = (await lane(program, 'Music').boundingBox())!;
  await program.dropFiles(music.x + 1, music.y + music.height / 2, [file('song.wav')]);
  expect(await changed('the song')).toContain('song.wav, 0:00 to 0:04');

  // Drag a transition from the library onto the first cut.
  await page.getByRole('navigation', { name: 'Library' }).getByRole('button', { name: 'Transitions' }).click();
  const tile = (await page.getByRole('option', { name: 'Cross dissolve' }).boundingBox())!;
  const cut = (await page.getByRole('button', { name: 'Cut at 0:04' }).boundingBox())!;
  await drag(program, [tile.x + 20, tile.y + 20], [cut.x + 9, cut.y + 9]);
  await page.getByRole('button', { name: 'Transition at 0:04' }).waitFor();

  const undo = page.getByRole('button', { name: /^Undo/ });
  const redo = page.getByRole('button', { name: /^Redo/ });
  await page.keyboard.press('Control+z');
  await page.getByRole('button', { name: 'Cut at 0:04' }).waitFor();
  // The newest list is left out, because the first undo here leads to the one before it. The
  // transition isn't among them, as it was added without `changed`, and was undone above.
  for (const state of [...states].reverse().slice(1)) {
    await page.keyboard.press('Control+z');
    // The song was imported in a step of its own, which changed no clip.
    if (JSON.stringify(await clips(program)) !== JSON.stringify(state)) await page.keyboard.press('Control+z');
    expect(await clips(program)).toEqual(state);
  }
  // Goes on past the first stored list to the empty film the test began with.
  while (await undo.isEnabled()) await page.keyboard.press('Control+z');
  expect(await clips(program)).toEqual([]);
  while (await redo.isEnabled()) await page.keyboard.press('Control+y');
  expect(await clips(program)).toEqual(states.at(-1));
  await page.getByRole('button', { name: 'Transition at 0:04' }).waitFor();
});
