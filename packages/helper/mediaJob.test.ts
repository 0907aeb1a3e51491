/*
 * The tests run real media jobs with FFmpeg and measure what comes out: sizes, pitches,
 * brightness, frame counts and the files left in the folder. A spec goes through
 * `readMediaJobSpec` into `makeMedia`, as a client's would, and the result is then probed or
 * decoded to raw bytes. They share one temporary folder and the film that `beforeAll` puts there,
 * so a test that writes a file needs a name of its own.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { makeShot, makeSpatial, numbersOn, SHOTS } from '../../test/footage';
import { sentFailure } from '../app-core/i18n/messageError';
import { probeMedia } from '../app-core/media/probe';
import { programPath, runFfmpeg } from '../app-core/media/programs';
import { run } from '../app-core/media/run';
import type { JobControl } from './jobs';
import { makeMedia, readMediaJobSpec } from './mediaJob';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-jobs-'));
const at = (name: string) => path.join(folder, name);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Makes the material for a test. A failure here throws FFmpeg's own words, so that it isn't taken
 * for a fault of the job under test.
 */
const ffmpeg = async (...args: string[]) => {
  const { code, stderr } = await run('ffmpeg', ['-v', 'error', '-y', ...args]);
  if (code) throw new Error(stderr);
};
/**
 * Without arguments, a control that ignores progress and is never cancelled.
 */
const control = (report: JobControl['report'] = () => {}, signal = new AbortController().signal): JobControl => ({ signal, report });
const job = (input: string, output: string, video: object, audio: object) =>
  readMediaJobSpec({ spec: { input: at(input), output: at(output), video, audio } });

/**
 * Spread into `job` as its video and its audio. With 240 lines at most, the film's 641x481 becomes
 * 320x240: 641 * 240 / 481 is 319.8, and the width is rounded to an even number.
 */
const PROXY = [{ encoder: 'libvpx-vp9', quality: 34, maxHeight: 240 }, { encoder: 'libopus', bitrateKbps: 128 }] as const;

/** Hz of a camcorder's six channels. */
const PITCHES = [200, 300, 400, 80, 500, 600];

// Both sides are odd, which 4:2:0 video can't hold, so the film is kept in RGB and the job has to
// find even sizes. The sound is laid out as 5.1(side), which `opusArgs` has to map to plain 5.1. A
// different pitch in each channel shows when two are swapped.
beforeAll(() => ffmpeg(
  '-f', 'lavfi', '-i', 'testsrc=s=641x481:r=25:d=2',
  '-f', 'lavfi', '-i', `aevalsrc=${PITCHES.map((hertz) => `0.3*sin(${hertz}*2*PI*t)`).join('|')}:c=5.1(side):d=2`,
  '-c:v', 'libx264rgb', '-preset', 'ultrafast', '-c:a', 'flac', at('film.mkv'),
));

/** Hz of each channel of a sound, to the nearest ten. */
async function pitchesOf(file: string, channels: number): Promise<number[]> {
  // Starts half a second in, past the unsteady beginning of the sound, and takes one second of
  // interleaved 32-bit floats.
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-ss', '0.5', '-t', '1', '-i', file, '-f', 'f32le', '-']);
  // A Buffer may be a window into a larger block of memory. The copy has a block of its own that
  // begins with the first sample.
  const samples = new Float32Array(new Uint8Array(stdout).buffer);
  return Array.from({ length: channels }, (_, channel) => {
    const own = samples.filter((_sample, i) => i % channels === channel);
    // A sine rises through zero once in each period, so the rises in a second are its pitch.
    const rises = own.filter((sample, i) => i > 0 && own[i - 1]! < 0 && sample >= 0).length;
    // Opus is decoded at 48,000 samples a second. When 199 rises are found in 48,000 samples, 19.9
    // rounds to 20 and the answer is still 200.
    return Math.round(rises / own.length * 48_000 / 10) * 10;
  });
}

test('a film becomes a smaller one in VP9 with Opus, and never replaces a file', async () => {
  // Holds the wanted name, so the job has to move its film to the next free one, with (2).
  writeFileSync(at('film.movri-proxy.webm'), 'mine');
  const reported: number[] = [];
  const made = await makeMedia(job('film.mkv', 'film.movri-proxy.webm', ...PROXY), control((progress) => reported.push(progress)));
  expect(made.output).toBe(at('film.movri-proxy (2).webm'));
  const info = await probeMedia(made.output);
  expect(info).toMatchObject({ sizeBytes: made.bytes, video: { codec: 'vp9', width: 320, height: 240 }, audio: [{ codec: 'opus', channels: 6 }] });
  expect(await pitchesOf(made.output, 6)).toEqual(PITCHES);
  expect(info.durationSeconds).toBeCloseTo(2, 1);
  expect(reported.at(-1)).toBeGreaterThan(0.9);
  expect(Math.max(...reported)).toBeLessThanOrEqual(1);
});

// The phone's film gets two sound streams before `makeSpatial` changes it. `toMatchObject` also
// compares the lengths of lists, so a second sound in the copy would fail.
test('a phone\'s film is copied without the spatial sound that FFmpeg can\'t decode', async () => {
  await ffmpeg('-i', at('film.mkv'), '-map', '0:v', '-map', '0:a', '-map', '0:a', '-ac', '2', '-s', '64x48', '-pix_fmt', 'yuv420p', at('phone.mp4'));
  makeSpatial(at('phone.mp4'));
  const made = await makeMedia(job('phone.mp4', 'phone.webm', ...PROXY), control());
  expect((await probeMedia(made.output)).audio).toMatchObject([{ codec: 'opus', channels: 2 }]);
});

test('a copy of a phone\'s film shows each frame at its time, also where the phone left some out', async () => {
  await makeShot(folder, { ...SHOTS.phone, file: 'dark.mp4', size: [320, 180], seconds: 4, darkFrom: 2 });
  const made = await makeMedia(job('dark.mp4', 'dark.webm', ...PROXY), control());
  // How many frames each picture comes after its own number. Number 60 standing in frames 60 to 62
  // gives 0, 1 and 2. A least value of 0 means that no picture comes early.
  const late = (await numbersOn(made.output)).map((number, frame) => frame - number);
  // Where frames are missing, the one before stands longer.
  expect([late.length > 115, Math.min(...late), Math.max(...late) < 4]).toEqual([true, 0, true]);
});

test.each([['arib-std-b67', 0.75], ['smpte2084', 0.58]])('white of a phone\'s HDR film (%s) is white in its copy', async (transfer, white) => {
  // Ten-bit video has black at 64 and white at 940, 876 steps apart. White in a film lies at 75%
  // of the HLG signal and 58% of PQ, which gives the levels 721 and 572; what is brighter is left
  // for highlights.
  const level = Math.round(64 + 876 * white);
  await ffmpeg(
    '-f', 'lavfi', '-i', `color=black:s=64x64:r=5:d=1,format=yuv420p10le,geq=lum=${level}:cb=512:cr=512`, '-c:v', 'libx264', '-profile:v', 'high10',
    '-colorspace', 'bt2020nc', '-color_primaries', 'bt2020', '-color_trc', transfer, at(`${transfer}.mp4`),
  );
  const { output } = await makeMedia(job(`${transfer}.mp4`, `${transfer}.webm`, ...PROXY), control());
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-i', output, '-frames:v', '1', '-vf', 'scale=1:1,format=gray', '-f', 'rawvideo', '-']);
  expect(stdout[0]).toBeGreaterThan(240);
  expect((await probeMedia(output)).video?.colorTransfer).toBe('bt709');
});

// A white bar moves 4 pixels with each of 50 frames, and `interlace` weaves two of them into one.
// At both edges of the bar, every other line is then 4 pixels off.
test('what moved in a camcorder\'s film shows no combs', async () => {
  await ffmpeg(
    '-f', 'lavfi', '-i', 'color=black:s=320x180:r=50:d=1', '-f', 'lavfi', '-i', 'color=white:s=80x180:r=50:d=1',
    '-filter_complex', "[0][1]overlay=x='n*4',interlace=scan=tff:lowpass=off,format=yuv420p",
    '-c:v', 'libx264', '-flags', '+ilme+ildct', '-x264opts', 'tff=1', at('camcorder.mp4'),
  );
  // As many lines as the film has, so that nothing is scaled: `combs` counts on rows of 320
  // pixels, and scaling would blur the teeth.
  const sharp = [{ encoder: 'libvpx-vp9', quality: 18, maxHeight: 180 }, { mode: 'none' }] as const;
  const combs = async (file: string) => {
    const { stdout } = await run('ffmpeg', ['-v', 'error', '-ss', '0.5', '-i', file, '-frames:v', '1', '-vf', 'format=gray', '-f', 'rawvideo', '-']);
    // Compares a pixel with those above and below. White between two blacks gives 2 * 255 = 510,
    // while the upright edge of a whole bar gives 0.
    const isComb = (place: number) => Math.abs(2 * stdout[place]! - stdout[place - 320]! - stdout[place + 320]!) > 200;
    // Leaves out the first and the last row, which lack a neighbour.
    return Array.from({ length: 320 * 178 }, (_, i) => i + 320).filter(isComb).length;
  };
  expect(await combs(at('camcorder.mp4'))).toBeGreaterThan(500);
  expect(await combs((await makeMedia(job('camcorder.mp4', 'camcorder.webm', ...sharp), control())).output)).toBeLessThan(20);
});

test('a film becomes a GIF at 15 fps', async () => {
  const { output } = await makeMedia(job('film.mkv', 'film.gif', { encoder: 'gif', fps: 15 }, { mode: 'none' }), control());
  const { video } = await probeMedia(output);
  // GIF counts time in hundredths of a second, and a fifteenth is no whole number of them, so the
  // rate is only near 15.
  expect([video!.codec, video!.frameRate.num / video!.frameRate.den]).toEqual(['gif', expect.closeTo(15, 0)]);
  const counted = await run('ffprobe', ['-v', 'error', '-count_packets', '-show_entries', 'stream=nb_read_packets', '-of', 'csv=p=0', output]);
  // Two seconds at 15 fps, one packet for each picture.
  expect(Number(counted.stdout)).toBe(30);
});

// 64 pixels that are each 4/3 as wide as high look like 85.3 square ones.
test('a GIF of oblong pixels is as wide as its film is seen', async () => {
  await ffmpeg('-f', 'lavfi', '-i', 'color=red:s=64x48:r=30:d=0.2,setsar=4/3', '-c:v', 'libvpx-vp9', at('oblong.webm'));
  const { output } = await makeMedia(job('oblong.webm', 'oblong.gif', { encoder: 'gif', fps: 15 }, { mode: 'none' }), control());
  expect((await probeMedia(output)).video).toMatchObject({ width: 85, height: 48, pixelAspect: { num: 1, den: 1 } });
});

test('a GIF shows every second frame of an exported film, evenly', async () => {
  // Each frame is brighter by 7, on a clock of thousandths.
  await ffmpeg('-f', 'lavfi', '-i', "color=black:s=64x64:r=30:d=1,format=gray,geq=lum='16+7*N'", '-c:v', 'libvpx-vp9', '-lossless', '1', at('steps.webm'));
  const { output } = await makeMedia(job('steps.webm', 'steps.gif', { encoder: 'gif', fps: 15 }, { mode: 'none' }), control());
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-i', output, '-vf', 'scale=1:1,format=gray', '-fps_mode', 'passthrough', '-f', 'rawvideo', '-']);
  // `slice` shifts the list by one, so `stdout[i]` is the picture before `level`. A frame's 7
  // steps of video range become 7 * 255 / 219 = 8.15 in full range; a rise of 16.3 is thus two
  // frames.
  const steps = [...stdout].slice(1).map((level, i) => Math.round((level - stdout[i]!) / (7 * 255 / 219)));
  // The palette knows nothing of the last one.
  expect(steps.slice(0, -1)).toEqual(Array<number>(13).fill(2));
});

// The film has six channels and the MP3 gets two of them mixed.
test('a sound becomes an MP3 at 192 kbit/s', async () => {
  const { output } = await makeMedia(
    job('film.mkv', 'song.mp3', { mode: 'none' }, { encoder: 'libmp3lame', bitrateKbps: 192 }), control());
  const rate = await run('ffprobe', ['-v', 'error', '-show_entries', 'stream=codec_name,bit_rate', '-of', 'csv=p=0', output]);
  expect(rate.stdout.toString().trim()).toBe('mp3,192000');
});

test.skipIf(!programPath('heif-convert'))('a HEIC photo becomes a JPEG, the right way up', async () => {
  await ffmpeg('-f', 'lavfi', '-i', 'color=red:s=64x96,drawbox=h=48:color=blue:t=fill', '-frames:v', '1', at('photo.png'));
  await run('heif-enc', [at('photo.png'), '-o', at('photo.heic')]);
  const { output } = await makeMedia(job('photo.heic', 'photo.movri-proxy.webm', ...PROXY), control());
  // The wanted name ends in .webm, but a photo gets the ending of what it becomes.
  expect(output).toBe(at('photo.movri-proxy.jpg'));
  // Shrinks each half of the photo to one pixel, so six bytes tell whether blue is still above
  // red.
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-i', output, '-vf', 'scale=1:2:flags=area', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']);
  const [red, , blue, redBelow, , blueBelow] = stdout;
  expect([blue! > 200 && red! < 60, redBelow! > 200 && blueBelow! < 60]).toEqual([true, true]);
});

test('a cancelled or failed job leaves nothing', async () => {
  const cancel = new AbortController();
  const before = readdirSync(folder).sort();
  // Cancels at the first progress, when FFmpeg is already at work.
  const stopped = makeMedia(job('film.mkv', 'stopped.webm', ...PROXY), control(() => cancel.abort(), cancel.signal));
  await expect(stopped).rejects.toThrow('abort');
  writeFileSync(at('letter.mkv'), 'Dear Anna');
  await expect(makeMedia(job('letter.mkv', 'letter.webm', ...PROXY), control())).rejects.toThrow('Invalid data');
  // The test's own file has to go before the folder is compared with the earlier list.
  rmSync(at('letter.mkv'));
  const progress = vi.fn();
  const unnamed = await makeMedia(job('film.mkv', `${'a'.repeat(300)}.mp3`, { mode: 'none' }, { encoder: 'libmp3lame', bitrateKbps: 192 }), control(progress)).catch(sentFailure);
  // It is told before any work.
  expect([unnamed, progress.mock.calls]).toEqual([{ message: 'That name is too long. Choose a shorter one.' }, []]);
  expect(readdirSync(folder).sort()).toEqual(before);
});

test('a film whose end finds no room on the disk has failed', async () => {
  // Linux lets /dev/full be opened and fails each write to it as a full disk would.
  const film = ['-f', 'lavfi', '-i', 'testsrc=s=64x64:d=0.2', '-c:v', 'libvpx-vp9', '-f', 'webm', '/dev/full'];
  await expect(runFfmpeg(film, new AbortController().signal, () => {})).rejects.toThrow(/^The disk is full\./);
});

// These specs fail while they are read, before a program is started or a file touched.
test.each([
  [{ input: 'film.mkv', output: '/a.webm' }, 'input is not an absolute path'],
  [{ input: '/a.mkv', output: '/a.webm', video: { encoder: 'copy;rm' } }, 'no such video encoder'],
  [{ input: '/a.mkv', output: '/a.webm', audio: { encoder: 5 } }, 'no such audio encoder'],
])('%o is refused', (spec, reason) => expect(() => readMediaJobSpec({ spec })).toThrow(reason));
