/*
 * Decodes films with real FFmpeg processes and checks that FrameDecoder hands out the right
 * pictures from as few programs as it should. Films are written into one temporary folder,
 * knownMedia looks into them, and the requests made from that go to a decoder. Where frames
 * matter, numberOn reads the number drawn into a picture, so a picture that is off by one shows.
 * Concurrent tests bring a decoder of their own; the others share one and watch its programs
 * through /proc, which needs Linux.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { TestContext } from 'vitest';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Shot } from '../../../test/footage';
import { FORMATS, makeShot, numbersOn, SHOTS } from '../../../test/footage';
import type { PictureRequest } from './decodeArgs';
import { FrameDecoder } from './frameDecoder';
import { knownMedia } from './knownMedia';

/**
 * The random name does more than keep runs apart: running() knows the programs of these tests by
 * this path in their arguments.
 */
const folder = mkdtempSync(path.join(tmpdir(), 'movri-frames-'));
const [width, height] = [320, 180];
const small = { size: [width, height], seconds: 3 } as const;
/**
 * The order matters, as later tests pick by position: shots[1] is 25.mov with 75 pictures,
 * shots[4] the one at 60000/1001 with about 180.
 */
const shots: readonly Shot[] = [
  ...['24000/1001', '25', '30000/1001', '50', '60000/1001'].map((rate) => ({ ...SHOTS.master, ...small, rate, file: `${rate.replace('/', '-')}.mov` })),
  { ...SHOTS.broadcast, ...small },
  // The others are variations of these.
  ...FORMATS.filter(({ file }) => /mpg|avi|wmv|ts|ogv|MOD|mkv/.test(file)),
];

beforeAll(() => Promise.all(shots.map((shot) => makeShot(folder, shot))));
const decoder = new FrameDecoder();
/** Milliseconds for a picture: nobody watches, and other tests run at the same time. */
const PATIENCE = 300_000;
// Leaves no stream of the shared decoder to the next test. It can run while concurrent tests are
// still decoding, which is why those must not use this decoder.
afterEach(() => decoder.closeAll());
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** For a test that runs beside others. */
function ownDecoder({ onTestFinished }: TestContext): FrameDecoder {
  const own = new FrameDecoder();
  onTestFinished(() => own.closeAll());
  return own;
}

/**
 * The rate is the one found in the file, so frame numbers of a request count the film's own
 * pictures.
 */
async function requestFor({ file }: Pick<Shot, 'file'>): Promise<PictureRequest> {
  const source = await knownMedia.picture(path.join(folder, file));
  return { source, width, height, frameRate: source.video.frameRate };
}

/** The number in the strip along a picture's upper edge. */
const numberOn = (picture: Buffer): number => Array.from({ length: 16 }, (_, bit) =>
  (picture[(5 * width + (bit + 0.5) * width / 16) * 4]! > 125 ? 2 ** bit : 0)).reduce((sum, value) => sum + value);

test.concurrent.for(shots)('each frame of $file is found, near and far', async (shot, running) => {
  const decoder = ownDecoder(running);
  const request = await requestFor(shot);
  // Mixes steps that a running stream can read forward to, such as 18 to 48, with jumps back to 3,
  // 2 and 7, which it has already passed.
  const wanted = [0, 1, 2, 17, 18, 48, 3, 2, 31, 32, 7, 49];
  const found: number[] = [];
  for (const frame of wanted) found.push(numberOn(await decoder.decode({ ...request, frame }, PATIENCE)));
  expect(found).toEqual(wanted);
});

test.concurrent.for<[file: string, container: string[]]>([
  ['Camcorder.mp4', []], ['Action camera.mp4', ['-use_editlist', '0']],
])('a frame of %s is found that is stored behind the next key frame', async ([file, container], running) => {
  const decoder = ownDecoder(running);
  // With key frames 16 apart and three B-frames between the others, 29 to 31 are shown before key
  // frame 32 but stored behind it. An open GOP lets them refer to pictures on both sides of it.
  const codec = ['-c:v', 'libx264', '-x264-params', 'open-gop=1:keyint=16:min-keyint=4:scenecut=0:b-adapt=0:bframes=3', '-an', ...container];
  const shot = { ...small, file, rate: '25', codec };
  await makeShot(folder, shot);
  const request = await requestFor(shot);
  const found: number[] = [];
  for (const frame of [28, 29, 30, 31, 32]) {
    found.push(numberOn(await decoder.decode({ ...request, frame }, PATIENCE)));
    // Without this, 29 to 32 would simply be read on from the stream that gave 28, and only one
    // start would be tested.
    decoder.closeAll();
  }
  expect(found).toEqual([28, 29, 30, 31, 32]);
});

test.concurrent.for([0, 10])('each frame of a tape on MPEG-2 is found wherever decoding begins, though not every picture there has a time, %d frames behind its sound', async (late, running) => {
  const decoder = ownDecoder(running);
  const shot = { ...small, seconds: 7, file: `Tape ${late}.mpg`, rate: '25', codec: ['-c:v', 'mpeg2video', '-b:v', '600k', '-g', '15', '-bf', '2', '-c:a', 'mp2', '-f', 'vob'] };
  const [tape, file] = [await makeShot(folder, shot), `${late} behind.mpg`];
  // The sound comes from the first input and the picture from the second, which is shifted by late
  // / 25 seconds: 0.4 for 10 frames. Both are copied, so the numbers in the pictures stay.
  execFileSync('ffmpeg', ['-v', 'error', '-i', tape, '-itsoffset', String(late / 25), '-i', tape, '-map', '1:v', '-map', '0:a', '-c', 'copy', '-f', 'vob', path.join(folder, file)]);
  const request = await requestFor({ file });
  // Seconds that are decoded ahead of each frame: those from one key frame to the next, and a little more.
  expect(request.source.leadIn).toBeLessThan(1.5);
  const wanted = [120, 121, 122, 123, 124, 125, 126, 127];
  const found: number[] = [];
  for (const frame of wanted) {
    // The film's clock starts with the sound: with 10 frames of delay, the picture numbered 120 is
    // due at frame 130.
    found.push(numberOn(await decoder.decode({ ...request, frame: frame + late }, PATIENCE)));
    decoder.closeAll();
  }
  expect(found).toEqual(wanted);
});

test.concurrent('a film that was trimmed without being encoded anew begins with its first picture', async (running) => {
  const decoder = ownDecoder(running);
  const [whole, trimmed] = ['Whole.mp4', 'Trimmed.mov'];
  await makeShot(folder, { ...small, file: whole, rate: '25', codec: ['-c:v', 'libx264', '-x264-params', 'scenecut=0:b-adapt=0:bframes=3', '-an'] });
  // Cuts at 0.28 seconds, the time of frame 7. A copy can't begin between key frames, so the file
  // may hold earlier pictures than those to be shown.
  execFileSync('ffmpeg', ['-v', 'error', '-ss', String(7 / 25), '-i', path.join(folder, whole), '-c', 'copy', path.join(folder, trimmed)]);
  const request = await requestFor({ file: trimmed });
  const found: number[] = [];
  for (const frame of [0, 1, 12]) found.push(numberOn(await decoder.decode({ ...request, frame }, PATIENCE)));
  // What to expect is read from the trimmed file itself, since the number of its first picture
  // depends on where the copy begins.
  const shown = await numbersOn(path.join(folder, trimmed));
  expect(found).toEqual([shown[0], shown[1], shown[12]]);
});

test.concurrent.for<[shot: string, ending: string]>([
  ['Old film.mpg', 'mpg'], ['Recording.ts', 'ts'], ['Free web.ogv', 'ogv'], ['25.mov', 'mov'], ['Television.mkv', 'mkv'],
])('the picture of %s comes as late as it should behind a sound that begins first', async ([shot, ending], running) => {
  const decoder = ownDecoder(running);
  const file = `late.${ending}`;
  const original = path.join(folder, shot);
  // 0.4 seconds are 10 frames at 25 a second, so frame 30 should show picture 20, and frames 0 and
  // 5, before the picture begins, its first one.
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', original, '-itsoffset', '0.4', '-i', original, '-map', '1:v', '-map', '0:a', '-c', 'copy', path.join(folder, file)]);
  const request = await requestFor({ file });
  const { durationSeconds } = request.source.video;
  const last = Math.round(durationSeconds * 25) - 1;
  const wanted = [0, 5, 12, 30, 14, 11, 50, last];
  const found: number[] = [];
  for (const frame of wanted) found.push(numberOn(await decoder.decode({ ...request, frame, holdsLast: true }, PATIENCE)));
  // Three seconds at 25 a second end with picture 74, two seconds with 49.
  const end = ending === 'mov' ? 74 : 49;
  // The file's clock may begin a moment before its sound.
  for (const [i, frame] of wanted.entries()) expect(Math.abs(found[i]! - Math.min(end, Math.max(0, frame - 10))), `${frame}: ${found[i]}`).toBeLessThan(2);
  expect(found.at(-1)).toBe(end);
});

/** The FFmpegs that this process runs, by their arguments. */
const running = () => readdirSync('/proc').filter((id) => Number(id)).flatMap((id) => {
  // A process can end between the listing of /proc and the reading of its entry. It then counts as
  // not running.
  try {
    // The kernel separates the arguments in cmdline by null characters.
    const [name = '', ...args] = readFileSync(`/proc/${id}/cmdline`, 'utf8').split('\0');
    return path.basename(name) === 'ffmpeg' && args.some((arg) => arg.includes(folder)) ? [Number(id)] : [];
  } catch {
    return [];
  }
});

test('frames in a row come out of one program, which stands still between them and ends when nobody wants more', async () => {
  const request = await requestFor(shots[0]!);
  await decoder.decode({ ...request, frame: 0 });
  const [program] = running();
  // The last step is the widest that is still read forward: after 9 the stream stands at 10, and
  // 57 is within 10 + 48.
  for (const frame of [1, 2, 9, 9 + 48]) {
    // Long enough to decode the whole film.
    await new Promise((resolve) => { setTimeout(resolve, 100); });
    expect([numberOn(await decoder.decode({ ...request, frame })), running()]).toEqual([frame, [program]]);
  }
  decoder.sweep(60_000);
  expect(running()).toEqual([program]);
  // Somebody who waits for long still wants it.
  process.kill(program!, 'SIGSTOP');
  const late = decoder.decode({ ...request, frame: 70 });
  // Lets decode get past its own awaits and put its question to the stream. Otherwise the sweep
  // could find a stream that nobody waits for.
  await new Promise(setImmediate);
  // With a limit below zero, no idle time is too short, so only the open request keeps the stream
  // alive.
  decoder.sweep(-1);
  process.kill(program!, 'SIGCONT');
  expect(numberOn(await late)).toBe(70);
  decoder.sweep(-1);
  // A program takes a moment to go after its stream was ended, hence the polling.
  await expect.poll(running).toEqual([]);
});

test('a film that plays backwards takes a program for many frames, whichever decoder is asked', async () => {
  const request = await requestFor(shots[4]!);
  // Three decoders take turns. They have no session in common, so what one decoded can help
  // another only through passedPictures.
  const decoders = [decoder, new FrameDecoder(), new FrameDecoder()];
  // From 160 down to 82, every second frame.
  const wanted = Array.from({ length: 40 }, (_, i) => 160 - 2 * i);
  const programs = new Set<number>();
  const found: number[] = [];
  for (const [i, frame] of wanted.entries()) {
    found.push(numberOn(await decoders[i % 3]!.decode({ ...request, frame }, PATIENCE)));
    for (const program of running()) programs.add(program);
  }
  for (const other of decoders) other.closeAll();
  expect(found).toEqual(wanted);
  // A new start for each step back would take 40 programs.
  expect(programs.size).toBeLessThan(6);
});

test('a film that is read backwards at several places at once takes no more programs for each of them', async () => {
  const request = await requestFor(shots[4]!);
  // The readers go through 170 to 131, 115 to 76 and 60 to 21, so none comes to frames of another.
  const readers = [170, 115, 60].map((last) => ({ last, own: new FrameDecoder() }));
  const programs = new Set<number>();
  const found: number[][] = [[], [], []];
  for (let step = 0; step < 40; step++) {
    // All three ask at the same time, and the next step waits for the slowest.
    await Promise.all(readers.map(async ({ last, own }, i) => {
      found[i]!.push(numberOn(await own.decode({ ...request, frame: last - step }, PATIENCE)));
    }));
    for (const program of running()) programs.add(program);
  }
  for (const { own } of readers) own.closeAll();
  expect(found).toEqual(readers.map(({ last }) => Array.from({ length: 40 }, (_, step) => last - step)));
  // Four programs for each reader's 40 frames, ten frames a program on average.
  expect(programs.size).toBeLessThanOrEqual(3 * 4);
});

test('an FFmpeg that is killed in mid-film is replaced unseen', async () => {
  const request = await requestFor(shots[1]!);
  await decoder.decode({ ...request, frame: 20 });
  for (const id of running()) process.kill(id, 'SIGKILL');
  // Frame 21 is next in the stream that was killed. decode sees that it crashed and starts another
  // instead of passing the error on.
  for (const frame of [21, 22, 40]) expect(numberOn(await decoder.decode({ ...request, frame }))).toBe(frame);
});

test('frames that a film doesn\'t have fail, or are its last', async () => {
  const request = await requestFor(shots[1]!);
  // The film's 75 pictures are counted from 0, so 75 is the first that is missing.
  await expect(decoder.decode({ ...request, frame: 75 })).rejects.toThrow('decoder ended before the requested frame');
  expect(numberOn(await decoder.decode({ ...request, holdsLast: true, frame: 75 }))).toBe(74);
});

test('a program that stands still is not waited for', async () => {
  const request = await requestFor(shots[1]!);
  await decoder.decode({ ...request, frame: 0 });
  for (const id of running()) process.kill(id, 'SIGSTOP');
  // Frame 40 is near enough to be asked of the halted stream. It didn't crash, so its timeout
  // reaches the caller and no new program is tried.
  await expect(decoder.decode({ ...request, frame: 40 }, 200)).rejects.toThrow('decode timed out for frame 40 of 25.mov');
});

test.each([
  ['an HD film that doesn\'t tell how they are stored', 'red.mov', ['-pix_fmt', 'yuv422p10le', '-c:v', 'prores_ks']],
  ['a film in VP8 that was made of one in HD', 'red.webm', ['-c:v', 'libvpx', '-qmax', '4', '-b:v', '9M', '-deadline', 'realtime', '-colorspace', 'bt709']],
])('a picture keeps the colours of %s', async (_, name, codec) => {
  const film = path.join(folder, name);
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=red:s=1280x720:r=25:d=0.2,format=rgb24,scale=out_color_matrix=bt709,format=yuv422p10le', ...codec, film]);
  const source = await knownMedia.picture(film);
  const request = { source, width: 64, height: 36, frameRate: source.video.frameRate, frame: 1 };
  // The first three bytes are the upper left pixel, as pixels are RGBA unless a request says
  // otherwise.
  const [red, green, blue] = await decoder.decode(request);
  expect([red! > 245, green! < 5, blue! < 5]).toEqual([true, true, true]);
  const planes = await decoder.decode({ ...request, pixels: 'yuv420p' });
  // The first byte of each plane: 64 × 36 of brightness, then two colour planes of a quarter of
  // that. 63, 102 and 240 are pure red by BT.709 in limited range; by BT.601 its brightness would
  // be about 81.
  expect([0, 64 * 36, 64 * 36 * 1.25].map((at) => planes[at]!).map((value, i) => Math.abs(value - [63, 102, 240][i]!) <= 1)).toEqual([true, true, true]);
});

test.each(['gray', 'bgr24', 'yuv444p'])('grey stays grey in a film of %s', async (pixels) => {
  const film = path.join(folder, `${pixels}.nut`);
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `color=0x666666:s=64x36:r=25:d=0.2,format=${pixels}`, '-c:v', 'rawvideo', film]);
  const source = await knownMedia.picture(film);
  const picture = await decoder.decode({ source, width: 64, height: 36, frameRate: source.video.frameRate, frame: 1, pixels: 'yuv420p' });
  // Behind the brightness lie both colour planes, where 128 means no colour. The set shows that no
  // byte differs.
  expect(new Set(picture.subarray(64 * 36))).toEqual(new Set([128]));
});

test.each([['rawvideo', true], ['zmbv', false]])('a film of %s whose colours are in a palette is not black where somebody jumps into it, and read from its start: %s', async (codec, isReadWhole) => {
  const film = path.join(folder, `palette ${codec}.avi`);
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=white:s=64x36:r=25:d=3,format=pal8', '-c:v', codec, '-g', '25', film]);
  const source = await knownMedia.picture(film);
  // An infinite lead-in makes decoding begin at the film's start, however late the wanted frame
  // is.
  expect(source.leadIn === Infinity).toBe(isReadWhole);
  // Frame 60 lies 2.4 seconds into the film, far behind its first picture.
  const picture = await decoder.decode({ source, width: 64, height: 36, frameRate: source.video.frameRate, frame: 60 });
  // The film is white throughout, so even the darkest byte must be bright. A picture without its
  // palette would have bytes near 0.
  expect(Math.min(...picture)).toBeGreaterThan(100);
});
