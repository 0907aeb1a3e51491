/*
 * Encodes short H.264 films with and without fields and checks what mayHaveFields reads from their
 * heads. The containers and profiles are chosen so that the reading takes different paths.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { ALL_FORMATS, BufferSource, Input } from 'mediabunny';
import { afterAll, expect, test } from 'vitest';
import { mayHaveFields } from './fields';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-fields-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Has x264 code the pictures as interlaced, top field first; the test picture itself needs no real
 * fields, since only the head is read.
 */
const FIELDS = ['-flags', '+ilme+ildct', '-x264-params', 'tff=1'];

// Transport streams bring no separate description, so there the head is searched in the first key
// packet. Baseline and main skip the part on colours, and yuv444p has one bit more in it.
test.each<[string, string, string[], boolean]>([
  ['a phone', 'mp4', [], false],
  ['an old phone', 'mp4', ['-profile:v', 'baseline'], false],
  ['a screen in all its colours', 'mkv', ['-pix_fmt', 'yuv444p'], false],
  ['a stick for television', 'ts', [], false],
  ['a camcorder', 'mp4', FIELDS, true],
  ['a camcorder of the simplest kind', 'mov', ['-profile:v', 'main', ...FIELDS], true],
  ['a camcorder that leaves out nothing', 'mkv', ['-pix_fmt', 'yuv422p10le', ...FIELDS], true],
  ['a television', 'ts', FIELDS, true],
])('whether the film of %s (%s, %s) may have fields', async (_, format, options, expected) => {
  const file = path.join(folder, `film.${format}`);
  // A later -pix_fmt among the options overrides yuv420p. Cases of one format share a file name,
  // hence -y.
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', 'testsrc=s=320x240:r=25:d=0.2', '-pix_fmt', 'yuv420p', '-c:v', 'libx264', ...options, file]);
  const input = new Input({ source: new BufferSource(readFileSync(file)), formats: ALL_FORMATS });
  expect(await mayHaveFields((await input.getPrimaryVideoTrack())!)).toBe(expected);
});
