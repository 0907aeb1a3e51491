/*
 * Builds a short film in the running program with mouse and keyboard, then checks the saved
 * project instead of the window. ffmpeg generates the media in a temporary folder, which is also
 * the program's home and holds the script that answers its dialogs. The steps depend on their
 * order: the import fills the library, the video goes in first, the picture is dropped in front of
 * it, and the transition needs the cut between the two. At the end savedFilm turns the saved text
 * back into a sequence, and the renderer's own model functions read the clips, look, transition,
 * music and text from it.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { fromText } from '../renderer/model/saving/projectText';
import { mainTrack, musicTrack, seqOf, textTracks } from '../renderer/model/simple/lanes';
import { getLook } from '../renderer/model/simple/look';
import { transitionAtCut, transitionIdOf } from '../renderer/model/simple/transitions';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

const home = mkdtempSync(path.join(tmpdir(), 'movri-library-'));
const saved = path.join(home, 'film.movrivid');
const COLOURS = ['red', 'green', 'blue', 'white', 'black'];

/** Answers the program's dialogs in place of the person: the folder of media, and the file to save. */
const DIALOGS = `#!/bin/sh
case "$*" in *--save*) echo '${saved}' ;; *) echo '${home}/media' ;; esac
`;

beforeAll(() => {
  mkdirSync(path.join(home, 'media'));
  // The first of args follows -i, so it has to be the generated source. The others come before the
  // path of the file and therefore apply to the output.
  const make = (name: string, ...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', ...args, path.join(home, 'media', name)]);
  make('Lake at dawn.mp4', 'testsrc2=s=320x180:r=30:d=2', '-pix_fmt', 'yuv420p');
  make('song.wma', 'sine=f=440:d=3', '-c:a', 'wmav2');
  for (const colour of COLOURS) make(`${colour}.png`, `color=${colour}:s=320x180`, '-frames:v', '1');
  writeFileSync(path.join(home, 'zenity'), DIALOGS);
  // Without the execute bit the script could not be started as zenity.
  chmodSync(path.join(home, 'zenity'), 0o755);
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/** The film as the program saves it. */
async function savedFilm({ page }: Program) {
  await page.keyboard.press('Control+s');
  // Reading throws as long as there is no file. The empty text then means "not yet", and until
  // tries again.
  const text = await until(() => {
    try {
      return readFileSync(saved, 'utf8');
    } catch {
      return '';
    }
  }, 'the film to be saved');
  return seqOf(fromText(text));
}

interface Point {
  x: number;
  y: number;
}

/** A drag with the screen's own mouse, let go while it still moves: what is under it changes at every step. */
async function dragTo(program: Program, from: Point, to: Point): Promise<void> {
  // Half a box or a fifth of a way is often a fraction, and the mouse is placed on whole pixels.
  const move = ({ x, y }: Point) => program.xdotool('mousemove', String(Math.round(x)), String(Math.round(y)));
  move(from);
  program.xdotool('mousedown', '1');
  // Five moves instead of one jump: from x 100 to x 200 the pointer passes 120, 140, 160 and 180
  // before it gets to 200.
  for (let step = 1; step <= 5; step++) move({ x: from.x + (to.x - from.x) * step / 5, y: from.y + (to.y - from.y) * step / 5 });
  let moved = 0;
  await until(() => {
    // The offset runs from 1 to 9 and then through 0 again, so the pointer is on another pixel at
    // each try. A pointer that rests would send no further moves to the window while the landing
    // place is awaited.
    move({ x: to.x + ++moved % 10, y: to.y });
    return program.page.locator('.is-landing').first().isVisible();
  }, 'the place where it would land');
  for (let step = 1; step <= 5; step++) {
    // Goes on to 11 and up to 15 pixels right of the target, with one animation frame between the
    // steps, so the button is let go 15 pixels past it.
    move({ x: to.x + 10 + step, y: to.y });
    await program.page.evaluate(() => new Promise(requestAnimationFrame));
  }
  program.xdotool('mouseup', '1');
}

test('a film is made of what the library offers', async () => {
  // The home folder comes first in PATH, so its zenity is found before an installed one.
  const program = await startProgram({
    settings: { onboardingDone: true }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` },
  });
  const { page } = program;
  const tab = (name: string) => page.getByRole('navigation', { name: 'Library' }).getByRole('button', { name }).click();
  const tiles = (list: string) => page.getByRole('listbox', { name: list }).getByRole('option');
  const tile = (list: string, name: string | RegExp) => page.getByRole('listbox', { name: list }).getByRole('option', { name });
  await page.getByRole('button', { name: 'Create project' }).click();
  await page.getByRole('button', { name: 'Import a folder…' }).click();

  const search = page.getByRole('searchbox', { name: 'Search media' });
  // The blank and the capitals are on purpose: the search has to find "Lake at dawn.mp4" in spite
  // of both.
  await search.fill(' LAKE');
  await until(async () => await tiles('Imported media').count() === 1, 'the lake to be found');
  await tile('Imported media', /Lake/).dblclick();
  // The filter has to go, or the red picture would not be in the list for the drag below.
  await search.fill('');
  await tile('Imported media', /Lake.*0:02, in the timeline/).waitFor();

  // Into the film from the left half of its only clip.
  const lane = await page.locator('[data-coach="timeline"]').boundingBox();
  const red = await tile('Imported media', /^red/).boundingBox();
  // boundingBox gives null for an element that is not visible, and there would be nothing to aim
  // at.
  if (!lane || !red) throw new Error('The red picture or the main lane is not in sight');
  const target = { x: lane.x + lane.width + 40, y: lane.y + lane.height / 2 };
  await dragTo(program, { x: red.x + red.width / 2, y: red.y + red.height / 2 }, target);
  await tile('Imported media', /^red.*photo, in the timeline/).waitFor();

  await tab('Audio');
  const stop = page.getByRole('listbox', { name: 'Audio' }).locator('[data-tip="Stop"]');
  // Has to be in place before the first sound is played. It notes the loudest of samples 9600 to
  // 9999 of a buffer's first channel, to one decimal, and then calls the real start. So the test
  // knows what was in the sound, not only that a button changed.
  await page.evaluate(() => {
    const { start } = AudioBufferSourceNode.prototype;
    AudioBufferSourceNode.prototype.start = function startHeard(...times) {
      const loudest = Math.max(...this.buffer!.getChannelData(0).subarray(9600, 10_000));
      document.body.dataset.heard = `${document.body.dataset.heard ?? ''} ${loudest.toFixed(1)}`;
      start.apply(this, times);
    };
  });
  const song = tile('Audio', /song/);
  await song.locator('.library-listen').click();
  await stop.waitFor();
  // It ends by itself, after its three seconds. The window has no decoder for it.
  await stop.waitFor({ state: 'detached' });
  // ffmpeg's sine has an amplitude of 1/8, which is noted as 0.1. Three of these in a row mean
  // that the song was played in at least three buffers and that the first three were not silent.
  expect(await page.evaluate(() => document.body.dataset.heard)).toMatch(/^( 0\.1){3}/);

  await page.getByRole('radio', { name: 'Sounds' }).click();
  const bell = tile('Audio', /Bell/);
  // The first program on a machine makes the sounds.
  await bell.waitFor({ timeout: 120_000 });
  await bell.locator('.library-listen').click();
  await stop.waitFor();
  await bell.dblclick();
  await stop.waitFor({ state: 'detached' });

  await tab('Text');
  await tile('Text styles', 'Bold title').dblclick();
  await tab('Transitions');
  await tile('Transitions', 'Wipe left').click();
  await tab('Filters');
  // This first click may only bring the message. The look is set by the second click, once red.png
  // is selected.
  await tile('Looks', 'Mono').click();
  await page.getByText('Select a clip in the timeline first.').waitFor();
  await page.getByRole('button', { name: /^red\.png/ }).first().click();
  await tile('Looks', 'Mono').click();

  const film = await savedFilm(program);
  const [first, second] = mainTrack(film).clips;
  // The picture came second but stands first, because it was dropped before the video.
  expect([first?.name, second?.name]).toEqual(['red.png', 'Lake at dawn.mp4']);
  expect(first && getLook(first)).toEqual({ id: 'mono', strength: 100 });
  // The start of the second clip is the cut, and the transition is looked up there.
  const joint = transitionAtCut(film, second?.start ?? 0);
  expect(joint && transitionIdOf(joint)).toBe('wipe-left');
  expect(musicTrack(film).clips.map(({ name }) => name)).toEqual(['Bell']);
  expect(textTracks(film).flatMap(({ clips }) => clips.map(({ name }) => name))).toEqual(['Your title']);
});
