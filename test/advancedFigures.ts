/*
 * Measures how the advanced editor copes with one long film: opening it, cutting, trimming,
 * changing between the two editors, and the memory that many edits leave behind. One running
 * program serves for the whole series, so the order counts: cuts are undone before the trims, and
 * the advanced editor is back before memory is read. writeFilm prepares the project on disk,
 * rippleTrims and cutAndUndo work on the open page, and the results become figures with their
 * limits.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { DocumentFigure } from '../renderer/bench/documentFigures';
import { longFilm } from '../renderer/bench/longFilm';
import { toText } from '../renderer/model/saving/projectText';
import { testItem } from '../renderer/model/simple/testFilm';
import { allTracks } from '../renderer/model/timeline/lookup';
import { drawnTimes, spread } from './drawnTimes';
import { editorSwitches } from './editorSwitches';
import { openToDrawn } from './openToDrawn';
import { memoryOf } from './pageMemory';
import { pressToDrawn } from './pressToDrawn';
import type { Program } from './program';
import { startProgram } from './program';

/**
 * Length of the generated take. At 30 frames a second it is 600 frames, the sourceDuration that
 * the clips are given below.
 */
const SECONDS = 20;
const TRIMS = 15;
/** Cuts of one clip, frame by frame. */
const CUTS = 40;
/**
 * 50 rounds of 40 cuts give the 2,000 edits that the memory figure names. CUTS has to divide 2000,
 * since the loop would round a fraction up to one more round.
 */
const ROUNDS = 2000 / CUTS;

/** Writes the hour on 50 tracks, with a file behind its clips, as the advanced editor leaves it. */
function writeFilm({ folder }: Program): string {
  const take = path.join(folder, 'take.mp4');
  const film = path.join(folder, 'Long film.corvel');
  execFileSync('ffmpeg', [
    '-v', 'error', '-f', 'lavfi', '-i', `testsrc2=s=320x180:r=30:d=${SECONDS}`, '-f', 'lavfi', '-i', `sine=d=${SECONDS}`, '-pix_fmt', 'yuv420p', take,
  ]);
  const project = longFilm();
  const item = testItem(project, 'take', { length: 30 * SECONDS, width: 320 });
  item.media!.path = take;
  for (const { clips } of allTracks(project.sequences[project.activeSequenceId!]!)) {
    for (const clip of clips) Object.assign(clip, { itemId: item.id, sourceDuration: 30 * SECONDS });
  }
  Object.assign(project, { movri: { mode: 'advanced', advancedEdited: true } });
  writeFileSync(film, toText(project, '1.0.0'));
  return film;
}

/** Trims the first clip by its end, with all that follows. Milliseconds from the release until it is drawn. */
async function rippleTrims({ page }: Program): Promise<number> {
  const first = page.getByRole('button', { name: /^Clip 0,/ }).first();
  const release = await drawnTimes(page, 'pointerup', 'heard');
  const taken: number[] = [];
  await page.keyboard.press('b');
  for (let run = 0; run < TRIMS; run++) {
    // Read anew in each run, because the trim before it has moved the end of the clip.
    const { x, y, width, height } = (await first.boundingBox())!;
    const [end, middle] = [x + width - 2, y + height / 2];
    await page.mouse.move(end, middle);
    await page.mouse.down();
    // Even runs pull the end 6 pixels to the left and odd ones 6 to the right, so the clip does
    // not shrink further with every run.
    await page.mouse.move(end + (run % 2 ? 6 : -6), middle, { steps: 4 });
    await page.waitForTimeout(100);
    await release();
    await page.mouse.up();
    await page.waitForTimeout(400);
    taken.push(...await release());
  }
  await page.keyboard.press('v');
  return spread(taken).median;
}

/** Cuts the first clip into frames and takes all of it back, again and again. */
const cutAndUndo = ({ page }: Program, rounds: number): Promise<void> => page.evaluate(async ([times, cuts]) => {
  const press = (key: string, code = key, ctrlKey = false) => {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, code, ctrlKey, bubbles: true, cancelable: true }));
  };
  const drawn = () => new Promise((frame) => { requestAnimationFrame(frame); });
  const atRest = () => new Promise((rest) => { setTimeout(rest, 500); });
  const clips = () => document.querySelectorAll('[data-kind="clip"]').length;
  const before = clips();
  for (let round = 0; round < times; round++) {
    press('Home');
    for (let at = 0; at < cuts; at++) {
      press('ArrowRight');
      press('k', 'KeyK', true);
      await drawn();
    }
    // Checked in the first round alone: cuts that did nothing would make the memory figure
    // worthless, while the later rounds go on without the wait.
    if (round === 0) await atRest();
    if (round === 0 && clips() < before + cuts) throw new Error(`${cuts} cuts made ${clips() - before} clips.`);
    for (let at = 0; at < cuts; at++) {
      press('z', 'KeyZ', true);
      await drawn();
    }
  }
  await atRest();
  // A clip too many or too few means that undo did not restore the film, and memory would then
  // count the change in the film too.
  if (clips() !== before) throw new Error(`${clips() - before} clips were left.`);
}, [rounds, CUTS] as const);

/** What a hand feels in the advanced editor, in an hour of 2,000 pictures and their sounds on 50 tracks. */
export async function advancedFigures(): Promise<(DocumentFigure | { name: string; megabytes: number; limit: number })[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const film = writeFilm(program);
    const opened = await openToDrawn(program, film, '[data-kind="clip"]');
    const { page } = program;
    await page.keyboard.press('Home');
    const cut = await pressToDrawn(page, 'Control+k', 'ArrowRight');
    for (let undone = 0; undone < 20; undone++) await page.keyboard.press('Control+z');
    const trim = await rippleTrims(program);
    await page.getByRole('radio', { name: 'Simple', exact: true }).click();
    await page.locator('[data-clip]').first().waitFor();
    const { toAdvanced, toSimple } = await editorSwitches(page);
    // cutAndUndo counts the elements whose data-kind is clip, so the advanced editor has to be
    // back and drawn before it starts.
    await page.getByRole('radio', { name: 'Advanced', exact: true }).click();
    await page.locator('[data-kind="clip"]').first().waitFor();
    // What the first ones leave is there for good.
    await cutAndUndo(program, 5);
    const held = await memoryOf(page);
    await cutAndUndo(program, ROUNDS);
    const gained = await memoryOf(page) - held;
    return [
      { name: 'open an hour on 50 tracks from the file manager', ms: opened, limit: 2000 },
      { name: 'cut a clip of it, from press to drawn', ms: cut, limit: 50 },
      { name: 'trim one with all that follows, from release to drawn', ms: trim, limit: 30 },
      { name: 'change from it to the simple editor', ms: toSimple, limit: 1000 },
      { name: 'and back to the advanced one', ms: toAdvanced, limit: 1000 },
      { name: 'memory gained by 2,000 edits and as many undos', megabytes: gained, limit: 100 },
    ];
  } finally {
    await program.close();
  }
}
