/*
 * Checks that exports keep colours and loudness, by decoding both the source and the exported film
 * with FFmpeg and comparing numbers. `beforeAll` makes one clip of colour bars and a tone, builds
 * a project of it with the model's own functions, and saves that once for each editor. Each test
 * case opens its copy, exports it by that editor's dialog and hands the film to the same checks.
 * `barsAt` reads the picture and `levelAt` the sound.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { probeMedia } from '../packages/app-core/media/probe';
import { newEffect } from '../renderer/model/effects/effects';
import { setOwnFades } from '../renderer/model/effects/fades';
import { toText } from '../renderer/model/saving/projectText';
import { addItem } from '../renderer/model/simple/addItem';
import { linked } from '../renderer/model/simple/clips';
import { mainTrack, seqOf } from '../renderer/model/simple/lanes';
import { newProject } from '../renderer/model/simple/project';
import { setTransition } from '../renderer/model/simple/transitions';
import { addTestItem } from '../renderer/model/timeline/testTimeline';
import { rational } from '../src/core/time/rational';
import { exportedFilm } from './exportedFilm';
import { closePrograms, startProgram, until } from './program';

/** Films have the colours and the levels of their files, as FFmpeg reads both. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-fidelity-'));
const at = (name: string) => path.join(home, name);
const [WIDTH, HEIGHT] = [640, 360];
/** Of each clip, and of the first one's fade. */
const [SECONDS, FADE] = [2, 1];
/** Of 255, by which encoding a small file changes colours while something moves. */
const LOSS = 3;

/** Colour bars under a steady tone: as they are, behind a wipe, and mirrored by an effect. */
beforeAll(async () => {
  mkdirSync(at('Videos'));
  // The bars are generated as RGB. Matrix and range are named here and again in the file's tags,
  // so that what is stored and what players are told agree.
  const stored = 'out_color_matrix=bt709:out_range=tv:flags=accurate_rnd+full_chroma_int';
  execFileSync('ffmpeg', [
    '-v', 'error', '-f', 'lavfi', '-i', `smptehdbars=s=${WIDTH}x${HEIGHT}:r=30:d=${SECONDS},format=gbrp`, '-f', 'lavfi', '-i', `sine=f=997:r=48000:d=${SECONDS}`,
    '-vf', `scale=${stored},format=yuv420p`, '-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv',
    '-c:v', 'libx264', '-crf', '10', '-preset', 'veryfast', '-c:a', 'aac', '-ac', '2', at('bars.mp4'),
  ]);
  const project = newProject('Bars', '16:9');
  const sequence = seqOf(project);
  // The same size as the clip, so the bars needn't be scaled to fit the frame.
  Object.assign(sequence.settings, { frameWidth: WIDTH, frameHeight: HEIGHT });
  const item = addTestItem({ project, sequence }, { id: 'bars', media: await probeMedia(at('bars.mp4')), frameRate: rational(30) });
  // Three clips of 2 seconds in a row: cuts at 2 and 4, the end at 6.
  for (let i = 0; i < 3; i++) addItem(project, item);
  const [first, second, third] = mainTrack(sequence).clips;
  // Both sides of the wipe show the same bars, so the expected colours hold even while it runs.
  setTransition(project, second!.start, 'wipe', 1);
  third!.effects.push(newEffect('horizontal-flip'));
  setOwnFades(sequence, linked(sequence, first!)[0]!, { fadeIn: FADE, fadeOut: 0 });
  // Only the mode differs between the two files, which is why both editors can be held to the same
  // numbers.
  for (const mode of ['simple', 'advanced'] as const) writeFileSync(at(`${mode}.corvel`), toText({ ...project, movri: { ...project.movri, mode } }, '1.0.0'));
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/** Red, green and blue of the seven bars at a second, from the left. */
function barsAt(file: string, seconds: number): number[][] {
  // Scaled to the source's size first, since an export may have another one and the pixels below
  // are counted in 640 by 360.
  const decoded = `scale=${WIDTH}:${HEIGHT}:in_color_matrix=bt709:flags=accurate_rnd+full_chroma_int,format=rgb24`;
  const pixels = execFileSync('ffmpeg', ['-v', 'error', '-ss', String(seconds), '-i', file, '-frames:v', '1', '-vf', decoded, '-f', 'rawvideo', '-'], { maxBuffer: 2 ** 24 });
  return Array.from({ length: 7 }, (_, bar) => {
    // `WIDTH * HEIGHT / 4` is the start of row 90, a quarter down. The seven bars fill the middle
    // three quarters of the width, and the middle of each is taken: column 114 for the first, 320
    // for the fourth, 526 for the last.
    const pixel = WIDTH * HEIGHT / 4 + Math.round(WIDTH * (1 / 8 + (bar + 0.5) / 7 * 3 / 4));
    return [...pixels.subarray(3 * pixel, 3 * pixel + 3)];
  });
}

/** dB of a tenth of a second. */
function levelAt(file: string, seconds: number): number {
  // From 0.05 seconds before to 0.05 after, mixed to one channel of 32-bit floats, hence the 4
  // bytes per sample below.
  const samples = execFileSync('ffmpeg', ['-v', 'error', '-i', file, '-af', `atrim=${seconds - 0.05}:${seconds + 0.05}`, '-ac', '1', '-f', 'f32le', '-']);
  const values = Array.from({ length: samples.length / 4 }, (_, i) => samples.readFloatLE(4 * i));
  // The mean of the squares is a power, so 10 times the logarithm gives decibels. Full silence
  // gives minus infinity.
  return 10 * Math.log10(values.reduce((sum, value) => sum + value ** 2, 0) / values.length);
}

/**
 * Takes the file's appearance under its final name as the sign that it is complete, since the film
 * is decoded right after.
 */
async function fromAdvancedEditor(): Promise<string> {
  const { page } = await startProgram({ settings: { onboardingDone: true }, args: [at('advanced.corvel')], env: { HOME: home } });
  await page.locator('.advanced-project').waitFor();
  await page.keyboard.press('Control+m');
  await page.getByRole('textbox', { name: 'Output' }).fill(at('Videos/advanced.mp4'));
  await page.getByRole('button', { name: 'Queue', exact: true }).click();
  await until(() => readdirSync(at('Videos')).includes('advanced.mp4'), 'the film', 120_000);
  return at('Videos/advanced.mp4');
}

test.each([
  ['simple', () => exportedFilm(home, at('simple.corvel'), 'simple')], ['advanced', fromAdvancedEditor],
] as const)('a film of the %s editor has the colours of its files, and fades evenly in loudness', async (_, exported) => {
  const film = await exported();
  // Expected colours are read from the source file as encoded, not from the bars' nominal values,
  // so its own encoding loss doesn't count against the export.
  const bars = barsAt(at('bars.mp4'), 0.5);
  const mirrored = bars.toReversed();
  // At 0.5, 1.8, 3.5 and 5 seconds: two moments in the first clip, one in the second, and one in
  // the third, which is flipped.
  const wrong = ([[0.5, bars], [SECONDS - 0.2, bars], [2 * SECONDS - 0.5, bars], [2 * SECONDS + 1, mirrored]] as const).flatMap(([seconds, expected]) =>
    barsAt(film, seconds).flatMap((color, bar) => {
      const own = expected[bar]!;
      // One channel is enough: 184 in place of 180 is 4 off and reported, 183 is not.
      return color.some((value, k) => Math.abs(value - own[k]!) > LOSS) ? [`${seconds} s: ${color.join()} in place of ${own.join()}`] : [];
    }));
  expect(wrong).toEqual([]);
  // At 1.2 seconds, when the fade of one second is over.
  const steady = levelAt(film, FADE + 0.2);
  const missing = [0.25, 0.5, 0.75].map((share) => steady - levelAt(film, share * FADE));
  // A fade that is even in amplitude has a quarter of it after a quarter of the time, and 20 ·
  // log10(0.25) is -12 dB; half gives -6, three quarters -2.5. Each may be off by less than half a
  // decibel.
  for (const [i, expected] of [12, 6, 2.5].entries()) expect(missing[i]).toBeCloseTo(expected, 0);
}, 240_000);
