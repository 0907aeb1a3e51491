/*
 * Measures how long the picture takes to follow typing in a caption, typing in a title and
 * dragging that title, in a project long enough to slow down careless code. The project is built
 * in memory, saved as text in the program's folder and opened by a second start. The three
 * measurements share one page and run in a fixed order: caption, drag, title. Each comes back in
 * milliseconds beside its limit, and comparing them is left to the caller.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { addCaptionTrack } from '../renderer/advanced/interchange/captions/captionTrack';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { placeTitle } from '../renderer/model/titles/placeTitle';
import { graphicFromTemplate, graphicTemplateById } from '../renderer/model/titles/templates';
import { drawnTimes, spread } from './drawnTimes';
import { startProgram } from './program';
import { stepToShown } from './stepToShown';

/**
 * Both fill the same stretch: 2,000 clips of 45 frames and 3,000 captions of 30 frames each make
 * 90,000 frames. Change one count and the clips and captions no longer end together.
 */
const [CLIPS, CUES] = [2000, 3000];
/** Milliseconds of two display frames. */
const TWO_FRAMES = 33;

function longFilm(): string {
  // Clips touch without gaps: the first covers 0 to 45, the next 45 to 90.
  const context = testTimeline({ V1: Array.from({ length: CLIPS }, (_, i) => testClip(i * 45, i * 45 + 45, { itemId: 'matte' })), V2: [] });
  addTestItem(context, { id: 'matte', kind: 'color-matte', color: '#30506a' });
  const cues = Array.from({ length: CUES }, (_, i) => ({ id: `cue ${i}`, start: i * 30, duration: 30, text: 'From now on we walk.' }));
  addCaptionTrack(context.project, context.sequence, { cues });
  placeTitle(context, graphicFromTemplate(graphicTemplateById('title-centered')!, 1920, 1080));
  return toText({ ...context.project, movri: { mode: 'advanced' } }, '1.0.0');
}

/** Milliseconds after which all but a few movements of a dragged title are drawn. */
async function dragged(page: Page): Promise<number> {
  // Needs the drawing area to be on the page already, since a missing box would fail on the next
  // use.
  const { x, y, width, height } = (await page.locator('.drawing-area').boundingBox())!;
  // The press has to land on the title, which the template places near the middle of the picture.
  // Beside it nothing would be dragged.
  await page.mouse.move(x + width / 2, y + height * 0.46);
  await page.mouse.down();
  // Listening begins after the press, so the way to the title is not counted.
  const take = await drawnTimes(page, 'pointermove', 'heard');
  for (let i = 0; i < 90; i++) {
    // Each movement is 1/300 of the width, so the last one ends at 0.5 + 89 / 300, about 0.8,
    // still inside the area.
    await page.mouse.move(x + width * (0.5 + i / 300), y + height * 0.46);
    // Shorter than a frame at 60 hertz, so several movements can fall into one frame, as with a
    // quick hand.
    await page.waitForTimeout(12);
  }
  await page.mouse.up();
  return spread(await take()).most;
}

/** How quickly titles and captions follow the hand in a long film. */
export async function titlesFigures(): Promise<{ name: string; ms: number; limit: number }[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const film = path.join(program.folder, 'Long.corvel');
    writeFileSync(film, longFilm());
    const { page } = program;
    await program.startAgain([film]);
    // Opens the panel that has the text boxes for captions and titles; without it the steps below
    // find nothing to type in.
    await page.getByText('Captions and Graphics').first().click();
    const caption = await stepToShown(page.getByRole('textbox', { name: 'Caption text' }).first(), ['From now on', 'We walk']);
    const drag = await dragged(page);
    // Comes after the drag, which has already pressed on the title.
    const title = await stepToShown(page.getByRole('textbox', { name: 'Text', exact: true }), ['MOUNTAINS', 'SEA']);
    return [
      { name: `a letter in one of ${CUES} captions, to the monitor`, ms: caption, limit: TWO_FRAMES },
      { name: `a letter in a title over ${CLIPS} clips, to the monitor`, ms: title, limit: TWO_FRAMES },
      { name: 'a title that is dragged over the picture, to the next frame', ms: drag, limit: TWO_FRAMES / 2 },
    ];
  } finally {
    // Closes the program even when a measurement throws.
    await program.close();
  }
}
