/*
 * Runs the media services through the handlers of a whole host, as the window's requests would, on
 * real files and with the real FFmpeg. One context, one host and one film of two seconds are made
 * before the tests and shared by them, so files that a test leaves in the folder are there for the
 * next ones. The film itself must stay unchanged throughout, and the last test compares its bytes.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeShot, numbersOn, SHOTS } from '../../../../test/footage';
import type { MediaInfo } from '../../../core/model/media';
import { TestContext } from '../../services/testContext';
import { createHost } from '../index';

let context: TestContext;
let host: ReturnType<typeof createHost>;
let film = '';
/**
 * Handlers take their arguments as one array. The host is looked up at each call, because it
 * exists only after beforeAll.
 */
const ask = (name: string, ...args: unknown[]) => Promise.resolve(host.handlers[`sx:media.${name}`]!(args));

beforeAll(async () => {
  context = new TestContext();
  host = createHost(context);
  film = await makeShot(context.root, { ...SHOTS.master, size: [320, 180], seconds: 2 });
});
afterAll(() => {
  // Asked before the folder goes, as the shared decoder may still have streams open on the film.
  void ask('releaseDecoders');
  context.dispose();
});

test('files are written whole, with their folder, added to and copied', async () => {
  const file = context.at('new/folder/notes.txt');
  // Seven bytes in UTF-8, as ü and ß take two each. With the added 33, an exclamation mark, there
  // are eight: a limit of 8 still lets the file through, 7 doesn't.
  await ask('writeFile', file, 'Grüße');
  await ask('appendFile', file, new Uint8Array([33]));
  expect(Buffer.from(await ask('readFile', file) as Uint8Array).toString()).toBe('Grüße!');
  expect(await ask('readFile', file, 8)).toHaveLength(8);
  await expect(ask('readFile', file, 7)).rejects.toThrow('The file is too large');
  expect(await ask('copyFile', file, context.at('copy.txt'))).toBe(context.at('copy.txt'));
  expect(await ask('copyFile', file, context.at('copy.txt'), { beside: true })).toBe(context.at('copy (2).txt'));
  // A film's name may be as long as disks allow, and what is made of it gets a few letters more.
  expect(await ask('copyFile', file, context.at(`${'a'.repeat(251)}_rendered.mov`), { beside: true })).toBe(context.at(`${'a'.repeat(251)}.mov`));
  // A copy without "beside" replaces copy.txt, while the numbered copy keeps the older text.
  await ask('writeFile', file, 'new');
  await ask('copyFile', file, context.at('copy.txt'));
  expect(['copy.txt', 'copy (2).txt'].map((name) => readFileSync(context.at(name), 'utf8'))).toEqual(['new', 'Grüße!']);
  expect(readdirSync(context.root).filter((name) => name.includes('movri-'))).toEqual([]);

  // Deleting a file that is already gone counts as done, so the second answer is true as well. A
  // relative path is answered with false, not with an error.
  expect([await ask('deleteFile', file), await ask('deleteFile', file), await ask('deleteFile', 'notes.txt')]).toEqual([true, true, false]);
  expect([await ask('exists', file), await ask('exists', context.at('copy.txt')), await ask('exists', 7)]).toEqual([false, true, false]);
  // The first path is missing or relative, or, for copyFile, the second one is relative; each call
  // has to fail before it touches the disk.
  for (const [name, ...args] of [['readFile'], ['writeFile', 'a', 'b'], ['copyFile', '/a', 'b'], ['makeDirectory', 'a'], ['probe', 'a.mov']]) {
    await expect(ask(name!, ...args)).rejects.toThrow('not an absolute path');
  }
  await expect(ask('writeFile', file, { text: 'x' })).rejects.toThrow('neither text nor bytes');
});

test('pictures and sound of a film are answered as bytes', async () => {
  expect(await ask('probe', film)).toMatchObject({ video: { codec: 'prores' } });
  const request = { path: film, width: 32, height: 18, frameRate: { num: 30_000, den: 1001 }, frame: 9 };
  expect(await ask('decodeFrame', request)).toHaveLength(32 * 18 * 4);
  expect(await ask('decodeStill', film, 0.5, 16, 9)).toHaveLength(16 * 9 * 4);
  // A tenth of a second at 8,000 samples a second is 800, in one array for each of the two
  // channels.
  const sound = await ask('decodeAudio', film, 0.5, 0.1, 8000, 2) as Float32Array[];
  expect(sound.map(({ length }) => length)).toEqual([800, 800]);
  expect(await ask('waveform', film)).toMatchObject({ bucketsPerSecond: 200 });
  // Each entry spoils one field of a request that is otherwise good, so the refusal can come only
  // from that field.
  for (const bad of [{ width: 0 }, { height: 2.5 }, { frame: -1 }, { frameRate: { num: 1, den: 0 } }, { frameRate: null }]) {
    await expect(ask('decodeFrame', { ...request, ...bad })).rejects.toThrow(/^no such/);
  }
  // A speed must be a number. Text is refused whole, so nothing behind its comma can become a
  // filter of its own.
  await expect(ask('decodeAudio', film, 0, 1, 48_000, 2, '1,volume=9')).rejects.toThrow('no such speed');
});

test('films of equal names in different folders have thumbnails of their own', async () => {
  mkdirSync(context.at('B'));
  const other = context.at(`B/${path.basename(film)}`);
  // The second film has inverted colours. If both thumbnails went to one file, the two reads would
  // be equal.
  execFileSync('ffmpeg', ['-v', 'error', '-i', film, '-vf', 'negate', '-c:v', 'prores_ks', other]);
  const [one, two] = await Promise.all([film, other].map((file) => ask('thumbnail', file, 0.5))) as [string, string];
  expect(path.dirname(one)).toBe(context.at('data/Scratch/Thumbnails'));
  expect(readFileSync(one).equals(readFileSync(two))).toBe(false);
  // The film ends after two seconds, so there is no picture to take at 99.
  await expect(ask('thumbnail', film, 99)).rejects.toThrow('thumbnail failed: there is no picture at that time');
  expect(await ask('exportStill', film, 0.5, context.at('stills/Frame.png'))).toBe(context.at('stills/Frame.png'));
  // Reads the number that is visible in the picture, which shows that the right moment was taken
  // and not just that a file came out.
  expect(await numbersOn(context.at('stills/Frame.png'))).toEqual([14]);
});

test('a film is never replaced by what is made of it, by whatever path it is reached', async () => {
  // The link leads back to the folder that it lies in, so the film has a second path that differs
  // as text but is the same file.
  symlinkSync(context.root, context.at('link'));
  const before = readFileSync(film);
  const reached = context.at(`link/${path.basename(film)}`);
  await expect(ask('transcode', film, reached, { format: 'prores' })).rejects.toThrow('can\'t take the place');
  // Copying a file onto itself does nothing and is no error, unlike the transcode above, which is
  // refused.
  await ask('copyFile', film, reached);
  expect(readFileSync(film).equals(before)).toBe(true);

  const trim = { startSeconds: 0.5, durationSeconds: 0.5 };
  // Input and output are the same path, which "beside" allows: the result goes next to the film
  // under the number 2.
  const made = String(await ask('transcode', film, film, { format: 'prores' }, trim, { beside: true }));
  expect(made).toBe(context.at('Master (2).mov'));
  // Within 0.05 seconds of the trim's length.
  expect((await ask('probe', made) as MediaInfo).video!.durationSeconds).toBeCloseTo(0.5, 1);
  writeFileSync(context.at('letter.mov'), 'Dear Anna');
  await expect(ask('transcode', context.at('letter.mov'), context.at('none.mp4'), {})).rejects.toThrow('ffprobe failed for letter.mov');
  // The name has only allowed characters, so FFmpeg is started and fails. As it writes to a
  // partial file, nothing appears under the output's name.
  await expect(ask('transcode', film, context.at('none.mp4'), { profile: 'unheard_of' })).rejects.toThrow(/^transcode failed: /);
  expect(existsSync(context.at('none.mp4'))).toBe(false);
});
