/*
 * Runs the matte job from end to end with the real ffmpeg and the real person model, on films made
 * here. A drawn figure walks across a plain background at a known speed, so the tests can work out
 * where the subject must be at any time and compare that with the frames in the written file. The
 * tests share one temporary folder and the film and photo that `beforeAll` puts there, so each
 * writes its output under names of its own.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { run } from '../../app-core/media/run';
import type { JobControl } from '../jobs';
import { makeMatte, readMatteJobSpec } from './matteJob';
import { matteSize, stretched } from './matteSize';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-matte-'));
const at = (name: string) => path.join(folder, name);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const ffmpeg = async (...args: string[]) => {
  const { code, stderr } = await run('ffmpeg', ['-v', 'error', '-y', ...args]);
  // A fixture that can't be made fails with ffmpeg's own message, not later with a missing file.
  if (code) throw new Error(stderr);
};
const control = (signal = new AbortController().signal): JobControl => ({ signal, report: () => {} });

/**
 * Scaled until the longer side is 256, this gives the 256 × 144 frames expected below.
 */
const SIZE = { width: 320, height: 180 };

/** A person as simple as the model takes one: shoulders, neck, face, hair, eyes and a mouth. RGBA. */
function person(): Buffer {
  const bytes = Buffer.alloc(SIZE.width * SIZE.height * 4);
  // Painted in this order, later ones on top: the face covers most of the hair and leaves a rim of
  // it. What no ellipse touches stays transparent.
  const parts: [x: number, y: number, rx: number, ry: number, color: [number, number, number]][] = [
    [160, 185, 72, 72, [43, 60, 102]], [160, 112, 13, 22, [207, 149, 112]], [160, 68, 29, 37, [58, 36, 24]], [160, 74, 25, 31, [228, 178, 145]],
    [150, 68, 4, 2, [40, 25, 20]], [170, 68, 4, 2, [40, 25, 20]], [160, 78, 2, 5, [190, 130, 100]], [160, 90, 9, 2.5, [160, 64, 64]],
  ];
  for (const [cx, cy, rx, ry, color] of parts) {
    for (let y = 0; y < SIZE.height; y++) {
      for (let x = 0; x < SIZE.width; x++) {
        if (((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 <= 1) bytes.set([...color, 255], (y * SIZE.width + x) * 4);
      }
    }
  }
  return bytes;
}

beforeAll(async () => {
  writeFileSync(at('person.rgba'), person());
  // Raw pixels have no header, so format and size must be given and match `SIZE`.
  const figure = ['-f', 'rawvideo', '-pix_fmt', 'rgba', '-video_size', '320x180', '-framerate', '30', '-i', at('person.rgba')];
  // Walks 60 pixels a second, from the left third to the right one.
  const walk = '[1]loop=-1:1[p];[0][p]overlay=x=-60+t*60:shortest=0,gblur=1,noise=alls=6';
  // The figure loops without end, so `-t 2` ends the film, at 60 frames.
  await ffmpeg('-f', 'lavfi', '-i', 'color=#7fa3b8:s=320x180:r=30:d=2', ...figure, '-filter_complex', walk, '-t', '2', '-c:v', 'libx264', '-crf', '16', at('walk.mp4'));
  await ffmpeg('-i', at('walk.mp4'), '-frames:v', '1', at('photo.png'));
});

/** Where the subject's middle lies in a frame, from 0 at the left to 1. */
function middle(frame: Uint8Array, width: number): number {
  let weight = 0;
  let sum = 0;
  for (const [index, alpha] of frame.entries()) {
    weight += alpha;
    sum += alpha * (index % width + 0.5) / width;
  }
  // An empty frame gives NaN, which fails the comparisons below.
  return sum / weight;
}

test('the matte follows a person through the stretch that was asked for', async () => {
  const out = at('walk.mvmt');
  const reported: number[] = [];
  const matte = await makeMatte(
    readMatteJobSpec({ path: at('walk.mp4'), start: 0.5, seconds: 1, rate: 6, out }),
    { ...control(), report: (progress) => reported.push(progress) },
  );
  expect(matte).toEqual({ file: out, rate: 6, start: 0.5, count: 6, width: 256, height: 144 });
  // Progress counts towards seven, one more than the six frames asked for, so it stops at 6/7
  // here.
  expect([reported.length, reported.every((progress) => progress > 0 && progress <= 1)]).toEqual([6, true]);
  const file = readFileSync(out);
  expect([file.toString('ascii', 0, 4), file.readUInt16LE(4), file.readUInt16LE(6), file.readFloatLE(8), file.readUInt32LE(12), file.readFloatLE(16)])
    .toEqual(['MVMT', 256, 144, 6, 6, 0.5]);
  expect(file.length).toBe(20 + 256 * 144 * 6);
  for (let frame = 0; frame < 6; frame++) {
    const seconds = 0.5 + frame / 6;
    const alpha = file.subarray(20 + frame * 256 * 144, 20 + (frame + 1) * 256 * 144);
    // The figure is drawn around x = 160 and shifted by −60 + 60 a second: at 0.5 s it is at 130
    // of 320, or 0.406. A precision of 1.5 allows about 0.016, four columns of the matte.
    expect(middle(alpha, 256)).toBeCloseTo((160 - 60 + 60 * seconds) / 320, 1.5);
    expect([alpha[0], alpha[130 * 256 + Math.round(256 * middle(alpha, 256))]]).toEqual([0, 255]);
  }
  expect(readdirSync(folder).filter((name) => name.includes('making'))).toEqual([]);
});

test('a film without an index has its person at the same times, however far its key frames lie apart', async () => {
  // With scene cuts off and a distance of 60, the only key frame is the first, so a start at 1 s
  // lies 30 frames after it.
  await ffmpeg('-i', at('walk.mp4'), '-c:v', 'libx264', '-g', '60', '-x264-params', 'scenecut=0', at('walk.ts'));
  const [film, stream] = await Promise.all(['walk.mp4', 'walk.ts'].map(async (name) => {
    const { file, count } = await makeMatte(readMatteJobSpec({ path: at(name), start: 1, seconds: 0.5, out: at(`${name}.mvmt`) }), control());
    // Two decimals, because encoding again changes the pixels a little.
    return Array.from({ length: count }, (_, frame) => middle(readFileSync(file).subarray(20 + frame * 256 * 144, 20 + (frame + 1) * 256 * 144), 256).toFixed(2));
  }));
  // Guards against two empty lists being equal.
  expect(film).toHaveLength(3);
  expect(stream).toEqual(film);
});

test('a photo has one frame, whatever the stretch', async () => {
  const matte = await makeMatte(readMatteJobSpec({ path: at('photo.png'), start: 3, seconds: 4, out: at('photo.mvmt') }), control());
  expect([matte.count, readFileSync(matte.file).length]).toEqual([1, 20 + 256 * 144]);
});

test('a cancelled or empty job leaves no file', async () => {
  const aborted = new AbortController();
  const spec = readMatteJobSpec({ path: at('walk.mp4'), start: 0, seconds: 2, out: at('none.mvmt') });
  // The first report comes after a picture was written, so this stops a job that is halfway
  // through its file.
  await expect(makeMatte(spec, { signal: aborted.signal, report: () => aborted.abort() })).rejects.toThrow('abort');
  await expect(makeMatte({ ...spec, start: 100 }, control())).rejects.toThrow('The film has no pictures there');
  expect(readdirSync(folder).filter((name) => name.startsWith('none'))).toEqual([]);
  // The ending is checked so that a job can't overwrite its own film.
  expect(() => readMatteJobSpec({ path: at('walk.mp4'), out: at('walk.mp4') })).toThrow('out is not a matte file');
});

test('a film without anybody in it says so, in place of becoming invisible', async () => {
  await ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=1', at('empty.mp4'));
  const spec = readMatteJobSpec({ path: at('empty.mp4'), start: 0, seconds: 1, out: at('empty.mvmt') });
  await expect(makeMatte(spec, control())).rejects.toThrow('Nobody was found in these pictures');
  // Something that looks like somebody for a fifth of a second.
  const flash = '[0][1]overlay=enable=between(t\\,0.45\\,0.6)';
  await ffmpeg('-i', at('empty.mp4'), '-loop', '1', '-t', '1', '-i', at('photo.png'), '-filter_complex', flash, at('flash.mp4'));
  await expect(makeMatte({ ...spec, path: at('flash.mp4') }, control())).rejects.toThrow('Nobody was found in these pictures');
});

test('frames keep the picture’s shape, and those of an hour stay within 192 MiB', () => {
  expect(matteSize({ width: 1080, height: 1920 }, 10)).toEqual({ width: 144, height: 256 });
  // An hour at 6 frames a second is 21,600 frames, which leaves 129 × 72 pixels for each. Rounding
  // the sides may go slightly past 192 MiB (201.3 million bytes), hence the margin.
  const { width, height } = matteSize({ width: 3840, height: 2160 }, 6 * 3600);
  expect([width * height * 6 * 3600 < 205e6, width > 100]).toEqual([true, true]);
  // Four columns read at 31.5, 95.5, 159.5 and 223.5, so none of them mixes the two halves.
  const half = Uint8Array.from({ length: 256 * 256 }, (_, index) => (index % 256 < 128 ? 0 : 255));
  expect([...stretched(half, { width: 4, height: 1 })]).toEqual([0, 0, 255, 255]);
});
