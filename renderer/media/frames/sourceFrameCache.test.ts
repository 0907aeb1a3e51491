/*
 * Compares the moment at which SourceFrameCache looks for a frame with the picture that FFmpeg
 * puts there, for a film whose pictures start between two frames.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createProject } from '../../../src/core/model/project';
import { rational } from '../../../src/core/time/rational';
import { makeShot, numbersOn, SHOTS } from '../../../test/footage';
import { SourceFrameCache } from './sourceFrameCache';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-half-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('of a picture that begins half a frame late, the window shows the frames that FFmpeg gives', async () => {
  const original = await makeShot(folder, { file: 'shot.mp4', rate: '25', size: [320, 180], seconds: 2, codec: SHOTS.cinema.codec });
  const [late, even] = ['late.mp4', 'even.mkv'].map((name) => path.join(folder, name)) as [string, string];
  const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args]);
  // At 25 frames a second, 0.5 s is 12.5 frames. The sound still starts at 0, and copying leaves
  // the pictures as they were encoded.
  ffmpeg('-i', original, '-itsoffset', '0.5', '-i', original, '-map', '1:v', '-map', '0:a', '-c', 'copy', late);
  // Lays the film on an even grid from 0, where the first picture also fills the time before it
  // begins. FFV1 loses nothing, so the numbers stay readable.
  ffmpeg('-i', late, '-an', '-vf', 'fps=25:start_time=0', '-c:v', 'ffv1', even);
  const shown = await numbersOn(even);

  // Packets come in the order of decoding, which may differ from that of showing, so the times are
  // sorted.
  const starts = execFileSync('ffprobe', ['-v', 'error', '-select_streams', 'v', '-show_entries', 'packet=pts_time', '-of', 'csv=p=0', late], { encoding: 'utf8' })
    .trim().split('\n').map(Number).sort((a, b) => a - b);
  const project = createProject('Film');
  for (const sourceFrame of [13, 20, 21, 40]) {
    const seconds = SourceFrameCache.seconds(project, { itemId: '', sourceFrame, rate: rational(25) });
    // Counts the pictures begun by then; the last of them is on show. Frame 13 is sought just
    // before 13.5 / 25 = 0.54 s, when only the one from 0.5 s has begun: index 0.
    expect(starts.filter((start) => start <= seconds).length - 1, `frame ${sourceFrame}`).toBe(shown[sourceFrame]);
  }
});
