/*
 * Checks that the program monitor draws the right frame of a video with the right colours, for a
 * wide, a 4:3 and an upright picture. For each size it makes a test video and a project that uses
 * it, opens the project, steps a few frames on and takes the picture out of the canvas. FFmpeg
 * then compares that picture with the same frame of the video.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { testItem } from '../renderer/model/simple/testFilm';
import { createClip } from '../src/core/model/clip';
import { createProject } from '../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../src/core/model/sequence';
import { rational } from '../src/core/time/rational';
import { closePrograms, startProgram } from './program';

/** The program monitor shows what FFmpeg finds in a file. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-monitors-'));
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const SIZES = [[640, 360], [640, 480], [360, 640]] as const;
/**
 * The clip leaves out the first 20 of the video's 50 frames, so it is 30 long, and a wrong
 * starting point shows up as a wrong picture.
 */
const [FRAMES, FIRST] = [50, 20];

/**
 * The names are easily confused: film is the video, file the project that refers to it.
 */
function makeFilm(width: number, height: number): { film: string; file: string } {
  const [film, file] = ['mp4', 'corvel'].map((ending) => path.join(home, `${width}x${height}.${ending}`)) as [string, string];
  // The picture is converted with the bt709 matrix and the stream is marked accordingly, so that a
  // reader needn't guess its colours. The low crf keeps compression from lowering the likeness.
  execFileSync('ffmpeg', [
    '-v', 'error', '-f', 'lavfi', '-i', `testsrc2=s=${width}x${height}:r=25:d=${FRAMES / 25}`, '-vf', 'scale=out_color_matrix=bt709', '-pix_fmt', 'yuv420p',
    '-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-crf', '10', film,
  ]);
  const project = createProject('Picture');
  const sequence = createSequence('Cut', { ...defaultSequenceSettings(), frameWidth: width, frameHeight: height, timebase: rational(25) }, 1, 1);
  const item = testItem(project, 'take', { length: FRAMES, width });
  item.media!.path = film;
  Object.assign(item.media!.video!, { width, height, frameRate: rational(25) });
  sequence.videoTracks[0]!.clips = [createClip({ kind: 'video', itemId: item.id, name: 'take', duration: FRAMES - FIRST, inPoint: FIRST, sourceDuration: FRAMES })];
  project.sequences[sequence.id] = sequence;
  Object.assign(project, { activeSequenceId: sequence.id, movri: { mode: 'advanced', advancedEdited: true } });
  writeFileSync(file, toText(project, '1.0.0'));
  return { film, file };
}

test('the program monitor shows the very picture of a file, in every shape', async () => {
  const program = await startProgram({ settings: { onboardingDone: true } });
  for (const [width, height] of SIZES) {
    const { film, file } = makeFilm(width, height);
    await program.startAgain([file]);
    const picture = program.page.locator('canvas.monitor-picture').last();
    // A monitor draws no more pixels than it shows.
    await program.page.getByLabel('Zoom level').last().selectOption('400%');
    await expect.poll(() => picture.evaluate((canvas: HTMLCanvasElement) => canvas.width), { timeout: 20_000 }).toBe(width);
    for (let step = 0; step < 3; step++) await program.page.keyboard.press('ArrowRight');
    const drawn = path.join(home, 'drawn.png');
    // Polled, as a step may be drawn some time after its key. Each try reads the canvas anew and
    // overwrites the same PNG.
    const likeness = async () => {
      const [url, size] = await picture.evaluate((canvas: HTMLCanvasElement) => [canvas.toDataURL(), `${canvas.width}:${canvas.height}`] as const);
      writeFileSync(drawn, Buffer.from(url.split(',')[1]!, 'base64'));
      // As in the film: without a graphics card, the browser's own way to RGB takes a little of a full blue.
      const compare = `[0]scale=out_color_matrix=bt709,format=yuv420p[shown];[1]select=eq(n\\,${FIRST + 3}),scale=${size}[film];[shown][film]ssim`;
      // FFmpeg reports the likeness on its error output, hence the redirection. The paths and the
      // filter go in as arguments and need no quoting of their own. The frame compared is 20 + 3 =
      // 23, counted from 0.
      const said = execFileSync('bash', ['-c', 'ffmpeg -hide_banner -i "$0" -i "$1" -lavfi "$2" -frames:v 1 -f null - 2>&1', drawn, film, compare]).toString();
      // Without a figure in the report this is NaN, which is not above 0.98, so the poll goes on.
      return Number(/All:([\d.]+)/.exec(said)?.[1]);
    };
    await expect.poll(likeness, { timeout: 15_000 }).toBeGreaterThan(0.98);
  }
});
