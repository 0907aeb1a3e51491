/*
 * Measures how fast the advanced timeline redraws under a hand, and how much memory scrolling
 * takes. It builds a large project in memory, writes it as text beside a video that FFmpeg makes,
 * and starts the program again with that project open. One session is then zoomed, scrolled,
 * dragged and scrolled to the end, in that order, so each part begins at the zoom and place the
 * last one left. Listeners on page events collect milliseconds, which are boiled down to a median
 * and a high value and returned next to their limits. The limits are not checked here.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { DocumentFigure } from '../renderer/bench/documentFigures';
import { toText } from '../renderer/model/saving/projectText';
import { testItem } from '../renderer/model/simple/testFilm';
import { createClip } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import { createProject } from '../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../src/core/model/sequence';
import { drawnTimes, spread } from './drawnTimes';
import { memoryOf } from './pageMemory';
import { startProgram } from './program';

/**
 * Counted for each kind: 25 picture tracks and 25 sound tracks, so 25 * 80 gives 2,000 clips of a
 * kind.
 */
const TRACKS = 25;
/**
 * 80 clips of 1,125 frames fill 90,000 frames, which is 3,600 seconds at 25 frames a second.
 */
const CLIPS = 80;
/** Frames of each clip: each track is an hour long. */
const LENGTH = 1125;
/**
 * Shared out over the drags below, 60 / 5 = 12 movements each. Keep it a multiple of EDITS, or the
 * loop rounds up and a drag gets one movement more than its share.
 */
const STEPS = 60;
const EDITS = 5;
/** Milliseconds between two movements of the hand. */
const PAUSE = 30;

/** An hour on 50 tracks, half of them for pictures, with 2,000 clips of each kind, linked in pairs. */
function hourOnTracks(file: string): Project {
  // The take is 2,250 frames long, the 90 seconds at 25 frames a second that FFmpeg renders below.
  // Change one and the other has to follow.
  const project = createProject('An hour');
  const sequence = createSequence('Cut', defaultSequenceSettings(), TRACKS, TRACKS);
  const item = testItem(project, 'take', { length: 2 * LENGTH, width: 320 });
  item.media!.path = file;
  // The number starts again at 0 for the sound tracks. Picture track 3 and sound track 3 therefore
  // give their clips the same link ids, and that makes the pairs.
  for (const [number, track] of [...sequence.videoTracks.entries(), ...sequence.audioTracks.entries()]) {
    // In points differ from clip to clip but stay below 1,125, so the last frame used is at most
    // 1,124 + 1,125 = 2,249 and no clip runs out of its source.
    track.clips = Array.from({ length: CLIPS }, (_, at) => createClip({
      kind: track.kind, itemId: item.id, name: `Take ${number + 1}.${at + 1}`, start: at * LENGTH, duration: LENGTH, inPoint: (at * 37 + number * 11) % LENGTH,
      sourceDuration: 2 * LENGTH, linkId: `${number} ${at}`,
    }));
  }
  project.sequences[sequence.id] = sequence;
  Object.assign(project, { activeSequenceId: sequence.id, movri: { mode: 'advanced', advancedEdited: true } });
  return project;
}

/** How long the advanced editor's timeline takes to draw what a hand does, on 50 full tracks. */
export async function timelineFigures(): Promise<(DocumentFigure | { name: string; megabytes: number; limit: number })[]> {
  // Started once without a film, because the files have to go into the folder that this start
  // provides.
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const take = path.join(program.folder, 'take.mp4');
    const film = path.join(program.folder, 'An hour.corvel');
    execFileSync('ffmpeg', [
      '-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=90', '-f', 'lavfi', '-i', 'sine=d=90', '-pix_fmt', 'yuv420p', '-preset', 'ultrafast', take,
    ]);
    writeFileSync(film, toText(hourOnTracks(take), '1.0.0'));
    await program.startAgain([film]);
    const { page } = program;
    await page.locator('[data-kind="clip"]').first().waitFor();
    const { x, y } = (await page.locator('.tracks-lanes').boundingBox())!;
    const { mouse, keyboard } = page;
    // Steps run one after the other, each followed by the pause, so the events arrive at the pace
    // of a hand and not in one burst.
    const repeat = async (times: number, step: (at: number) => Promise<void>) => {
      for (let at = 0; at < times; at++) {
        await step(at);
        await page.waitForTimeout(PAUSE);
      }
    };
    const wheel = await drawnTimes(page, 'wheel', 'heard');
    await mouse.move(x + 600, y + 90);
    await keyboard.down('Control');
    await repeat(20, () => mouse.wheel(0, 100));
    // Until the pictures are there.
    await page.waitForTimeout(15_000);
    // The result is dropped on purpose: the turns that zoomed in before the pictures were there
    // must not count as zooming.
    await wheel();
    // Turns go out and back in pairs. After an even number of them the zoom is where it was, and
    // the scrolling below starts from the same view.
    await repeat(STEPS, (at) => mouse.wheel(0, at % 2 ? 100 : -100));
    const zooming = spread(await wheel());
    await keyboard.up('Control');
    await repeat(STEPS, () => mouse.wheel(0, 20));
    const scrolling = spread(await wheel());

    const move = await drawnTimes(page, 'pointermove', 'heard');
    const release = await drawnTimes(page, 'pointerup', 'heard');
    const steps: number[] = [];
    const edits: number[] = [];
    for (let edit = 0; edit < EDITS; edit++) {
      await mouse.move(x + 610, y + 90);
      await mouse.down();
      // Five movements of one pixel get the drag going. Their times are taken out by the call
      // after them, so the figure covers a drag that is already under way.
      await repeat(5, (at) => mouse.move(x + 610 + at, y + 90));
      await move();
      await repeat(STEPS / EDITS, (at) => mouse.move(x + 620 + 5 * at, y + 90));
      steps.push(...await move());
      // Empties the list right before the button goes up, so that what is read half a second later
      // belongs to this release.
      await release();
      await mouse.up();
      await page.waitForTimeout(500);
      edits.push(...await release());
      // Puts the clip back, so that the next round finds it under the same point and edits the
      // same film.
      await keyboard.press('Control+z');
      await page.waitForTimeout(500);
    }
    const dragging = spread(steps);

    await keyboard.press('\\');
    await page.waitForTimeout(3000);
    // Read after three quiet seconds, as the level from which the gain is counted. The result is a
    // difference and can be below zero.
    const held = await memoryOf(page);
    await keyboard.down('Control');
    await repeat(12, () => mouse.wheel(0, -100));
    await keyboard.up('Control');
    // 80 turns with a quarter of a second after each, about 20 seconds in all, which leaves time
    // for pictures to load along the way.
    for (let at = 0; at < 80; at++) {
      await mouse.wheel(0, 150);
      await page.waitForTimeout(250);
    }
    const gained = await memoryOf(page) - held;
    return [
      { name: 'scroll along 50 full tracks', ms: scrolling.median, limit: 16 },
      { name: 'the same, 95 of 100 times', ms: scrolling.most, limit: 16 },
      { name: 'zoom 50 full tracks', ms: zooming.median, limit: 16 },
      { name: 'a step of a drag on 50 full tracks', ms: dragging.median, limit: 16 },
      { name: 'an edit on 50 full tracks, from its release', ms: spread(edits).median, limit: 50 },
      { name: 'memory gained by scrolling through the whole hour', megabytes: gained, limit: 100 },
    ];
  } finally {
    // Runs after a failed step as well, so a broken measurement leaves no program behind.
    await program.close();
  }
}
