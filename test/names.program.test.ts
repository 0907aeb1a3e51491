/*
 * Plays through an editing session and checks that titles stay with what they belong to. Three
 * shots are dropped into a new project; the film gets a title at its start and each speaker a name
 * over their shot. Then a shot is deleted, brought back, carried to the front and shortened. After
 * these edits the film is saved, and the saved file is read to see which title lies over which
 * shot, so saving is tested along with editing.
 */
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { fromText } from '../renderer/model/saving/projectText';
import { mainTrack, seqOf, textTracks } from '../renderer/model/simple/lanes';
import { clipEnd } from '../renderer/model/timeline/lookup';
import { makeShot, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** A person gives a film a title and each speaker a name, and then cuts on, by mouse and keys. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-names-'));
/**
 * The temporary folder is also the program's home and comes first in its PATH. That is how the
 * script written below is found in place of the real zenity.
 */
const at = (name: string) => path.join(home, name);
const saved = at('Talks.movrivid');
const SPEAKERS = ['Anna', 'Bert', 'Cleo'];

beforeAll(async () => {
  mkdirSync(at('Videos'));
  // Answers the question where to save.
  writeFileSync(at('zenity'), `#!/bin/sh\necho '${saved}'\n`);
  chmodSync(at('zenity'), 0o755);
  await Promise.all(SPEAKERS.map((name) => makeShot(home, { ...SHOTS.web, file: `${name}.webm`, size: [320, 180], seconds: 8 })));
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const shots = ({ page }: Program) => page.getByRole('group', { name: 'Video', exact: true }).locator('[data-clip]');

/** Where on the screen a speaker's shot is, from 0 at its start to 1 at its end. */
async function placeIn(program: Program, name: string, share: number): Promise<[x: number, y: number]> {
  // Measured anew at each call, since every edit can move or resize the shots.
  const { x, y, width } = (await shots(program).filter({ hasText: name }).boundingBox())!;
  return [x + share * width, y + 10];
}

async function addTitle({ page }: Program, group: string, style: string, words: string): Promise<void> {
  await page.getByRole('navigation', { name: 'Library' }).getByRole('button', { name: 'Text' }).click();
  await page.getByRole('radio', { name: group, exact: true }).click();
  await page.getByRole('option', { name: style, exact: true }).click();
  const field = page.getByRole('textbox', { name: 'Text', exact: true });
  // Without the focus in the field, the words typed next would reach the editor as shortcuts.
  await until(() => field.evaluate((each) => each === document.activeElement), 'the field for the words');
  await page.keyboard.type(words);
  await page.keyboard.press('Escape');
}

/** Saves the film, and answers whose shot each title lies over. */
async function titlesIn({ page }: Program): Promise<string[]> {
  // Undefined before the first save, so that the file's mere appearance counts as a change. Later
  // saves are recognised by a new time of change, since reading too early would give the state
  // before the edit.
  const before = statSync(saved, { throwIfNoEntry: false })?.mtimeMs;
  await page.keyboard.press('Control+s');
  await until(() => statSync(saved, { throwIfNoEntry: false })?.mtimeMs !== before, 'the saved film');
  const sequence = seqOf(fromText(readFileSync(saved, 'utf8')));
  return textTracks(sequence).flatMap(({ clips }) => clips).map((title) => {
    // Pieces that only touch don't overlap: a shot that ends at the very frame where the title
    // starts is not below it. A title across two shots would read "Bert over Anna and Bert".
    const below = mainTrack(sequence).clips.filter((shot) => shot.start < clipEnd(title) && clipEnd(shot) > title.start);
    return `${title.name} over ${below.map(({ name }) => path.parse(name).name).join(' and ')}`;
  });
}

test('each speaker keeps their name, and the film its title, whatever is deleted, moved, cut off and undone', async () => {
  const program = await startProgram({ settings: { onboardingDone: true }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
  const { page } = program;
  await page.getByRole('button', { name: 'Create project' }).click();
  await page.getByText('Drag clips here').waitFor();
  await program.dropFiles(700, 300, SPEAKERS.map((name) => at(`${name}.webm`)));
  await until(async () => await shots(program).count() === 3, 'the shots');
  await page.keyboard.press('Shift+Z');

  // The playhead goes to the start first, as a new title is put where it stands.
  await page.keyboard.press('Home');
  await addTitle(program, 'Titles', 'Clean title', 'Three talks');
  const ruler = (await page.getByRole('slider', { name: 'Playhead' }).boundingBox())!;
  for (const name of SPEAKERS) {
    // Anna's name comes at half of her 8 seconds, at 4 s, because the film's title already lies at
    // her start. The others come at 0.2 * 8 = 1.6 s.
    const [x] = await placeIn(program, name, name === 'Anna' ? 0.5 : 0.2);
    await page.mouse.click(x, ruler.y + 12);
    await addTitle(program, 'Lower thirds', 'Name and role', name);
  }
  const all = ['Three talks over Anna', 'Anna over Anna', 'Bert over Bert', 'Cleo over Cleo'];
  expect(await titlesIn(program)).toEqual(all);

  await page.mouse.click(...await placeIn(program, 'Anna', 0.5));
  await page.keyboard.press('Delete');
  await until(async () => await shots(program).count() === 2, 'the rest');
  // Anna's name goes with her shot, while the film's title stays at the start and now lies over
  // Bert.
  expect(await titlesIn(program)).toEqual(['Three talks over Bert', 'Bert over Bert', 'Cleo over Cleo']);
  await page.keyboard.press('Control+z');
  expect(await titlesIn(program)).toEqual(all);

  // Carry the last one to the front.
  await page.mouse.move(...await placeIn(program, 'Cleo', 0.5));
  await page.mouse.down();
  // A short move gets the drag going before the long one. The drop at 0.05 of Anna's shot is near
  // enough to its start to land before it.
  await page.mouse.move(...await placeIn(program, 'Cleo', 0.4), { steps: 3 });
  await page.mouse.move(...await placeIn(program, 'Anna', 0.05), { steps: 8 });
  await page.mouse.up();
  expect(await titlesIn(program)).toEqual(['Three talks over Cleo', 'Cleo over Cleo', 'Anna over Anna', 'Bert over Bert']);

  // Let Anna end before her name comes.
  const [end, y] = await placeIn(program, 'Anna', 1);
  await page.mouse.move(end - 2, y + 30);
  await page.mouse.down();
  await page.mouse.move(end - 12, y + 30, { steps: 3 });
  // At 0.4 the shot ends after about 3.2 s, before the 4 s at which the name began. The name must
  // still end up over her.
  await page.mouse.move((await placeIn(program, 'Anna', 0.4))[0], y + 30, { steps: 8 });
  await page.mouse.up();
  await until(async () => (await placeIn(program, 'Anna', 1))[0] < end - 20, 'the shorter shot');
  expect(await titlesIn(program)).toEqual(['Three talks over Cleo', 'Cleo over Cleo', 'Anna over Anna', 'Bert over Bert']);
});
