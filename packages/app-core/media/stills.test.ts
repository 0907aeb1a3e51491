/*
 * Makes small films, sounds and photos with FFmpeg in a temporary folder, then checks the stills
 * and copies that the code under test makes of them. A typical test describes its source through
 * knownMedia, has a still or a copy made of it, and reads the result back by its colours, the
 * numbers seen on its frames, its beeps or what a probe says. The films made before the tests are
 * shared, and the concurrent tests run at the same time: so a test must leave the shared files as
 * they are and write under names that no other one uses.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { beepsIn, FORMATS, makeShot, numbersOn, SHOTS } from '../../../test/footage';
import { knownMedia } from './knownMedia';
import { probeMedia } from './probe';
import { programPath } from './programs';
import { run } from './run';
import { decodeAudioRange } from './sound';
import { decodeStill, exportStill, generateThumbnail, photoAsPng } from './stills';
import { buildTranscodeArgs, transcode } from './transcode';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-stills-'));
/**
 * Tests pass bare names through here, so what they write goes away with the folder at the end.
 */
const at = (name: string) => path.join(folder, name);
/**
 * Three seconds at this rate are 89.9 frames, which come out as 90, numbered 0 to 89. The times
 * and numbers in the tests below rest on that length.
 */
const shot = { ...SHOTS.master, size: [640, 360], seconds: 3 } as const;
const RATE = 30_000 / 1001;

const make = async (...args: string[]) => {
  // The `-y` matters where a test puts a new file in the place of an old one, as with sent.jpg:
  // without it FFmpeg wouldn't overwrite.
  const { code, stderr } = await run('ffmpeg', ['-v', 'error', '-y', ...args]);
  if (code) throw new Error(stderr);
};

// The three are made side by side, and no test begins before the last of them is done.
beforeAll(() => Promise.all([
  makeShot(folder, shot),
  makeShot(folder, { ...SHOTS.upright, seconds: 1 }),
  // BT.709, as all HD films are, without saying so.
  make('-f', 'lavfi', '-i', 'color=red:s=1280x720:r=25:d=0.4,format=rgb24,scale=out_color_matrix=bt709,format=yuv422p10le', '-c:v', 'prores_ks', at('red.mov')),
]));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Red, green and blue in the middle of a picture, as other programs read it. */
async function colorOf(file: string): Promise<number[]> {
  // The name may hold a per cent sign: `image2pipe` with `file:` opens just that file, where
  // FFmpeg's usual reader of images could take `%d` for a numbered series. The crop takes the
  // middle 2 × 2 pixels, and scaling them to one leaves three bytes.
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-f', 'image2pipe', '-i', `file:${file}`, '-frames:v', '1', '-vf', 'crop=2:2,scale=1:1', '-pix_fmt', 'rgb24', '-f', 'rawvideo', '-']);
  return [...stdout];
}

test.concurrent.each(['png', 'jpg', 'tif', 'webp', 'dpx'])('the picture at a time is written as %s, in its colours', async (ending) => {
  const source = await knownMedia.picture(at('red.mov'));
  // No pattern for the names of many.
  const file = await exportStill(source, 0.2, at(`100%d.${ending}`), 320);
  const [red, green, blue] = await colorOf(file);
  // The limits leave room for lossy formats but not for the wrong matrix: this red, stored by
  // BT.709 and read by BT.601, would come out at about 233.
  expect([red! > 240, green! < 12, blue! < 12]).toEqual([true, true, true]);
  // Only the width was asked for. The height follows from the shape: 320 × 720 / 1280 = 180.
  expect((await probeMedia(file)).video).toMatchObject({ width: 320, height: 180 });
});

test.concurrent('stills show the frame that is on screen, and none after the end', async () => {
  const source = await knownMedia.picture(at(shot.file));
  // 7 and 8 are neighbours, so a still that is one frame off shows up.
  for (const frame of [0, 7, 8, 41]) {
    // A hundredth of a frame past its start is still that frame: 7.01 / RATE seconds times the
    // rate is 7.01 again, which is rounded down to 7.
    await generateThumbnail(source, (frame + 0.01) / RATE, at(`thumbnail ${frame}.jpg`));
    expect(await numbersOn(at(`thumbnail ${frame}.jpg`))).toEqual([frame]);
  }
  // A time before the film counts as its first frame, so a whole picture comes back: 32 × 18
  // pixels of 4 bytes, 2304 in all.
  expect((await decodeStill(source, -1, 32, 18)).length).toBe(32 * 18 * 4);
  // 9 seconds would be frame 269 of a film that has 90. What tells is the number of bytes that
  // arrive, which isn't that of a whole picture.
  await expect(decodeStill(source, 9, 32, 18)).rejects.toThrow('frame decode failed: there is no picture at that time');
  // The same reason under another heading. Here it is found by looking for the written file, which
  // must exist and not be empty.
  await expect(exportStill(source, 9, at('none.png'))).rejects.toThrow('export frame failed: there is no picture at that time');
  expect(existsSync(at('none.png'))).toBe(false);
});

/**
 * Width and height are a box to fit into, not the size of the result.
 */
const PROXY = { format: 'h264', width: 960, height: 540, targetBitrateMbps: 4, profile: 'main' } as const;

test.concurrent('a copy for editing fits into its size, upright films too, and plays everywhere', async () => {
  const source = await knownMedia.picture(at(SHOTS.upright.file));
  await transcode(source.path, at('upright.mp4'), PROXY, { source, streams: (await probeMedia(source.path)).audio });
  // At 540 lines a 9:16 picture would be 303.75 pixels wide. 304 is the nearest even width, which
  // H.264 with halved colour needs.
  expect(await probeMedia(at('upright.mp4'))).toMatchObject({ video: { codec: 'h264', width: 304, height: 540, bitDepth: 8 }, audio: [{ codec: 'aac' }] });
  const master = await knownMedia.picture(at(shot.file));
  await transcode(master.path, at('master.mp4'), PROXY, { source: master });
  // The film is smaller than the box and keeps its size: copies aren't enlarged.
  expect((await probeMedia(at('master.mp4'))).video).toMatchObject({ width: 640, height: 360, colorTransfer: 'bt709' });
  expect(await numbersOn(at('master.mp4'))).toEqual(Array.from({ length: 90 }, (_, frame) => frame));
});

// Both cases run at once, so the format is part of the names of the film and of its copy.
test.concurrent.each([PROXY, { format: 'prores' }])("a copy of a phone's film shows each frame at its time, also where the phone left some out: %o", async (settings) => {
  const copy = at(`${settings.format} of a phone.mov`);
  const source = await knownMedia.picture(await makeShot(folder, { ...SHOTS.phone, file: `${settings.format}.mp4`, size: [320, 180], seconds: 4, darkFrom: 2 }));
  await transcode(source.path, copy, settings, { source });
  // How many frames after its own place a number is seen. If the copy shows 10, 10, 12 at the
  // places 10, 11, 12, this gives 0, 1, 0. Less than 0 would be a picture before its time, and a
  // value that keeps growing would be a copy that falls behind.
  const late = (await numbersOn(copy)).map((number, frame) => frame - number);
  // Where frames are missing, the one before stands longer.
  expect([late.length > 115, Math.min(...late), Math.max(...late) < 4]).toEqual([true, 0, true]);
});

// At this rate 0.05 seconds are 1.5 frames and 0.09 are 2.7, so neither lead is a whole number of
// frames.
test.concurrent.each([0.05, 0.09])('a copy of a film whose sound begins %s seconds earlier begins with the same frame', async (ahead) => {
  const film = ['-i', at(shot.file)];
  const [early, copy] = [at(`${ahead} early.mov`), at(`${ahead} early.mp4`)];
  // The film is opened twice and only the second opening is delayed. The picture comes from that
  // one and the sound from the first, both copied without encoding.
  await make(...film, '-itsoffset', String(ahead), ...film, '-map', '1:v', '-map', '0:a', '-c', 'copy', early);
  const source = await knownMedia.picture(early);
  await transcode(source.path, copy, PROXY, { source, streams: (await probeMedia(source.path)).audio });
  // A repeated 0 would mean that the lead of the sound was filled up with picture, a missing one
  // that frames were cut off with it.
  expect((await numbersOn(copy)).slice(0, 4)).toEqual([0, 1, 2, 3]);
  expect((await knownMedia.picture(copy)).beginning).toBeCloseTo(source.beginning, 1);
});

test.concurrent.each([['prores', 'mov'], ['mxf-op1a', 'mxf'], ['avi', 'avi']])('a part becomes %s with its own frames, sound and timecode', async (format, ending) => {
  const source = await knownMedia.picture(at(shot.file));
  // The timecode is that of the whole film's first frame, not of the part's.
  const trim = { startSeconds: 31 / RATE, durationSeconds: 30 / RATE, startTimecode: '23:59:59:10' };
  const made = at(`part.${ending}`);
  await transcode(source.path, made, { format, ...format === 'mxf-op1a' && { profile: 'dnxhr_sq' } }, { source, trim, streams: (await probeMedia(source.path)).audio });
  expect(await numbersOn(made)).toEqual(Array.from({ length: 30 }, (_, frame) => 31 + frame));
  const { audio: [sound], startTimecode } = await probeMedia(made);
  // The part begins 31 frames after 23:59:59:10. The first 20 of them reach midnight, where the
  // count starts again at 00:00:00:00, and 11 are left.
  expect(startTimecode).toBe('00:00:00:11');
  // 30 frames last 1.001 seconds. The margin is a little more than one frame, which is 0.033.
  expect(Math.abs(sound!.durationSeconds - 30 / RATE)).toBeLessThan(0.04);
});

test.concurrent.each([['prores', 'mov'], ['h264', 'mp4']])('a sound that begins after its picture does so in a part as %s, too', async (format, ending) => {
  const tone = ['-itsoffset', '0.7', '-f', 'lavfi', '-i', 'sine=f=500:d=2'];
  await make('-f', 'lavfi', '-i', 'testsrc=s=128x96:r=25:d=3', ...tone, '-c:v', 'mpeg4', '-c:a', 'pcm_s16le', at(`late ${ending}.mkv`));
  const source = await knownMedia.picture(at(`late ${ending}.mkv`));
  const made = at(`late part.${ending}`);
  // The tone starts at 0.7 seconds and the part at 0.2, so 0.5 seconds of silence must remain
  // before it.
  await transcode(source.path, made, { format }, { source, trim: { startSeconds: 0.2, durationSeconds: 2 }, streams: (await probeMedia(source.path)).audio });
  const [sound] = await decodeAudioRange(made, 0, 1, 48_000, 1);
  // With no tone at all, `findIndex` gives -1 and the time comes out near 0, which fails as well.
  expect(sound!.findIndex((sample) => Math.abs(sample) > 0.02) / 48_000).toBeCloseTo(0.5, 1);
});

test.concurrent('a part of a tape on MPEG-2 begins with its own frame and sound', async () => {
  // With `-g 15` a frame that can be decoded alone comes at least every 15 frames, and `-bf 2`
  // stores frames in another order than they are shown. Seeking to any frame must therefore decode
  // from an earlier one.
  await makeShot(folder, {
    file: 'Tape.mpg', size: [320, 180], seconds: 7, rate: '25', codec: ['-c:v', 'mpeg2video', '-b:v', '600k', '-g', '15', '-bf', '2', '-c:a', 'mp2', '-f', 'vob'],
  });
  const source = await knownMedia.picture(at('Tape.mpg'));
  const streams = (await probeMedia(source.path)).audio;
  for (const first of [121, 125]) {
    await transcode(source.path, at('tape.mov'), { format: 'prores' }, { source, trim: { startSeconds: first / 25, durationSeconds: 1 }, streams });
    expect(await numbersOn(at('tape.mov'))).toEqual(Array.from({ length: 25 }, (_, frame) => first + frame));
    // The beep at 5.5 seconds of the tape must move along with the cut: to 0.66 for frame 121 and
    // to 0.5 for frame 125.
    expect(await beepsIn(at('tape.mov'))).toEqual([expect.closeTo(5.5 - first / 25, 1)]);
  }
});

test.concurrent('what is transparent in a WebM stays so in its copy, and in films of any depth', async () => {
  // Alpha is 255 in the columns 0 to 31 and 0 from 32 on. The doubled backslashes leave one for
  // FFmpeg, which would otherwise take the commas for the ends of filters.
  const half = 'color=red:s=64x64:r=25:d=0.4,format=yuva420p,geq=lum=lum(X\\,Y):cb=cb(X\\,Y):cr=cr(X\\,Y):a=255*lt(X\\,32)';
  await make('-f', 'lavfi', '-i', half, '-c:v', 'libvpx-vp9', '-deadline', 'realtime', at('logo.webm'));
  const source = await knownMedia.picture(at('logo.webm'));
  await transcode(source.path, at('logo.mov'), { format: 'prores', profile: '4', pixelFormat: 'yuva444p10le' }, { source });
  // These are made from the ProRes copy, so they also depend on its alpha having been kept. They
  // hold 16 and 12 bits per channel.
  for (const [name, codec] of Object.entries({ 'deep.mov': ['png', 'rgba64be'], 'master.mov': ['cfhd', 'gbrap12le'] })) {
    await make('-i', at('logo.mov'), '-c:v', codec[0]!, '-pix_fmt', codec[1]!, at(name));
  }
  for (const name of ['logo.webm', 'logo.mov', 'deep.mov', 'master.mov']) {
    const picture = await knownMedia.picture(at(name));
    const pixels = await decodeStill(picture, 0.1, 64, 64);
    // Pixels 8 and 56 of the top row, at four bytes each: one well inside the opaque half, one
    // well inside the transparent half, away from the edge that compression blurs.
    const [left, right] = [pixels.subarray(4 * 8, 4 * 9), pixels.subarray(4 * 56, 4 * 57)];
    // The name stands in both lists only so that a failure tells which file it was.
    expect([name, picture.video.hasAlpha, left[0]! > 240, left[3]! > 240, right[3]! < 10]).toEqual([name, true, true, true, true]);
  }
});

test.concurrent('a file of sound has the channels of all streams, for as long as the longest', async () => {
  // Two streams with one channel each, the first a second long and the second two.
  const tones = [[300, 1], [600, 2]].flatMap(([hz, seconds]) => ['-f', 'lavfi', '-i', `sine=${hz}:d=${seconds}`]);
  await make(...tones, '-map', '0', '-map', '1', at('streams.mov'));
  await transcode(at('streams.mov'), at('streams.wav'), { format: 'wav' }, { streams: (await probeMedia(at('streams.mov'))).audio });
  const { audio } = await probeMedia(at('streams.wav'));
  expect(audio).toMatchObject([{ channels: 2, durationSeconds: expect.closeTo(2, 1) as number }]);
  // The second stream alone, of which the first second is as loud as the last.
  await transcode(at('streams.mov'), at('second.wav'), { format: 'wav' }, { streams: (await probeMedia(at('streams.mov'))).audio, channels: [1] });
  // From 1.5 seconds on, the first stream has already ended, so a byte other than 0 can only come
  // from the second.
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-ss', '1.5', '-i', at('second.wav'), '-f', 'f32le', '-']);
  expect([(await probeMedia(at('second.wav'))).audio[0]!.channels, stdout.some((byte) => byte !== 0)]).toEqual([1, true]);
});

test.concurrent.each(FORMATS.filter(({ silence, file }) => silence || /webm|MTS/.test(file)))('the sound of $file alone begins with its picture', async (film) => {
  await makeShot(folder, film);
  const source = await knownMedia.picture(at(film.file));
  const sound = at(`${film.file} alone.wav`);
  await transcode(source.path, sound, { format: 'wav' }, { source, streams: (await knownMedia.sound(source.path)).audio });
  // Times are compared in tenths of a second: beeps at 0.5 and 1.5 become 5 and 15. Where the film
  // has `silence`, the first beep is missing and the other must still be at 1.5, not moved
  // forward.
  expect((await beepsIn(sound)).map((time) => Math.round(time * 10))).toEqual(film.silence ? [15] : [5, 15]);
});

test.concurrent('sound alone, and what can\'t be made', async () => {
  await transcode(at(shot.file), at('sound.wav'), { format: 'wav' }, { streams: (await probeMedia(at(shot.file))).audio });
  expect(await probeMedia(at('sound.wav'))).toMatchObject({ audio: [{ codec: 'pcm_s24le' }] });
  // Only the arguments are looked at and nothing is encoded, so this holds on machines without
  // Windows' Media Foundation, too.
  expect(buildTranscodeArgs('/a.mov', '/a.mp4', {}, undefined, await knownMedia.picture(at('red.mov')))).toContain('h264_mf');
  // The message must hold FFmpeg's own reason after the heading, not just the fact that it failed.
  await expect(transcode(at('gone.mov'), at('gone.wav'), { format: 'wav' })).rejects.toThrow(/^transcode failed: .*No such file/);
});

test.skipIf(!programPath('heif-convert'))('a phone\'s photo is seen, also when it is called a JPEG', async () => {
  await make('-f', 'lavfi', '-i', 'color=red:s=64x96,drawbox=h=48:color=blue:t=fill', '-frames:v', '1', at('photo.jpg'));
  const jpeg = readFileSync(at('photo.jpg'));
  // The phone's note that it was held upright, which has been seen to in the picture.
  const upright = Buffer.from('ffe1002245786966000049492a0008000000010012010300010000000600000000000000', 'hex');
  // The note goes right after the two bytes with which a JPEG begins, ahead of everything else in
  // it.
  writeFileSync(at('photo.jpg'), Buffer.concat([jpeg.subarray(0, 2), upright, jpeg.subarray(2)]));
  await run('heif-enc', [at('photo.jpg'), '-o', at('photo.heic')]);
  // From here on the ending says JPEG while the bytes are HEIC, so the content has to decide how
  // it is read.
  renameSync(at('photo.heic'), at('sent.jpg'));
  expect(await probeMedia(at('sent.jpg'))).toMatchObject({ fileName: 'sent.jpg', video: { width: 64, height: 96 } });
  // The box drawn over the upper 48 of 96 lines is blue, so the first pixel is blue if the photo
  // is upright.
  const [red, , blue] = await decodeStill(await knownMedia.picture(at('sent.jpg')), 0, 64, 96);
  expect([red! < 60, blue! > 200]).toEqual([true, true]);
  // A true JPEG in its place is read itself.
  await make('-f', 'lavfi', '-i', 'color=red:s=32x48', '-frames:v', '1', at('sent.jpg'));
  // The path is the one probed above. An answer remembered by path alone would still say 64 × 96.
  expect(await probeMedia(at('sent.jpg'))).toMatchObject({ video: { width: 32, height: 48 } });
});

test.skipIf(!programPath('heif-convert'))('a phone\'s photo that was cut out is seen through', async () => {
  await make('-f', 'lavfi', '-i', 'color=red@0:s=64x64,format=rgba', '-frames:v', '1', at('sticker.png'));
  await run('heif-enc', [at('sticker.png'), '-o', at('sticker.heic')]);
  renameSync(at('sticker.heic'), at('sticker.jpg'));
  // Byte 3 is the alpha of the first pixel.
  expect((await decodeStill(await knownMedia.picture(at('sticker.jpg')), 0, 64, 64))[3]).toBe(0);
});

test.concurrent('a folder that is called like a photo fails as FFmpeg puts it', async () => {
  mkdirSync(at('album.jpg'));
  // EISDIR is what Node says when a folder is read as a file. The call must still fail, but with
  // another message.
  await expect(probeMedia(at('album.jpg'))).rejects.not.toThrow('EISDIR');
});

test.concurrent('a scan whose strips are JPEGs is seen, upright as its tag says', async () => {
  const scan = await knownMedia.picture(path.join(import.meta.dirname, 'testing/scan.tif'));
  // Stored 48 × 32, the upper half blue and the lower one red.
  expect(scan.video).toMatchObject({ width: 32, height: 48 });
  const pixels = await decodeStill(scan, 0, 32, 48);
  // A quarter turn clockwise brings the lower, red half to the left and the upper, blue one to the
  // right: the first pixel is red, and the last one's blue is the byte before its alpha. A turn
  // the other way would swap them.
  expect([pixels[0]! > 200, pixels.at(-2)! > 200]).toEqual([true, true]);
});

test.concurrent('a scan for print whose strips are JPEGs has the colours of its inks', async () => {
  const pixels = await decodeStill(await knownMedia.picture(path.join(import.meta.dirname, 'testing/printed.tif')), 0, 32, 24);
  // A precision of -1 allows a difference of less than 5, enough for the losses of JPEG.
  const near = (...color: number[]) => color.map((value) => expect.closeTo(value, -1) as number);
  expect([[...pixels.subarray(0, 3)], [...pixels.subarray(-4, -1)]]).toEqual([near(0xe0, 0x80, 0x20), near(0x20, 0x40, 0xa0)]);
});

test.concurrent('a damaged strip of a scan takes none of the others along', async () => {
  const scan = readFileSync(path.join(import.meta.dirname, 'testing/scan.tif'));
  // The first strip's picture.
  writeFileSync(at('damaged.tif'), scan.fill(0x55, 43, 75));
  // The first pixel shown comes from the stored lower half, so it must still be red though the
  // strip above it can't be read.
  const [red, , blue] = await decodeStill(await knownMedia.picture(at('damaged.tif')), 0, 32, 48);
  expect([red! > 200, blue! < 50]).toEqual([true, true]);
});

test.concurrent('the colours of a layered image go by its profile', async () => {
  // The format wants its numbers with the high byte first, and `swap16` turns round those of a
  // little-endian machine. Lengths of 32 bits are written as two words, the upper one 0.
  const words = (...numbers: number[]) => Buffer.from(Uint16Array.from(numbers).buffer).swap16();
  // The 12 is the length of the text after it and has to change with it.
  const profile = Buffer.concat([Buffer.from('8BIM'), words(1039, 0, 0, 12), Buffer.from('wide colours')]);
  const facts = Buffer.concat([Buffer.from('8BPS'), words(1, 0, 0, 0, 3, 0, 8, 0, 8, 8, 3, 0, 0, 0, profile.length), profile]);
  // The planes follow each other at 64 bytes each for 8 × 8 pixels: red full, green and blue
  // empty.
  writeFileSync(at('layers.psd'), Buffer.concat([facts, Buffer.alloc(6), Buffer.alloc(64, 255), Buffer.alloc(128)]));
  const source = await knownMedia.picture(at('layers.psd'));
  // `iCCP` is the part of a PNG that holds a colour profile, so finding it shows that the profile
  // came along. The still has plain bytes and must be pure red.
  expect([[...(await decodeStill(source, 0, 8, 8)).subarray(0, 3)], (await photoAsPng(source, 8)).includes('iCCP')]).toEqual([[255, 0, 0], true]);
});
