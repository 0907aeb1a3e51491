/*
 * Runs dialogs of the advanced editor in the real program and judges them by the film that is
 * saved. film builds a project that holds what the dialogs need, CASES lists how to open each one
 * and what to type, and the first test works through the list in a single program, so every case
 * has to leave the film as it found it. The functions between them reach menus, clips and tracks.
 * The second test follows a split edit and a change of level into an exported file, where
 * pictures, beeps and peak are read back.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Locator } from 'playwright-core';
import { probeMedia } from '../packages/app-core/media/probe';
import { newEffect } from '../renderer/model/effects/effects';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { applyTransition } from '../renderer/model/timeline/transitions';
import { createGraphic, createLayer } from '../renderer/model/titles/graphic';
import { placeTitle } from '../renderer/model/titles/placeTitle';
import { createMarker } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import { parseProjectFile } from '../src/core/project/file';
import { beepsIn, makeShot, numbersOn, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** What is typed in dialogs reaches the film, as one step, and one Undo puts everything back. */

const folder = mkdtempSync(path.join(tmpdir(), 'movri-clip-dialogs-'));
const at = (name: string) => path.join(folder, name);
const file = at('Film.corvel');

beforeAll(() => makeShot(folder, { ...SHOTS.lecture, file: 'Take.mp4', size: [320, 180], seconds: 12 }));
afterEach(closePrograms);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Three pairs of picture and sound of 100 frames, a dissolve, a marker, an effect and a title. */
async function film(): Promise<Project> {
  // Picture and sound of a pair share a linkId. With 100 frames from inPoint 50 of 300, a clip has
  // 50 unused frames before it and 150 after it, which the dissolve, the trim and the split edit
  // can draw on.
  const clips = (kind: 'video' | 'audio') => [0, 100, 200].map((start) => (
    testClip(start, start + 100, { id: `${kind} ${start}`, name: `Take ${start}`, kind, linkId: `${start}`, itemId: 'take', inPoint: 50, sourceDuration: 300 })
  ));
  const context = testTimeline({ V1: clips('video'), V2: [], A1: clips('audio'), A2: [] });
  const { project, sequence } = context;
  addTestItem(context, { id: 'take', name: 'Take.mp4', media: await probeMedia(at('Take.mp4')), inPoint: 0, outPoint: 10 });
  sequence.videoTracks[0]!.clips[0]!.effects.push(newEffect('gaussian-blur'));
  applyTransition(sequence, { effectId: 'cross-dissolve', trackId: sequence.videoTracks[0]!.id, cutAt: 200, durationFrames: 20 });
  sequence.markers.push(createMarker({ name: 'Summit', start: 50 }));
  placeTitle(context, { ...createGraphic('Title'), layers: [createLayer('text')] }, { at: 400 });
  Object.assign(sequence, { inPoint: 0, outPoint: 60, splitMarks: { videoOut: 30 } });
  return project;
}

async function open(project: Project): Promise<Program> {
  writeFileSync(file, toText({ ...project, movri: { mode: 'advanced', advancedEdited: true } }, '1.0.0'));
  const program = await startProgram({ settings: { onboardingDone: true }, args: [file] });
  await program.page.locator('[data-kind="clip"]').first().waitFor();
  return program;
}

async function choose({ page }: Program, menu: string, ...items: string[]): Promise<void> {
  await page.getByRole('menubar').getByText(menu, { exact: true }).click();
  for (const item of items) await page.getByRole('menu').getByText(item, { exact: true }).last().click();
}

/** What is open, as it is saved. */
async function saved({ page }: Program): Promise<Project> {
  // A save puts a new file in place even when the content is the same, so a changed inode number
  // tells that it is done where a comparison of the text could not.
  const before = statSync(file).ino;
  await page.keyboard.press('Control+s');
  // The new file takes the old one's place.
  await until(() => statSync(file).ino !== before, 'the saved film');
  await page.locator('.advanced-project', { hasNotText: '•' }).waitFor();
  // The time of saving can differ from save to save, so it is set to 0 to keep it out of the
  // comparisons.
  return { ...parseProjectFile(readFileSync(file, 'utf8')), modifiedAt: 0 };
}

/** Opens the menu of a thing, by a right press, and takes an entry. */
async function chooseOn({ page }: Program, thing: Locator, item: string, position?: { x: number; y: number }): Promise<void> {
  await thing.click({ button: 'right', position });
  await page.getByRole('menu').getByText(item, { exact: true }).click();
}

/** What lies on a track at a frame, some pixels below its upper edge. The film is shown at two frames for each pixel. */
async function placeOn({ page }: Program, frame: number, below = 30, track = 'V1'): Promise<[lanes: Locator, position: { x: number; y: number }]> {
  const lanes = page.locator('.tracks-lanes');
  const [box, row] = [(await lanes.boundingBox())!, (await page.getByRole('group', { name: track, exact: true }).boundingBox())!];
  // A position counts from the corner of the lanes, so their own y is taken off: with the lanes at
  // 200 and the track at 260, 30 below its edge is 90. Frame 150 is at x 75, as long as the lanes
  // are not scrolled sideways.
  return [lanes, { x: frame / 2, y: row.y + below - box.y }];
}

/**
 * Returns a function to be run later, because the table of cases is built before there is a
 * program.
 */
const onTrack = (frame: number, item: string, below?: number) => async (program: Program): Promise<void> => {
  const [lanes, position] = await placeOn(program, frame, below);
  await chooseOn(program, lanes, item, position);
};

/** Chooses an item from the menu of the first clip's effect, in Effect Controls. */
const onEffect = (item: string) => async (program: Program): Promise<void> => {
  const [lanes, position] = await placeOn(program, 50);
  await lanes.click({ position });
  await program.page.getByRole('tab', { name: 'Effect Controls' }).click();
  await chooseOn(program, program.page.getByText('Gaussian Blur', { exact: true }), item);
};

/**
 * Copies the clip that the case has selected and pastes to the same clip; the copy is also what
 * Control+Alt+v works with when the case opens the dialog again.
 */
async function pasteOnItself(program: Program): Promise<void> {
  await program.page.keyboard.press('Control+c');
  await choose(program, 'Edit', 'Paste Attributes…');
}

async function styleOfTitle(program: Program): Promise<void> {
  const [lanes, position] = await placeOn(program, 450, 30, 'V2');
  await lanes.click({ position });
  await choose(program, 'Graphics and Titles', 'Select', 'Select Next Layer');
  await choose(program, 'Graphics and Titles', 'Create Master Text Style…');
}

/** The ten marked frames of the take are to fill the marked part of the film. */
async function fitTake({ page }: Program): Promise<void> {
  await page.getByRole('row').getByText('Take.mp4', { exact: true }).dblclick();
  await page.getByRole('tab', { name: 'Source Monitor' }).click();
  // Ten frames do not match the marked 0 to 60 in length, so this key brings up the Fit Clip
  // dialog.
  await page.keyboard.press('.');
}

/**
 * One dialog and the way through it. Without a step the film is neither saved nor compared; with
 * one, step has to be the name that the status shows after Undo.
 */
interface Case {
  /** What is selected first: the clip at the playhead or the item in the Project panel. */
  selected?: 'clip' | 'item';
  /** Opens the dialog: the words of the menus, or something else. */
  opened: string[] | ((program: Program) => Promise<void>);
  /** The key that opens it too. */
  key?: string;
  /** Keys and texts, up to the one that confirms. */
  typed: string[];
  /** Names the step. Absent for what only shows something. */
  step?: string;
}

/**
 * Tells keys from text: an entry that matches as a whole is pressed, the rest is typed letter by
 * letter. A word such as Delete can therefore not be typed as text. Case.key does not pass through
 * here, so Control+Alt+v need not match.
 */
const KEY = /^(Tab|Enter|Space|Escape|Delete|Arrow\w+|(Shift|Control)\+\w+)$/;

/**
 * The cases share one film and one program and rely on the frames set in film: 50 is in the first
 * clip, 200 at the dissolve. The six for new items are made from pairs, where Color Matte… becomes
 * the menu entry and New Color Matte the step. Label is closed by Escape and still counts as a
 * step, as the choice takes effect at once.
 */
const CASES: Case[] = [
  { opened: ['Edit', 'Find…'], key: 'Control+f', typed: ['Escape'] },
  { opened: ['File', 'Link Media…'], typed: ['Enter'] },
  { selected: 'item', opened: ['File', 'Get Properties for', 'File…'], typed: ['Enter'] },
  { opened: onTrack(50, 'Properties…'), typed: ['Enter'] },
  { selected: 'clip', opened: ['Clip', 'Speed/Duration…'], key: 'Control+r', typed: ['200', 'Enter'], step: 'Clip Speed / Duration' },
  { selected: 'clip', opened: ['Clip', 'Video Options', 'Frame Hold Options…'], typed: ['Space', 'Enter'], step: 'Frame Hold Options' },
  { selected: 'clip', opened: ['Clip', 'Video Options', 'Field Options…'], typed: ['Space', 'Enter'], step: 'Field Options' },
  { selected: 'clip', opened: ['Clip', 'Video Options', 'Time Interpolation'], typed: ['ArrowDown', 'Enter'], step: 'Time Interpolation' },
  { selected: 'clip', opened: pasteOnItself, key: 'Control+Alt+v', typed: ['Enter'], step: 'Paste Attributes' },
  { selected: 'clip', opened: ['Edit', 'Remove Attributes…'], typed: ['Enter'], step: 'Remove Attributes' },
  { selected: 'clip', opened: ['Clip', 'Remove Effects…'], typed: ['Enter'], step: 'Remove Effects' },
  { selected: 'clip', opened: ['Clip', 'Label'], typed: ['Space', 'Escape'], step: 'Label' },
  { selected: 'clip', opened: ['Clip', 'Rename…'], typed: ['Sunrise', 'Enter'], step: 'Rename' },
  { selected: 'item', opened: ['Clip', 'Rename…'], typed: ['Sunrise', 'Enter'], step: 'Rename' },
  { opened: ['Sequence', 'Add Tracks…'], typed: ['2', 'Tab', 'Before', 'Enter'], step: 'Add Tracks' },
  { opened: ['Sequence', 'Delete Tracks…'], typed: ['Space', 'Enter'], step: 'Delete Tracks' },
  { opened: (program) => chooseOn(program, program.page.getByRole('group', { name: 'V1', exact: true }), 'Rename…', { x: 5, y: 5 }), typed: ['Titles', 'Enter'], step: 'Rename Track' },
  { opened: ['Markers', 'Edit Marker…'], typed: ['Peak', 'Tab', 'Above the clouds', 'Tab', '25', 'Enter'], step: 'Edit Marker' },
  { opened: ['Markers', 'Mark Split', 'Video In'], typed: ['00:00:02:00', 'Enter'], step: 'Mark Split' },
  { opened: ['Markers', 'Go to Split', 'Video Out'], typed: ['Enter'], step: 'Go to Split Mark' },
  { opened: onTrack(50, 'Trim Edit by Frames…'), typed: ['-10', 'Enter'], step: 'Trim Edit' },
  { selected: 'clip', opened: ['Sequence', 'Make Split Edit (J/L Cut)…'], typed: ['L-Cut', 'Tab', '10', 'Enter'], step: 'L Cut' },
  { opened: onTrack(200, 'Set Transition Duration…', 8), typed: ['30', 'Enter'], step: 'Set Transition Duration' },
  { selected: 'item', opened: ['File', 'Make Offline…'], typed: ['ArrowDown', 'Enter'], step: 'Make Offline' },
  ...[
    ['Adjustment Layer…', 'Adjustment Layer'], ['Color Matte…', 'Color Matte'], ['Bars and Tone…', 'Bars and Tone'], ['Black Video…', 'Black Video'],
    ['Transparent Video…', 'Transparent Video'], ['Universal Counting Leader…', 'Universal Counting Leader'],
  ].map(([item, name]): Case => ({ opened: ['File', 'New', item!], typed: ['Enter'], step: `New ${name}` })),
  { opened: ['File', 'New', 'Search Bin'], typed: ['Peaks', 'Tab', 'take', 'Enter'], step: 'Create Search Bin' },
  { opened: ['File', 'New', 'Offline File…'], typed: ['Interview', 'Tab', 'Tape 3', 'Enter'], step: 'New Offline File' },
  { opened: ['Sequence', 'Captions', 'Add Caption Track…'], typed: ['English', 'Enter'], step: 'New Caption Track' },
  { opened: ['Graphics and Titles', 'New Layer', 'Text'], key: 'Control+t', typed: ['Hello', 'Tab', 'Name', 'Enter'], step: 'New Graphic Layer' },
  { opened: ['Graphics and Titles', 'New Layer', 'Polygon'], typed: ['Star', 'Tab', '7', 'Enter'], step: 'New Graphic Layer' },
  { opened: ['Graphics and Titles', 'Replace Fonts In Project…'], typed: ['Shift+Tab', 'Lora', 'Shift+Tab', 'Inter', 'Enter'], step: 'Replace Fonts' },
  { opened: styleOfTitle, typed: ['Headline', 'Enter'], step: 'Create Master Text Style' },
  { opened: fitTake, typed: ['Enter'], step: 'Fit Clip' },
  { opened: onEffect('Rename Effect…'), typed: ['Soft', 'Enter'], step: 'Rename Effect' },
  { opened: onEffect('Save Preset…'), typed: ['Soft', 'Enter'], step: 'Save Effect Preset' },
];

test('every dialog opens by its menu and its key, is filled in by keyboard, and is one step that can be taken back', async () => {
  const program = await open(await film());
  const { page } = program;
  const { keyboard } = page;
  // Saved by the program itself and not taken from film(), so that whatever opening and saving
  // change is on both sides of the comparison. It stays the measure for all cases, so a leftover
  // shows in the case that caused it.
  const before = await saved(program);
  const dialog = page.getByRole('dialog');
  const select = { clip: () => keyboard.press('d'), item: () => page.getByRole('row').getByText('Take.mp4', { exact: true }).click() };
  for (const { selected, opened, key, typed, step } of CASES) {
    if (selected) await select[selected]();
    if (typeof opened === 'function') await opened(program);
    else await choose(program, ...opened as [string, ...string[]]);
    await dialog.waitFor();
    if (key) {
      await keyboard.press('Escape');
      // The dialog must be gone before the key is pressed, or the wait after it would be met by
      // the one that the menu opened.
      await dialog.waitFor({ state: 'hidden' });
      await keyboard.press(key);
      await dialog.waitFor();
    }
    // No field is looked up: the text goes to whatever has the focus, so the first field and the
    // order of Tab are tested along with it.
    for (const text of typed) await (KEY.test(text) ? keyboard.press(text) : keyboard.type(text));
    await dialog.waitFor({ state: 'hidden' });
    if (step === undefined) continue;
    expect(await saved(program), step).not.toEqual(before);
    await keyboard.press('Control+z');
    await page.getByRole('status').filter({ hasText: `Undo ${step}` }).waitFor();
    expect(await saved(program), `undone: ${step}`).toEqual(before);
  }
});

test('the sound of a J cut leads its picture by what was typed, and the exported film peaks at the level that was asked for', async () => {
  const pair = (kind: 'video' | 'audio') => [50, 60].map((inPoint, i) => (
    testClip(i * 100, i * 100 + 100, { kind, name: 'Take', linkId: `${i}`, itemId: 'take', inPoint, sourceDuration: 300 })
  ));
  const context = testTimeline({ V1: pair('video'), A1: pair('audio') });
  Object.assign(context.sequence.settings, { frameWidth: 320, frameHeight: 180 });
  addTestItem(context, { id: 'take', media: await probeMedia(at('Take.mp4')) });
  const program = await open(context.project);
  const { page } = program;
  const type = async (...keys: string[]) => {
    await page.getByRole('dialog').waitFor();
    for (const key of keys) await (KEY.test(key) ? page.keyboard.press(key) : page.keyboard.type(key));
  };
  const [lanes, position] = await placeOn(program, 150);
  await lanes.click({ position });
  await choose(program, 'Sequence', 'Make Split Edit (J/L Cut)…');
  // Tab leaves the first field as it is, and 25 goes into the next. The sound of the second clip
  // then starts at frame 75 instead of 100.
  await type('Tab', '25', 'Enter');
  await choose(program, 'Sequence', 'Normalize Master Track…');
  await type('-6', 'Enter');
  await page.getByText(/^Master trimmed by [+-]\d+\.\d dB\.$/).first().waitFor();

  await page.keyboard.press('Control+m');
  await page.getByRole('combobox', { name: 'Format', exact: true }).selectOption({ label: 'QuickTime (Apple ProRes)' });
  await page.getByRole('textbox', { name: 'Output' }).fill(at('Cut.mov'));
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await until(() => readdirSync(folder).includes('Cut.mov'), 'the film', 60_000);
  // The split moves sound alone, so the pictures still run from 50 to 149 and then from 60 to 159.
  const shown = [...Array.from({ length: 100 }, (_, i) => 50 + i), ...Array.from({ length: 100 }, (_, i) => 60 + i)];
  expect(await numbersOn(at('Cut.mov'))).toEqual(shown);
  // Half seconds of the take beep: frames 62.5, 87.5 and 112.5 of the first clip, and from frame 75 on those of the second.
  const due = [12.5, 37.5, 62.5, 77.5, 102.5, 127.5, 152.5, 177.5].map((frame) => frame / 25);
  // In the first clip a beep at 62.5 of the take comes at 62.5 - 50 = 12.5. The second clip's
  // sound now starts at frame 75 with 60 - 25 = 35 of the take, so its beeps move by 40: 37.5
  // comes at 77.5 and 137.5 at 177.5. The first clip's beep at 137.5 would come at 87.5, where its
  // sound has ended.
  const beeps = await beepsIn(at('Cut.mov'));
  // A missing or extra beep fails as well, since the lists then differ in length. The tolerance of
  // 0.01 seconds is a quarter of a frame.
  expect(beeps.map((seconds, i) => Math.abs(seconds - due[i]!) < 0.01)).toEqual(due.map(() => true));
  const { stderr } = spawnSync('ffmpeg', ['-i', at('Cut.mov'), '-af', 'volumedetect', '-vn', '-f', 'null', '-'], { encoding: 'utf8' });
  // Zero digits allow less than 0.5 dB of difference. Without a match the number is NaN, and the
  // test fails.
  expect(Number(/max_volume: (\S+) dB/.exec(stderr)?.[1])).toBeCloseTo(-6, 0);
});
