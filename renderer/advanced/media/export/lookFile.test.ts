/*
 * Writes a look with writeExportLut, lets FFmpeg apply the file to one pixel, and compares that
 * with the colour worked out by hand.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { bakeLookLut, formatCubeLut } from '../../../../src/core/color/cubeLut';
import { createProject } from '../../../../src/core/model/project';
import { openForTest } from '../../core/testing';
import { writeExportLut } from './lookFile';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-look-'));
afterAll(() => rmSync(folder, { recursive: true }));

// The pixel is 50, 100, 200. Exchanged it is 200, 100, 50, and at half strength 50 and 200 meet at
// 125. In a domain from -0.5 to 1.5 a value lands at (value + 127.5) / 2, so 200 becomes 164.
test.each([
  ['a cube', [0, 1], 100, [200, 100, 50]],
  ['a cube whose domain begins below black', [-0.5, 1.5], 100, [164, 114, 89]],
  ['half of a cube', [0, 1], 50, [125, 100, 125]],
])('FFmpeg applies %s to a film as the monitor does', async (_, [low, high], intensity, expected) => {
  const [file, written] = ['in.cube', 'out.cube'].map((name) => path.join(folder, name)) as [string, string];
  // It exchanges red and blue.
  const table = bakeLookLut(([red, green, blue]) => [blue, green, red], 9);
  writeFileSync(file, formatCubeLut({ ...table, domainMin: [low!, low!, low!], domainMax: [high!, high!, high!] }));
  // The pretend host reads and writes real files, since FFmpeg has to find the result.
  openForTest(createProject('Film'), {
    'sx:media.readFile': ([name]: [string]) => new Uint8Array(readFileSync(name)),
    'sx:media.writeFile': ([name, text]: [string, string]) => { writeFileSync(name, text); },
  });
  await writeExportLut({ enabled: true, intensity, lookFile: file }, written);
  // Run inside the folder, the filter gets a bare file name without characters that it would need
  // escaped.
  const pixel = execFileSync('ffmpeg', [
    '-v', 'error', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', '1x1', '-i', '-', '-vf', 'lut3d=out.cube', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-',
  ], { cwd: folder, input: Uint8Array.of(50, 100, 200) });
  expect([...pixel].every((value, channel) => Math.abs(value - expected[channel]!) < 3)).toBe(true);
});
