/*
 * Runs the real FFmpeg to make small films, sounds and photos in one temporary folder, then checks
 * what probeMedia and the helpers around it tell about them. The files film.mp4 and song.mp3 are
 * made once before the tests, the others by the test that reads them. Some tests have a shell
 * script play ffprobe instead, and then song.mp3 is merely a file that exists. The folder and
 * DEFAULT_TOOLS are shared, so a test that changes the tools has to put them back.
 */
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { rational } from '../../../src/core/time/rational';
import { availableEncoders, ffmpegVersion } from './abilities';
import { fieldOrderOf, parseRational, probeMedia } from './probe';
import { appendErrorText, run } from './run';
import { DEFAULT_TOOLS, toolsIn, useMediaToolsIn } from './tools';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-media-'));
const at = (name: string) => path.join(folder, name);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const make = async (...args: string[]) => {
  // A program that fails still resolves here, with a code other than 0. Without the check below, a
  // file that was never made would only show up later as a puzzling probe.
  const { code, stderr } = await run('ffmpeg', ['-v', 'error', '-y', ...args]);
  if (code) throw new Error(stderr);
};

/** A program that answers every call like an ffprobe that read such a file. */
function probeThatSays(report: unknown) {
  const ffprobe = at('says');
  // The quotes around END keep the shell from touching dollars and backslashes in the JSON. That
  // is a single line, so it can't end the text early. The next call overwrites the script, so one
  // test can't hold two reports at once.
  writeFileSync(ffprobe, `#!/bin/sh\ncat <<'END'\n${JSON.stringify(report)}\nEND\n`);
  chmodSync(ffprobe, 0o755);
  return { ffmpeg: 'ffmpeg', ffprobe };
}

beforeAll(async () => {
  const picture = ['-f', 'lavfi', '-i', 'testsrc=s=320x180:r=30000/1001:d=1'];
  const sound = ['-f', 'lavfi', '-i', 'sine=d=1:r=44100'];
  await Promise.all([
    make(...picture, ...sound, '-pix_fmt', 'yuv420p10le', '-c:v', 'libx265', '-x265-params', 'log-level=none', '-c:a', 'libopus',
      '-ar', '48000', '-timecode', '01:00:00;02', at('film.mp4')),
    make(...sound, ...picture, '-map', '0', '-map', '1', '-frames:v', '1', '-c:v', 'mjpeg', '-disposition:v', 'attached_pic', at('song.mp3')),
  ]);
});

test('a film is described stream by stream', async () => {
  const info = await probeMedia(at('film.mp4'));
  expect(info).toMatchObject({
    path: at('film.mp4'), fileName: 'film.mp4', startTimecode: '01:00:00;02',
    video: { codec: 'hevc', width: 320, height: 180, frameRate: rational(30000, 1001), pixelAspect: rational(1), bitDepth: 10, hasAlpha: false },
    audio: [{ codec: 'opus', channels: 1, sampleRate: 48000, layout: 'mono' }],
  });
  expect(info.durationSeconds).toBeCloseTo(1, 1);
  expect(info.container.split(',')).toContain('mp4');
});

// At 25 pictures a second, 2 seconds are 50 pictures. A length taken from the last known time
// would come out short, hence the exact 2 for the video below.
test.each([['silent', []], ['with sound', ['-f', 'lavfi', '-i', 'sine=d=2']]])("a camcorder's film, %s, lasts as long as its pictures, also where the last ones carry no time", async (name, sound) => {
  const file = at(`${name}.MOD`);
  // Small pictures share packets, and only the first in each has a time.
  await make('-f', 'lavfi', '-i', 'color=s=64x64:r=25:d=2', ...sound, '-c:v', 'mpeg2video', '-f', 'vob', file);
  const { video, durationSeconds } = await probeMedia(file);
  expect(video?.durationSeconds).toBe(2);
  expect(durationSeconds).toBeCloseTo(2, 1);
});

test('a film of a DV tape, whose fields no stream tells of, is known to have them', async () => {
  await make('-f', 'lavfi', '-i', 'testsrc=s=720x480:r=30000/1001:d=0.1', '-pix_fmt', 'yuv411p', '-c:v', 'dvvideo', at('tape.avi'));
  expect((await probeMedia(at('tape.avi'))).video).toMatchObject({ codec: 'dvvideo', fieldOrder: 'lower-first' });
});

test('a song with a sleeve has no film', async () => {
  const info = await probeMedia(at('song.mp3'));
  expect([info.video, info.audio.length]).toEqual([undefined, 1]);
});

test('a recorder tells by the clock when its sound began', async () => {
  // The reference counts samples since midnight: 36,300.48 seconds are 10 hours, 5 minutes and
  // 0.48 seconds, which at 48,000 samples a second gives the number written here.
  await make('-f', 'lavfi', '-i', 'anullsrc=r=48000', '-t', '0.1', '-write_bext', '1', '-metadata', `time_reference=${48_000 * 36_300.48}`, at('take.wav'));
  expect((await probeMedia(at('take.wav'))).startTimecode).toBe('10:05:00.480');
});

test('odd reports are read by their defaults', async () => {
  // The first video stream is a cover and has to be passed over for the second. There, 0/0 as the
  // rate leads to 25 and not to the average of 30, 0:1 to square pixels and N/A to a length of 0.
  // The turn stands behind an empty entry, so the whole list has to be searched. The sound tells
  // nothing and gets two channels at 48,000.
  const tools = probeThatSays({
    streams: [
      { index: 0, codec_type: 'video', codec_name: 'mjpeg_cover' },
      { index: 1, codec_type: 'video', r_frame_rate: '0/0', avg_frame_rate: '30/1', sample_aspect_ratio: '0:1', pix_fmt: 'yuva444p10le',
        duration: 'N/A', field_order: 'tb', side_data_list: [{}, { rotation: -90 }] },
      { index: 2, codec_type: 'audio' },
    ],
  });
  const info = await probeMedia(at('song.mp3'), tools);
  expect(info).toMatchObject({
    container: 'mp3', durationSeconds: 0,
    video: { index: 1, codec: 'unknown', frameRate: rational(25), pixelAspect: rational(1), bitDepth: 10, hasAlpha: true, rotation: -90,
      fieldOrder: 'upper-first', durationSeconds: 0 },
    audio: [{ channels: 2, layout: 'stereo', sampleRate: 48000 }],
  });
});

test.each([
  ['webm', ['-c:v', 'libvpx'], ['-f', 'lavfi', '-i', 'sine=d=2', '-c:a', 'libopus']],
  ['webm', ['-c:v', 'libvpx'], []],
  ['matroska', ['-c:v', 'mpeg4'], []],
  ['h264', ['-c:v', 'libx264'], []],
])('a recording (%s, %s, %s) that was sent on while it was made lasts as long as it does', async (format, codec, sound) => {
  // Into a pipe FFmpeg can't go back to fill in the length at the head once it is known, so the
  // length has to be found from what follows. Raw h264 has no head for it at all.
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=64x64:r=25:d=2', ...sound, ...codec, '-f', format, 'pipe:1']);
  // The name has no ending, so only the content can tell the format.
  writeFileSync(at('sent'), stdout);
  const { video, audio, durationSeconds } = await probeMedia(at('sent'));
  // The tolerance is less than one picture, which lasts 0.04 seconds. A missing length becomes
  // NaN, which isn't below 0.03 either and so fails too.
  expect([video?.durationSeconds, durationSeconds, ...audio.map((stream) => stream.durationSeconds)].map((seconds) => Math.abs(seconds! - 2) < 0.03)).not.toContain(false);
});

test.each([['nothing', 0], ['hours', 0x7fffffff]])('a film that was cut off while it was written and tells %s of its length lasts as long as it does', async (_, told) => {
  await make('-f', 'lavfi', '-i', 'testsrc=s=64x64:r=25:d=8', '-f', 'lavfi', '-i', 'sine=d=8', '-c:v', 'mjpeg', '-c:a', 'pcm_s16le', at('whole.avi'));
  const whole = readFileSync(at('whole.avi'));
  // Sound and pictures alternate in the file, so half of its bytes hold about 4 of the 8 seconds.
  // The index at the end is lost with the other half. This is a view, not a copy: the numbers
  // written below also land in the whole.
  const film = whole.subarray(0, whole.length / 2);
  // The length stands 40 bytes into the head of each stream, and 24 into that of the file.
  for (const [head, place] of [['strh', 40], ['avih', 24]] as const) {
    // There is one such head for the pictures and one for the sound, so the search goes on behind
    // each find. The places count from the name, which with the size after it takes 8 bytes: 32
    // bytes into the content make 40.
    for (let start = film.indexOf(head); start >= 0; start = film.indexOf(head, start + 1)) film.writeUInt32LE(told, start + place);
  }
  writeFileSync(at('cut.avi'), film);
  const { video, audio, durationSeconds } = await probeMedia(at('cut.avi'));
  for (const seconds of [durationSeconds, video?.durationSeconds, audio[0]?.durationSeconds]) expect(Math.abs(seconds! - 4)).toBeLessThan(0.5);
});

test('a part of a live broadcast, whose clock began before it, lasts as long as it does', async () => {
  // The times run from 100 to 104 seconds, so a length read from the last time alone would be 104.
  await make('-f', 'lavfi', '-i', 'testsrc=s=64x64:r=25:d=4', '-f', 'lavfi', '-i', 'sine=d=4', '-c:v', 'mpeg4', '-output_ts_offset', '100', at('part.mkv'));
  const { video, audio, durationSeconds } = await probeMedia(at('part.mkv'));
  for (const seconds of [durationSeconds, video?.durationSeconds, audio[0]?.durationSeconds]) expect(seconds).toBeCloseTo(4, 1);
});

test('a recording that only a clock times has the rate at which its frames come', async () => {
  // As browsers make them: to the millisecond, and without frames that show nothing new.
  const packets = Array.from({ length: 100 }, (_, i) => i).filter((i) => i < 40 || i > 70).map((i) => ({ pts_time: (Math.round(i * 1000 / 30) / 1000).toFixed(6) }));
  // Steps between these times are 33 or 34 milliseconds, and one of 1,067 where frames 40 to 70
  // are left out. The plain average would be 68 steps in 3.3 seconds, about 20.6 frames a second,
  // and the stream's own rate is just that of the clock.
  const tools = probeThatSays({ streams: [{ index: 0, codec_type: 'video', r_frame_rate: '1000/1', avg_frame_rate: '0/0' }], packets });
  expect((await probeMedia(at('song.mp3'), tools)).video?.frameRate).toEqual(rational(30));
});

test.each([30, 60])('a phone\'s film of about %i frames a second isn\'t taken for slow motion where some come late', async (rate) => {
  const file = at(`uneven ${rate}.mp4`);
  // Of seven frames the fourth comes late by 1/120 second, whatever the rate: 750 ticks of the
  // clock of 90,000. That is a quarter of a frame at 30 and half a frame at 60. The commas are
  // escaped because FFmpeg would otherwise end the filter there.
  const late = `settb=1/90000,setpts='PTS+${rate / 120}*eq(mod(N\\,7)\\,3)/(${rate}*TB)'`;
  // Variable frame times and the fine time base keep the delays; rounded to whole frames, they
  // would be gone.
  await make('-f', 'lavfi', '-i', `color=s=64x64:r=${rate}:d=3`, '-vf', late, '-fps_mode', 'vfr', '-enc_time_base', '1:90000', '-c:v', 'libx264', file);
  expect((await probeMedia(file)).video?.frameRate).toEqual(rational(rate));
});

test.each([undefined, 'apac'])('a phone\'s film has one sound beside its spatial one, which FFmpeg calls %s', async (name) => {
  const sound = { codec_type: 'audio', channels: 2, sample_rate: '48000' };
  // A name that is undefined drops out of the JSON, so the script's report then has no codec_name
  // for the spatial sound. Its 4 channels stand behind the spread and so replace the 2.
  const streams = [{ index: 0, codec_type: 'video' }, { ...sound, index: 1, codec_name: 'aac' }, { ...sound, index: 2, codec_name: name, channels: 4 }];
  expect((await probeMedia(at('song.mp3'), probeThatSays({ streams }))).audio.map(({ index }) => index)).toEqual([1]);
});

test('a screen recording that lacks frames has the rate at which it was made, also once it was copied into a file that tells their average', async () => {
  // Drops frames 0, 9, 18 and so on, which leaves 8 of 9: an average of about 53.3 where 60 was
  // the rate. The slow film is the counterpart: it lacks nothing, so its 12.5 has to stay.
  const lacking = ['-vf', `select='gt(mod(n,9),0)'`, '-fps_mode', 'vfr', '-c:v', 'libx264'];
  await make('-f', 'lavfi', '-i', 'color=s=64x64:r=60:d=4', ...lacking, at('recorded.mp4'));
  await make('-i', at('recorded.mp4'), '-c', 'copy', at('copied.mkv'));
  await make('-f', 'lavfi', '-i', 'color=s=64x64:r=25/2:d=12', '-c:v', 'libx264', at('slow.mkv'));
  const rates = await Promise.all(['copied.mkv', 'slow.mkv'].map(async (file) => (await probeMedia(at(file))).video?.frameRate));
  expect(rates).toEqual([rational(60), rational(25, 2)]);
});

test('what is no media file says so', async () => {
  writeFileSync(at('letter.mp4'), 'Dear Anna');
  await expect(probeMedia(at('letter.mp4'))).rejects.toThrow(/^ffprobe failed for letter.mp4: .*Invalid data/);
  await expect(probeMedia(at('gone.mp4'))).rejects.toThrow(`File not found: ${at('gone.mp4')}`);
});

test.each([
  ['HLS', (film: string) => `#EXTM3U\n#EXT-X-TARGETDURATION:9\n#EXTINF:9,\n${film}\n#EXT-X-ENDLIST\n`],
  ['FFmpeg\'s own', (film: string) => `ffconcat version 1.0\nfile '${path.basename(film)}'\n`],
  ['DASH', (film: string) => `<?xml version="1.0"?><MPD xmlns="urn:mpeg:dash:schema:mpd:2011" profiles="urn:mpeg:dash:profile:isoff-on-demand:2011" type="static">
    <Period><AdaptationSet mimeType="video/mp4"><Representation id="1"><BaseURL>${film}</BaseURL></Representation></AdaptationSet></Period></MPD>`],
  ['SDP', () => 'v=0\no=- 0 0 IN IP4 127.0.0.1\ns=x\nc=IN IP4 127.0.0.1\nt=0 0\nm=video 5004 RTP/AVP 32\n'],
])('a playlist (%s) with a film\'s name brings in nothing', async (_, textFor) => {
  // The film exists beside the list, so a list that was followed would be described like a film
  // instead of being refused. The ending .avi gives no hint of a list.
  writeFileSync(at('list.avi'), textFor(at('film.mp4')));
  await expect(probeMedia(at('list.avi'))).rejects.toThrow(/^ffprobe failed for list.avi: .*(Invalid (data|argument))/);
});

test('a photo is the file that was named, whatever its name looks like and whatever it holds', async () => {
  await make('-f', 'lavfi', '-i', 'color=red:s=16x16', '-frames:v', '1', at('Photo 1.jpg'));
  // FFmpeg's usual writer of images would put a number in place of %d, and its reader would take
  // the name for a pattern that Photo 1.jpg fits. The pipe format writes to the name as it stands.
  // Size and codec then tell which of the two was read.
  await make('-f', 'lavfi', '-i', 'color=red:s=32x32', '-frames:v', '1', '-c:v', 'png', '-f', 'image2pipe', at('Photo %d.jpg'));
  expect(await probeMedia(at('Photo %d.jpg'))).toMatchObject({ video: { codec: 'png', width: 32 } });
  expect(await probeMedia(at('Photo 1.jpg'))).toMatchObject({ video: { codec: 'mjpeg', width: 16 } });
});

// The 7 is what comes back when the text gives no usable fraction, and that includes a zero: no
// rate or aspect can be 0. A denominator of 0 counts as 1, so 4/0 is 4.
test.each([
  ['60/2', rational(30)], ['25', rational(25)], ['4/0', rational(4)], ['0/1', rational(7)], [undefined, rational(7)], ['x', rational(7)],
])('%s is a fraction', (text, expected) => expect(parseRational(text, rational(7))).toEqual(expected));

test('a program that writes too much is ended, and of its errors the end is kept', async () => {
  await expect(run('yes', [], 10_000)).rejects.toThrow('yes: output exceeded 10000 bytes');
  await expect(run('/no/such/program', [])).rejects.toThrow('ENOENT');
  // Together they are 64,003 characters, of which the last 32,000 stay: 31,997 and the 3 of the
  // end.
  expect(appendErrorText('a'.repeat(64_000), 'end')).toBe(`${'a'.repeat(31_997)}end`);
  // A program ended by a signal has no exit code in Node. It has to count as failed, or callers
  // that only test the code would take its output for complete.
  expect((await run('sh', ['-c', 'kill -9 $$'])).code).toBe(1);
  expect(fieldOrderOf('bt')).toBe('lower-first');
});

test('an FFmpeg folder keeps its programs in bin or beside itself', () => {
  const own = at('engine');
  // The folder doesn't exist yet, so the programs are expected next to it. Once it does, each is
  // looked for by itself: ffmpeg is found in bin, while ffprobe, which isn't there, is expected in
  // the folder itself. An empty file is enough to be found.
  expect(toolsIn(own, 'linux')).toEqual({ ffmpeg: at('ffmpeg'), ffprobe: at('ffprobe') });
  mkdirSync(path.join(own, 'bin'), { recursive: true });
  writeFileSync(path.join(own, 'bin/ffmpeg'), '');
  expect(toolsIn(own, 'linux')).toEqual({ ffmpeg: path.join(own, 'bin/ffmpeg'), ffprobe: path.join(own, 'ffprobe') });
});

test('only FFmpeg loads the libraries that lie beside it', async () => {
  // A copy, since useMediaToolsIn changes the shared object itself.
  const system = { ...DEFAULT_TOOLS };
  const own = at('own');
  mkdirSync(path.join(own, 'bin'), { recursive: true });
  writeFileSync(path.join(own, 'bin/ffmpeg'), '#!/bin/sh\nprintf %s "$LD_LIBRARY_PATH"', { mode: 0o755 });
  useMediaToolsIn(own);
  // Only the first folder counts, as those that were set before may follow it.
  const heard = async (command: string, ...args: string[]) => (await run(command, args)).stdout.toString().split(':')[0];
  expect([await heard(DEFAULT_TOOLS.ffmpeg), await heard('sh', '-c', 'printf %s "$LD_LIBRARY_PATH"')])
    .toEqual([path.join(own, 'lib'), process.env.LD_LIBRARY_PATH ?? '']);
  // Later calls would otherwise still run the script, which prints a path and no version.
  Object.assign(DEFAULT_TOOLS, system);
});

test('the build tells what it can do', async () => {
  expect(await ffmpegVersion()).toMatch(/^ffmpeg version/);
  const encoders = await availableEncoders();
  expect(encoders).toEqual(expect.arrayContaining(['gif', 'libvpx', 'aac']));
  expect(encoders).not.toContain('');
});
