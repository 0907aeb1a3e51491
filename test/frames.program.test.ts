/*
 * Exports a row of numbered films, two seconds at each of six rates, in a landscape and a portrait
 * project at 30 frames a second. The projects are built straight from the model, with the files'
 * facts given instead of probed, then written to disk and exported. The frames and beeps read from
 * the result are held against arithmetic on the rates, and the lengths of picture and sound
 * against each other.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { importMedia } from '../renderer/model/media/media';
import { toText } from '../renderer/model/saving/projectText';
import { addItem } from '../renderer/model/simple/addItem';
import { newProject } from '../renderer/model/simple/project';
import { addText } from '../renderer/model/simple/titles/simpleText';
import type { ShapeId } from '../src/core/model/project';
import { exportedFilm } from './exportedFilm';
import type { Shot } from './footage';
import { beepsIn, makeShot, numbersOn, rateOf, SHOTS } from './footage';
import { closePrograms } from './program';

/** Films at every rate leave the program frame by frame in their places. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-frames-'));
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const RATES = ['24', '25', '30000/1001', '30', '50', '60'];
const SECONDS = 2;
const FPS = 30;
const FRAMES = SECONDS * FPS;

/**
 * The size is part of the name because both shapes keep their films in the same folder.
 */
const shotOf = (rate: string, width: number, height: number): Shot => ({
  file: `${rate.replace('/', '-')} ${width}x${height}.mp4`, rate, size: [width, height], seconds: SECONDS, codec: SHOTS.cinema.codec,
});

/** A project with a clip of each rate. Every other one has a title, so that its frames are drawn. */
async function makeProject(shape: ShapeId, width: number, height: number): Promise<string> {
  const shots = RATES.map((rate) => shotOf(rate, width, height));
  const files = await Promise.all(shots.map((shot) => makeShot(home, shot)));
  const project = newProject('Frames', shape);
  const facts = {
    duration: SECONDS, hasVideo: true, hasAudio: true, width, height, videoCodec: 'avc', audioCodec: 'aac', sampleRate: 48_000, channels: 2,
    sounds: [{ codec: 'aac', channels: 2, sampleRate: 48_000 }], decodable: true,
  };
  // The facts are the same for all files but the rate, which is found by the file's place in the
  // list. That works because files and shots have the same order.
  const { added } = await importMedia(project, files, {
    readFacts: async (file) => ({ ...facts, frameRate: rateOf(shots[files.indexOf(file)]!) }),
    fingerprints: async () => [],
  });
  for (const [i, item] of added.entries()) {
    // The clips follow one another, 60 frames each, so the title of clip 1 covers frames 60 to 119
    // exactly and leaves its neighbours without one.
    addItem(project, item);
    if (i % 2 === 1) addText(project, 'title-clean', i * FRAMES, FRAMES, '.');
  }
  const file = path.join(home, `${width}.movrivid`);
  writeFileSync(file, toText(project, '1.0.0'));
  return file;
}

test.each<[string, ShapeId, number, number]>([
  ['landscape', '16:9', 1280, 720], ['portrait', '9:16', 720, 1280],
])('every frame and beep of a %s film is in its place', async (name, shape, width, height) => {
  const film = await exportedFilm(home, await makeProject(shape, width, height), name);
  const frames = await numbersOn(film);
  expect(frames.length).toBe(RATES.length * FRAMES);
  for (const [i, rate] of RATES.entries()) {
    const shown = frames.slice(i * FRAMES, (i + 1) * FRAMES);
    const last = Math.round(SECONDS * rateOf({ rate })) - 1;
    // The film's frame nearest in time is due. At 24 a second, frames 2 and 3 give 1.6 and 2.4 and
    // both show 2; at 50, frame 1 gives 1.67 and shows 2, so number 1 is skipped. No number goes
    // past the film's last.
    const expected = shown.map((_, frame) => Math.min(last, Math.round(frame * rateOf({ rate }) / FPS)));
    expect([rate, shown]).toEqual([rate, expected]);
  }

  const beeps = await beepsIn(film);
  // Six films of two seconds make 12 beeps, one in the middle of each second, so a beep's place in
  // the list is also its second.
  expect(beeps.length).toBe(RATES.length * SECONDS);
  beeps.forEach((beep, second) => expect(Math.abs(beep - second - 0.5)).toBeLessThan(0.6 / FPS));

  const lengths = execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'stream=duration', '-of', 'csv=p=0', film], { encoding: 'utf8' });
  const [picture, sound] = lengths.trim().split('\n').map(Number);
  // Both streams last exactly 12 s, so neither the picture nor the sound runs on after the other.
  expect([picture, sound]).toEqual([RATES.length * SECONDS, RATES.length * SECONDS]);
});
