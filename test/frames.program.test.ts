import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import type { ShapeId } from '../src/core/model/project';
import { addItem } from '../renderer/model/simple/addItem';
import { importMedia } from '../renderer/model/simple/media';
import { newProject, toText } from '../renderer/model/simple/project';
import { addText } from '../renderer/model/simple/titles/simpleText';
import { closePrograms, startProgram, until } from './program';

/**
 * Films whose frames carry their own number leave the program frame by frame in their places. Each film shows its numbers
 * as blocks in its upper half, the lowest bit on the left; after a second its lower half flashes and a beep sounds.
 */

const home = mkdtempSync(path.join(tmpdir(), 'movri-frames-'));
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const RATES = ['24', '25', '30000/1001', '30', '50', '60'];
const SECONDS = 2;
const FPS = 30;
const FRAMES = SECONDS * FPS;
const SOUND_RATE = 48_000;

const rateOf = (rate: string) => rate.split('/').map(Number).reduce((a, b) => a / b);
const run = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { maxBuffer: 2 ** 28 });

function makeFilm(rate: string, width: number, height: number): string {
  const file = path.join(home, `${rate.replace('/', '-')} ${width}x${height}.mp4`);
  const light = 'if(lt(Y,8), if(mod(floor(N/pow(2,floor(X/4))),2),235,16), if(between(T,0.999,1.099),235,16))';
  run(
    '-f', 'lavfi', '-i', `color=black:s=32x16:r=${rate}:d=${SECONDS},format=gray,geq=lum='${light}'`,
    '-f', 'lavfi', '-i', `aevalsrc='if(between(t,1,1.1),0.5*sin(2*PI*1000*t),0)':s=44100:d=${SECONDS}`,
    '-vf', `scale=${width}:${height}:flags=neighbor,setsar=1,format=yuv420p`,
    '-c:v', 'libx264', '-preset', 'veryfast', '-c:a', 'aac', file,
  );
  return file;
}

/** A project with a clip of each rate. Every other one has a title, so that its frames are drawn. */
async function makeProject(shape: ShapeId, width: number, height: number): Promise<string> {
  const files = RATES.map((rate) => makeFilm(rate, width, height));
  const project = newProject('Frames', shape);
  const facts = {
    duration: SECONDS, hasVideo: true, hasAudio: true, width, height, videoCodec: 'avc', audioCodec: 'aac', sampleRate: 44_100, channels: 1,
    decodable: true,
  };
  const { added } = await importMedia(project, files, {
    readFacts: async (file) => ({ ...facts, frameRate: rateOf(RATES[files.indexOf(file)]!) }),
    fingerprints: async () => [],
  });
  for (const [i, item] of added.entries()) {
    addItem(project, item);
    if (i % 2 === 1) addText(project, 'title-clean', i * FRAMES, FRAMES, '.');
  }
  const file = path.join(home, `${width}.movrivid`);
  writeFileSync(file, toText(project, '1.0.0'));
  return file;
}

async function exportSmall(project: string, name: string): Promise<string> {
  const program = await startProgram({ args: [project], env: { HOME: home }, settings: { onboardingDone: true } });
  const { page } = program;
  await until(async () => {
    await page.evaluate(() => window.dispatchEvent(new CustomEvent('vyk:export')));
    return page.getByText(`0:${RATES.length * SECONDS} long, about`).isVisible();
  }, 'the film');
  await page.getByRole('radio', { name: 'Small file' }).click();
  await page.getByLabel('File name').fill(name);
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  const list = path.join(program.userData, 'exports.json');
  const found = await until(() => {
    try {
      return (JSON.parse(readFileSync(list, 'utf8')) as { path: string }[])[0];
    } catch {
      return undefined;
    }
  }, 'the export', 150_000);
  return found.path;
}

/** What each frame shows: its number, and whether it flashes. */
function framesOf(file: string): { number: number; flashes: boolean }[] {
  const pixels = run('-i', file, '-vf', 'scale=8:2:flags=area,format=gray', '-fps_mode', 'passthrough', '-f', 'rawvideo', '-');
  return Array.from({ length: pixels.length / 16 }, (_, frame) => {
    const isLight = (at: number) => pixels[frame * 16 + at]! > 125;
    return {
      number: Array.from({ length: 8 }, (_bit, bit) => (isLight(bit) ? 1 << bit : 0)).reduce((sum, value) => sum + value),
      // A title may stand in the middle.
      flashes: isLight(8) && isLight(15),
    };
  });
}

function beepsOf(file: string): number[] {
  const samples = new Float32Array(new Uint8Array(run('-i', file, '-ac', '1', '-ar', String(SOUND_RATE), '-f', 'f32le', '-')).buffer);
  const isLoud = (at: number) => Math.abs(samples[at]!) > 0.05;
  const beeps: number[] = [];
  for (let i = 0; i < samples.length; i++) {
    if (!isLoud(i)) continue;
    beeps.push(i / SOUND_RATE);
    i += SOUND_RATE;
  }
  return beeps;
}

test.each<[string, ShapeId, number, number]>([
  ['landscape', '16:9', 1280, 720], ['portrait', '9:16', 720, 1280],
])('every frame of a %s film is in its place, and a flash and a beep stay together', async (name, shape, width, height) => {
  mkdirSync(path.join(home, 'Videos'), { recursive: true });
  const film = await exportSmall(await makeProject(shape, width, height), name);
  const frames = framesOf(film);
  expect(frames.length).toBe(RATES.length * FRAMES);
  for (const [i, rate] of RATES.entries()) {
    const shown = frames.slice(i * FRAMES, (i + 1) * FRAMES).map(({ number }) => number);
    const last = Math.round(SECONDS * rateOf(rate)) - 1;
    const expected = shown.map((_, frame) => Math.min(last, Math.round(frame * rateOf(rate) / FPS)));
    expect([rate, shown]).toEqual([rate, expected]);
  }

  const flashes = frames.flatMap(({ flashes: now }, i) => (now && !frames[i - 1]?.flashes ? [i / FPS] : []));
  const beeps = beepsOf(film);
  expect([flashes.length, beeps.length]).toEqual([RATES.length, RATES.length]);
  flashes.forEach((flash, i) => expect(Math.abs(beeps[i]! - flash)).toBeLessThan(0.6 / FPS));

  const lengths = execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'stream=duration', '-of', 'csv=p=0', film], { encoding: 'utf8' });
  const [picture, sound] = lengths.trim().split('\n').map(Number);
  expect([picture, sound]).toEqual([RATES.length * SECONDS, RATES.length * SECONDS]);
});
