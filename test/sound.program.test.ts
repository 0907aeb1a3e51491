import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { probeMedia } from '../packages/app-core/media/probe';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { rational } from '../src/core/time/rational';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** What a person does with a film's sound is what FFmpeg finds in its export. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-sound-'));
const at = (name: string) => path.join(home, name);

/** Seconds. */
const [LENGTH, TALK] = [16, [4, 8]] as const;
const SOUNDS = {
  // Quiet, under loud music: whoever measured both together would make it quieter still.
  talk: 'anoisesrc=c=pink:a=0.01:d=16,aformat=channel_layouts=stereo',
  song: 'aevalsrc=0.3*sin(2*PI*220*t)|0.3*sin(2*PI*220*t):s=48000:d=16',
  crowd: 'aevalsrc=0.1*sin(2*PI*300*t)|0.1*sin(2*PI*450*t):s=48000:d=16',
};

beforeAll(async () => {
  const sound = (itemId: string, from: number, to: number) =>
    testClip(from * 25, to * 25, { id: itemId, itemId, name: `${itemId}.wav`, kind: 'audio', sourceDuration: LENGTH * 25 });
  const context = testTimeline({ V1: [], A1: [sound('talk', ...TALK)], A2: [sound('song', 0, LENGTH)], A3: [sound('crowd', 0, LENGTH)] });
  for (const [id, source] of Object.entries(SOUNDS)) {
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, at(`${id}.wav`)]);
    addTestItem(context, { id, media: await probeMedia(at(`${id}.wav`)), frameRate: rational(25) });
  }
  writeFileSync(at('Film.corvel'), toText({ ...context.project, movri: { mode: 'advanced' } }, '1.0.0'));
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

async function open(): Promise<Program> {
  const program = await startProgram({ settings: { onboardingDone: true }, args: [at('Film.corvel')], env: { HOME: home } });
  await program.page.getByText('Audio', { exact: true }).first().click();
  return program;
}

const button = ({ page }: Program, name: string) => page.getByRole('button', { name, exact: true });

/** Chooses a clip in the timeline and says what it is. */
async function describe(program: Program, clip: string, type: string): Promise<void> {
  await program.page.getByRole('button', { name: new RegExp(`^${clip}`) }).first().click();
  await button(program, type).click();
}

/** Lets a track be heard alone, or no longer. */
const solo = ({ page }: Program, track: string) => page.getByRole('group', { name: track, exact: true }).getByRole('button', { name: 'Solo' }).first().click();

/** Takes the cap of a fader that stands at 0 dB to another level. */
async function pullFader({ page }: Program, name: string, to: number): Promise<void> {
  const { x, y, width, height } = (await page.getByRole('slider', { name, exact: true }).boundingBox())!;
  const placeOf = (db: number) => y + 6 + (6 - db) / 66 * (height - 12);
  await page.mouse.move(x + width / 2, placeOf(0));
  await page.mouse.down();
  await page.mouse.move(x + width / 2, placeOf(to), { steps: 5 });
  await page.mouse.up();
}

async function exported({ page }: Program, name: string): Promise<string> {
  // A second try of the same test would be asked whether to replace it.
  rmSync(at(name), { force: true });
  await page.keyboard.press('Control+m');
  await page.getByRole('combobox', { name: 'Preset', exact: true }).last().selectOption({ label: 'WAV 48 kHz 24-bit' });
  await page.getByRole('textbox', { name: 'Output' }).fill(at(name));
  await page.getByRole('button', { name: 'Queue', exact: true }).click();
  await until(() => existsSync(at(name)), name, 60_000);
  await page.keyboard.press('Escape');
  return at(name);
}

/** What FFmpeg says of a file's sound behind a filter. */
function judged(file: string, filter: string, what: RegExp): number {
  const { stderr } = spawnSync('ffmpeg', ['-hide_banner', '-nostats', '-i', file, '-af', filter, '-f', 'null', '-'], { encoding: 'utf8' });
  return Number([...stderr.matchAll(what)].at(-1)?.[1]);
}
const loudness = (file: string) => judged(file, 'ebur128', /I:\s+(-?[\d.]+) LUFS/g);
/** dB, between two seconds. */
const level = (file: string, from: number, to: number, before = 'anull') => judged(file, `atrim=${from}:${to},${before},astats`, /RMS level dB: (-?[\d.]+|-inf)/g);

test('a quiet voice under loud music is brought to the level of broadcasts, once and twice', async () => {
  const program = await open();
  await describe(program, 'talk', 'Dialogue');
  await solo(program, 'A1');
  const match = async () => {
    await button(program, 'Auto-Match').click();
    await program.page.getByText(/^Auto-match:/).last().waitFor();
    await program.page.getByText(/^Auto-match:/).last().waitFor({ state: 'detached' });
  };
  const before = loudness(await exported(program, 'before.wav'));
  await match();
  const once = loudness(await exported(program, 'once.wav'));
  await match();
  const twice = loudness(await exported(program, 'twice.wav'));
  expect([before < -35, once, twice]).toEqual([true, expect.closeTo(-23, 0), expect.closeTo(-23, 0)]);
});

test('the meters find a film as loud as FFmpeg does, and mark a peak that is too high', async () => {
  const program = await open();
  const { page } = program;
  await button(program, 'Expand Loudness Radar').click();
  await button(program, 'Measure (ITU-R BS.1770)').click();
  const integrated = Number(/-?[\d.]+/.exec(await page.getByText(/^Integrated/).innerText())?.[0]);
  expect(integrated).toBeCloseTo(loudness(await exported(program, 'mix.wav')), 0);
  const peak = page.getByText(/^True peak/);
  expect(await peak.locator('svg').count()).toBe(0);
  const most = page.getByRole('spinbutton', { name: 'Maximum true peak' });
  await most.fill('-12');
  await most.press('Enter');
  await peak.locator('svg').waitFor();
});

test('each strip of the mixer shows its own track, and the master the mix', async () => {
  const program = await open();
  const { page } = program;
  const level = (strip: string) => page.getByRole('group', { name: strip, exact: true }).locator('.meter-bars > i').first().evaluate((bar: HTMLElement) => Number(bar.style.getPropertyValue('--fill')));
  await solo(program, 'A2');
  await page.keyboard.press('Space');
  // The song's 0.3 are -10.5 dB, on a scale of 60.
  await expect.poll(() => Promise.all(['A1', 'A2', 'A3', 'Master'].map(level))).toEqual([0, expect.closeTo(0.825, 2), 0, expect.closeTo(0.825, 2)]);
});

test('music makes room for speech, and a crowd loses its width', async () => {
  const program = await open();
  await describe(program, 'talk', 'Dialogue');
  await describe(program, 'song', 'Music');
  await button(program, 'Expand Ducking').click();
  await program.page.getByRole('checkbox', { name: 'Duck against' }).click();
  await solo(program, 'A2');
  const song = await exported(program, 'lowered.wav');
  const own = level(song, 0, 3);
  expect([level(song, 4.1, 7.9) - own, level(song, 9, 16) - own]).toEqual([expect.closeTo(-18, 1), expect.closeTo(0, 1)]);
  await program.page.getByRole('tab', { name: 'Audio Clip Mixer' }).click();
  await pullFader(program, 'A2 clip volume', -12);
  const quieter = await exported(program, 'quieter.wav');
  expect([level(quieter, 0, 3) - own, level(quieter, 4.1, 7.9) - own]).toEqual([expect.closeTo(-12, 0), expect.closeTo(-30, 0)]);
  await program.page.getByRole('tab', { name: 'Audio Track Mixer' }).click();
  await solo(program, 'A2');
  await solo(program, 'A3');
  await describe(program, 'crowd', 'Ambience');
  const difference = (file: string) => level(file, 1, 15, 'pan=mono|c0=0.5*c0-0.5*c1');
  const wide = difference(await exported(program, 'wide.wav'));
  const width = program.page.getByRole('spinbutton', { name: 'Width' });
  for (const [percent, change] of [[100, 0], [200, 6], [0, -Infinity]] as const) {
    await width.fill(String(percent));
    await width.press('Enter');
    const now = difference(await exported(program, `width ${percent}.wav`));
    expect(now - wide).toEqual(change === -Infinity ? expect.toSatisfy((db: number) => !(db > -60)) : expect.closeTo(change, 1));
  }
});

test('a fader that is moved while the film plays is in the film from then on', async () => {
  const program = await open();
  const { page } = program;
  await solo(program, 'A2');
  await page.getByRole('combobox', { name: 'A2 automation mode' }).selectOption({ label: 'Touch' });
  const fader = page.getByRole('slider', { name: 'A2 volume', exact: true });
  const { x, y, width, height } = (await fader.boundingBox())!;
  const placeOf = (db: number) => y + 6 + (6 - db) / 66 * (height - 12);
  const playhead = async () => Number(await page.getByRole('slider', { name: 'Playhead' }).getAttribute('aria-valuenow')) / 25;
  await page.keyboard.press('Home');
  await page.keyboard.press('Space');
  // The first second stays as it is.
  await until(async () => await playhead() > 1.2, 'the film to play');
  await page.mouse.move(x + width / 2, placeOf(0));
  await page.mouse.down();
  await page.mouse.move(x + width / 2, placeOf(-30), { steps: 10 });
  const lowered = await playhead();
  await page.waitForTimeout(3000);
  const raised = await playhead();
  await page.mouse.move(x + width / 2, placeOf(0), { steps: 10 });
  await page.waitForTimeout(1000);
  await page.mouse.up();
  await page.keyboard.press('Space');
  const song = await exported(program, 'ridden.wav');
  const own = level(song, 0, 1);
  expect([lowered > 1, raised - lowered > 2]).toEqual([true, true]);
  expect([level(song, lowered + 0.5, raised - 0.5) - own, level(song, 14, 16) - own]).toEqual([expect.closeTo(-30, 0), expect.closeTo(0, 0)]);
});
