import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { probeMedia } from '../../../packages/app-core/media/probe';
import type { Clip } from '../../../src/core/model/clip';
import { makeShot, numbersOn, rateOf } from '../../../test/footage';
import { clipFrameSource } from '../frameGraph/frameSource';
import { matchedFrame } from '../frameGraph/matchedFrame';
import { clipEnd } from '../timeline/lookup';
import { addTestItem, testTimeline } from '../timeline/testTimeline';
import { replaceClips } from './replaceClips';
import { overwriteEdit } from './sourceEdit';
import { synchronizeClips } from './synchronizeClips';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-recordings-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** A recording whose frames carry their number, and which number is seen at a time of its file: FFmpeg tells both. */
async function record(name: string, rate: string, timecode: string) {
  const codec = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-timecode', timecode];
  const file = await makeShot(folder, { file: `${name}.mov`, rate, size: [256, 144], seconds: 6, codec });
  const numbers = await numbersOn(file);
  const times = execFileSync('ffprobe', ['-v', 'error', '-select_streams', 'v', '-show_entries', 'frame=pts_time', '-of', 'csv=p=0', file], { encoding: 'utf8' })
    .match(/[\d.]+/g)!.map(Number);
  const half = 0.5 / rateOf({ rate });
  return { media: await probeMedia(file), numberAt: (seconds: number) => numbers[times.findLastIndex((time) => time <= seconds + half)]! };
}

test.concurrent.each(['25', '50', '30000/1001'])('recordings at %s frames a second show the marked numbers, and meet at their timecode', async (rate) => {
  const recordings = { one: await record(`one ${rate.replace('/', '-')}`, rate, '10:00:00:00'), two: await record(`two ${rate.replace('/', '-')}`, rate, '10:00:02:00') };
  const context = testTimeline({ V1: [], V2: [] });
  const { project, sequence } = context;
  for (const [id, { media }] of Object.entries(recordings)) addTestItem(context, { id, media });
  const numberIn = (clip: Clip, frame: number) => {
    const { itemId, sourceSeconds } = clipFrameSource(project, sequence, clip, frame)!;
    return recordings[itemId as keyof typeof recordings].numberAt(sourceSeconds!);
  };
  const place = (itemId: string, track: number, at: number, inPoint: number, length = 60) => overwriteEdit(
    context, { itemId, inPoint, outPoint: inPoint + length, takeVideo: true, takeAudio: false }, { at, videoTrackId: sequence.videoTracks[track]!.id },
  ).created[0]!;

  for (const mark of [0, 33, 34, 101]) {
    const clip = place('one', 0, 10, mark);
    expect([numberIn(clip, 10), numberIn(clip, clipEnd(clip) - 1) < mark + 60]).toEqual([mark, true]);
    for (const frame of [10, 17, 30]) expect(matchedFrame(context, clip, frame)).toEqual({ itemId: 'one', frame: numberIn(clip, frame) });
    replaceClips(context, [clip.id], 'two', mark + 5);
    expect(numberIn(clip, 10)).toBe(mark + 5);
  }

  const [first, second] = [place('one', 0, 100, 20, 140), place('two', 1, 300, 10)];
  synchronizeClips(context, [first.id, second.id], { point: 'timecode' });
  const clockAt = (clip: Clip, begun: number) => begun * Math.round(rateOf({ rate })) + numberIn(clip, second.start);
  // One frame of the sequence covers two of a recording at 50.
  expect(Math.abs(clockAt(first, 0) - clockAt(second, 2))).toBeLessThanOrEqual(rate === '25' ? 0 : 1);
});
