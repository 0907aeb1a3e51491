/*
 * Edits clips with real mouse and key events and judges the result by the saved sequence, not by
 * what the page shows. Before each test the program starts, gets a project file of four linked
 * pairs in its own folder, and starts again with it. Helpers turn a frame and a track into a point
 * on the page, drag between two points, and reduce sequences to what can be compared. The tests
 * share the running program and file through two variables that are set anew each time.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import type { Clip } from '../src/core/model/clip';
import { createClip, defaultClipSpeed } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import type { Sequence, Track } from '../src/core/model/sequence';
import type { Program } from './program';
import { closePrograms, startProgram } from './program';
import { savedSequence, takeFilm } from './takeFilm';

/** Clips are edited by hand on the tracks of the advanced editor, and the film is read from its file after every step. */

/** Pictures with their sounds, one after the other: as recorded, backwards, at half and at one and a half speed. */
const SPEEDS = [[1, false], [1, true], [0.5, false], [1.5, true]] as const;
/**
 * Frames of each clip on the track. Starts are multiples of it, so clip 2 covers 200 to 300.
 */
const LENGTH = 100;

/**
 * The in point of 300 in a source of 1,000 frames leaves material on both sides, so trims, slips
 * and rolls have room. At one and a half speed 100 frames on the track use 150 of the source.
 */
function film(): Project {
  const { project, sequence } = takeFilm('Tracks', 3);
  for (const [at, [rate, reverse]] of SPEEDS.entries()) {
    // Picture and sound get the same link id, and apart from that the same values except for their
    // id and kind. The check below relies on their being equal from the start.
    for (const track of [sequence.videoTracks[0]!, sequence.audioTracks[0]!]) {
      track.clips.push(createClip({
        id: `${track.kind} ${at}`, name: `Take ${at}`, itemId: 'take', kind: track.kind, start: at * LENGTH, duration: LENGTH, inPoint: 300, sourceDuration: 1000,
        linkId: `link ${at}`, speed: { ...defaultClipSpeed(), rate, reverse },
      }));
    }
  }
  // Far behind the last clip, which ends at 400, and away from the frames at which the tests press
  // or let go.
  sequence.playhead = 1500;
  return project;
}

let program: Program;
let file: string;

const saved = () => savedSequence(program.page, file);

/**
 * Picture tracks come first, then sound tracks. The lists of counts in the razor test depend on
 * this order.
 */
const tracksOf = ({ videoTracks, audioTracks }: Sequence) => [...videoTracks, ...audioTracks];
/**
 * Leaves out ids, names and kinds, in which a picture and its sound differ. A missing fraction
 * counts as 0, so leaving it out and writing 0 are equal.
 */
const shape = ({ start, duration, inPoint, inFraction = 0, speed }: Clip) => ({ start, duration, inPoint, inFraction, speed });
/**
 * The start is part of the key because pieces of a cut clip may share a link id: "link 1 100" and
 * "link 1 150" stay apart.
 */
const byLink = ({ clips }: Track) => Object.fromEntries(clips.map((clip) => [`${clip.linkId} ${clip.start}`, shape(clip)]));
/**
 * Compares clips and transitions alone, so a playhead or a setting that changed on the way does
 * not count as an edit.
 */
const clipsOf = (sequence: Sequence) => tracksOf(sequence).map(({ clips, transitions }) => ({ clips, transitions }));

/** Whether the film is whole: clips in order without overlaps, and each sound like its picture. */
function check(sequence: Sequence): void {
  for (const { clips } of tracksOf(sequence)) {
    // Gaps are fine, overlaps are not: after a clip from 100 to 200 the next may start at 200 or
    // later.
    for (const [at, clip] of clips.entries()) if (at > 0) expect(clip.start).toBeGreaterThanOrEqual(clips[at - 1]!.start + clips[at - 1]!.duration);
  }
  // Tracks are compared by their place, V1 with A1 and V2 with A2. A picture moved to V2 therefore
  // passes only if its sound went to A2 at the same start.
  expect(sequence.audioTracks.map(byLink)).toEqual(sequence.videoTracks.map(byLink));
}

beforeEach(async () => {
  // The first start provides the folder for the file, the second opens it. A fresh file for each
  // test keeps edits from leaking into the next.
  program = await startProgram({ settings: { onboardingDone: true } });
  file = path.join(program.folder, 'Tracks.corvel');
  writeFileSync(file, toText(film(), '1.0.0'));
  await program.startAgain([file]);
  await program.page.locator('[data-kind="clip"]').first().waitFor();
});
afterEach(closePrograms);

/** A point of the page at a frame, in a track's row; the film is shown at two frames for each pixel. */
async function at(frame: number, track = 'V1'): Promise<[x: number, y: number]> {
  const [lanes, row] = await Promise.all([program.page.locator('.tracks-lanes').boundingBox(), program.page.getByRole('group', { name: track, exact: true }).boundingBox()]);
  // Frame 150 is 75 pixels from the left edge of the lanes. This holds while the timeline is
  // neither zoomed nor scrolled, and the tests do neither.
  return [lanes!.x + frame / 2, row!.y + row!.height / 2];
}

async function drag(from: readonly [number, number], to: readonly [number, number], beforeRelease?: () => Promise<void>): Promise<void> {
  const { mouse } = program.page;
  await mouse.move(...from);
  await mouse.down();
  // Starts with five pixels sideways in the direction of the target, still on the row of the
  // press, so a drag is recognised before the pointer changes track.
  await mouse.move(from[0] + Math.sign(to[0] - from[0]) * 5, from[1], { steps: 2 });
  await mouse.move(...to, { steps: 4 });
  // Called while the button is still down and the pointer is at its target, the moment at which
  // Escape has to cancel.
  await beforeRelease?.();
  await mouse.up();
}

/** What each tool does to the clip that begins at a frame, by the frames at which it is pressed and let go. */
const DRAGS = [
  { tool: 'v', what: 'moves', press: 50, release: 90, to: 'V1' },
  { tool: 'v', what: 'moves to another track', press: 50, release: 80, to: 'V2' },
  { tool: 'v', what: 'trims the head of', press: 4, release: 40, to: 'V1' },
  { tool: 'v', what: 'trims the tail of', press: 96, release: 60, to: 'V1' },
  { tool: 'b', what: 'ripples', press: 96, release: 60, to: 'V1' },
  { tool: 'n', what: 'rolls', press: 96, release: 70, to: 'V1' },
  { tool: 'r', what: 'stretches', press: 60, release: 30, to: 'V1' },
  { tool: 'y', what: 'slips', press: 50, release: 90, to: 'V1' },
  { tool: 'u', what: 'slides', press: 50, release: 70, to: 'V1' },
];

test('every tool edits linked, reversed and sped-up clips in step, Escape puts everything back, and so does undo', async () => {
  const { page } = program;
  const before = await saved();
  check(before);
  for (const { tool, what, press, release, to } of DRAGS) {
    // The backwards clip and the one at half speed. Both have a neighbour on either side, which
    // rolling and sliding need.
    for (const clip of [1, 2]) {
      await page.keyboard.press(tool);
      // Trimming the tail of clip 1 presses at frame 196 and lets go at 160. The points are worked
      // out before the drag, on tracks that are back in their first state.
      const [from, until] = [await at(clip * LENGTH + press), await at(clip * LENGTH + release, to)];
      await drag(from, until, () => page.keyboard.press('Escape'));
      expect(clipsOf(await saved()), `Escape while a hand ${what} clip ${clip}`).toEqual(clipsOf(before));
      await drag(from, until);
      const after = await saved();
      // Without this a drag that does nothing would pass, since an untouched film is whole and
      // undoing nothing leaves it alone.
      expect(clipsOf(after), `a hand ${what} clip ${clip}`).not.toEqual(clipsOf(before));
      check(after);
      // One undo has to bring back picture, sound and neighbours together. It also gives the next
      // round the film it expects.
      await page.keyboard.press('Control+z');
      expect(clipsOf(await saved()), `undone: a hand ${what} clip ${clip}`).toEqual(clipsOf(before));
    }
  }
});

test('the razor cuts one track, or all with Shift', async () => {
  const { keyboard, mouse } = program.page;
  const pieces = async () => tracksOf(await saved()).map(({ clips }) => clips.length);
  await keyboard.press('c');
  await mouse.click(...await at(150));
  // Frame 150 is inside clip 1. V1 goes from four clips to five while its sound on A1 stays at
  // four, so the plain razor ignores links.
  expect(await pieces()).toEqual([5, 0, 0, 4, 0, 0]);
  await keyboard.down('Shift');
  await mouse.click(...await at(250));
  await keyboard.up('Shift');
  // Frame 250 is inside clip 2, and with Shift both V1 and A1 gain a piece. Empty tracks stay
  // empty.
  expect(await pieces()).toEqual([6, 0, 0, 5, 0, 0]);
});

test('an item from the Project panel lands where it is let go, with its sound, and snaps', async () => {
  const { page } = program;
  const row = (await page.getByText('Take', { exact: true }).first().boundingBox())!;
  // Lets go at frame 410 on V2, from where the item has to snap back to 400.
  await drag([row.x + 5, row.y + 5], await at(5 * LENGTH - 90, 'V2'));
  const { videoTracks, audioTracks } = await saved();
  // The end of the last clip is 10 frames away: five pixels.
  expect(videoTracks[1]!.clips.map(({ start, duration }) => [start, duration])).toEqual([[4 * LENGTH, 1000]]);
  // The sound goes to A1, behind the four clips there, although the picture is on V2. Both must
  // carry the same link id.
  expect(audioTracks[0]!.clips.at(-1)).toMatchObject({ start: 4 * LENGTH, duration: 1000, linkId: videoTracks[1]!.clips[0]!.linkId });
});

test('an effect from the Effects panel lands on the clip under the pointer', async () => {
  const { page } = program;
  await page.getByRole('region', { name: 'Project' }).getByRole('tab', { name: 'Effects', exact: true }).click();
  await page.getByRole('searchbox').last().fill('Gaussian Blur');
  const entry = (await page.getByText('Gaussian Blur', { exact: true }).first().boundingBox())!;
  await drag([entry.x + 5, entry.y + 5], await at(LENGTH + 50));
  // Frame 150 belongs to clip 1, so the second list alone holds the effect and the other three
  // clips stay as they were.
  expect((await saved()).videoTracks[0]!.clips.map(({ effects }) => effects.map(({ effectId }) => effectId))).toEqual([[], ['gaussian-blur'], [], []]);
});
