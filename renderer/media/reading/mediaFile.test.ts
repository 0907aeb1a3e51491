/*
 * Has FFmpeg write real files with two video tracks, then checks that pictureIn and probeMedia
 * choose the same one. The tracks differ in width, so the width alone tells which was chosen. It
 * needs an ffmpeg command on the path.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { ALL_FORMATS, BufferSource, Input } from 'mediabunny';
import { afterAll, expect, test } from 'vitest';
import { probeMedia } from '../../../packages/app-core/media/probe';
import { pictureIn } from './mediaFile';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-pictures-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

// Where both tracks are marked default, the first marked one wins: 64. With '0' the first loses
// its mark, so the second is shown: 96.
test.each([
  ['the first', 'mp4', 'default', 'default', 64],
  ['the first', 'mkv', 'default', 'default', 64],
  ['the one that players show', 'mkv', '0', 'default', 96],
  ['the one that players show', 'mp4', '0', 'default', 96],
])('of two cameras in a file, the window and FFmpeg show %s (%s)', async (_, format, first, second, width) => {
  // The first track's mark and the format differ between cases, so no case overwrites another's
  // file.
  const file = path.join(folder, `${first}.${format}`);
  execFileSync('ffmpeg', [
    '-v', 'error', '-y', '-f', 'lavfi', '-i', 'color=s=64x64:d=1', '-f', 'lavfi', '-i', 'testsrc=s=96x64:d=1', '-map', '0', '-map', '1',
    '-c:v', 'libx264', '-disposition:v:0', first, '-disposition:v:1', second, file,
  ]);
  const input = new Input({ source: new BufferSource(readFileSync(file)), formats: ALL_FORMATS });
  expect([await (await pictureIn(input))?.getCodedWidth(), (await probeMedia(file)).video?.width]).toEqual([width, width]);
});
