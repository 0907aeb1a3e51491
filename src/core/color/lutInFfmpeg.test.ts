/*
 * Runs the same pixels through FFmpeg's `lut3d` filter and through `sampleCubeLut`, and compares
 * the bytes. It needs an `ffmpeg` that can be started by name.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { logConversionLut } from './cameraLog';
import type { CubeLut } from './cubeLut';
import { bakeLookLut, formatCubeLut, sampleCubeLut } from './cubeLut';
import { applyLook, CREATIVE_LOOKS } from './looks';
import type { Rgb } from './looks';

/**
 * The first part is at most 250 and the second at most 4, so no value wraps round in a byte.
 */
const colors = Uint8Array.from({ length: 32 * 32 * 3 }, (_, index) => index * 7919 % 251 + index % 5);

function inFfmpeg(lut: CubeLut): Uint8Array {
  const folder = mkdtempSync(path.join(tmpdir(), 'lut-'));
  try {
    writeFileSync(path.join(folder, 'a.cube'), formatCubeLut(lut));
    const raw = ['-f', 'rawvideo', '-pix_fmt', 'rgb24'];
    // The table is named without a folder, which `cwd` makes possible: colons and backslashes of a
    // full path would need escaping in a filter. Trilinear is asked for because the filter's
    // default is tetrahedral.
    return execFileSync('ffmpeg', [
      '-v', 'error', ...raw, '-s', '32x32', '-i', '-', '-vf', 'lut3d=a.cube:interp=trilinear', ...raw, '-',
    ], { cwd: folder, input: colors });
  } finally {
    // Runs after a failure of FFmpeg too, and the error still reaches the test.
    rmSync(folder, { recursive: true });
  }
}

test.each<[string, CubeLut]>([
  ['a camera conversion', logConversionLut('slog3-rec709', 17)],
  ['a look', bakeLookLut((rgb) => applyLook(CREATIVE_LOOKS[2]!, rgb), 9, 'Say "cross"')],
  ['a table over its own domain', {
    ...bakeLookLut(([red, green, blue]) => [green, blue, red ** 2], 5), domainMax: [2, 2, 2],
  }],
])('FFmpeg reads %s and answers the same colours', (_, lut) => {
  const theirs = inFfmpeg(lut);
  // Missing bytes would otherwise count as 0 below.
  expect(theirs.length).toBe(colors.length);
  let worst = 0;
  for (let at = 0; at < colors.length; at += 3) {
    const rgb = [0, 1, 2].map((channel) => (colors[at + channel] ?? 0) / 255) as Rgb;
    sampleCubeLut(lut, rgb).forEach((value, channel) => {
      worst = Math.max(worst, Math.abs(value * 255 - (theirs[at + channel] ?? 0)));
    });
  }
  // In steps of a byte. FFmpeg answers in whole bytes and ours isn't rounded, so the two can't
  // agree exactly.
  expect(worst).toBeLessThan(1.5);
});
