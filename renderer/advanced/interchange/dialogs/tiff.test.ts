import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { tiffFile } from './tiff';

test('another program reads every pixel of a TIFF', () => {
  const [width, height] = [7, 5];
  const data = Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) => (i % 4 === 3 ? 255 : i * 37));
  const folder = mkdtempSync(path.join(tmpdir(), 'tiff-'));
  try {
    writeFileSync(path.join(folder, 'a.tif'), tiffFile({ width, height, data }));
    const read = execFileSync('ffmpeg', ['-v', 'error', '-i', 'a.tif', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-'], { cwd: folder });
    expect([...read]).toEqual([...data]);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
