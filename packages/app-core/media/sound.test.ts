/*
 * Makes short films and songs of pure tones with FFmpeg and checks what comes back from
 * `SoundDecoder`, from `decodeAudioRange` and as waveform peaks. Nothing is compared with stored
 * samples: a tone is known by how often it rises through zero, its beginning by the first sample
 * above a threshold, its loudness by the peaks. The files in `FILES` are made once before the
 * tests; tests that need other sounds write files of their own to the same temporary folder. One
 * decoder serves all tests and is closed after each, and the folder goes at the very end.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { makeSpatial } from '../../../test/footage';
import { knownMedia } from './knownMedia';
import { run } from './run';
import { buildAudioDecodeArgs, decodeAudioRange, generateWaveform } from './sound';
import type { SoundRange } from './soundDecoder';
import { SoundDecoder } from './soundDecoder';
import { transcode } from './transcode';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-sound-'));
const at = (name: string) => path.join(folder, name);
const SECONDS = 9;

/** A tone for each channel and its codec: a swelling one in the first, steady ones in the others. */
const FILES: Record<string, readonly string[]> = {
  'film.mov': ['-map', '1', '-map', '2', '-c:a', 'pcm_s24le', '-ar', '44100'],
  'film.mkv': ['-map', '1', '-c:a', 'ac3', '-ar', '48000'],
  'film.mpg': ['-map', '1', '-c:a', 'mp2', '-ar', '48000'],
  'film.wmv': ['-map', '1', '-c:a', 'wmav2', '-ar', '44100'],
  'film.avi': ['-map', '1', '-c:a', 'libmp3lame', '-b:a', '320k', '-joint_stereo', '0', '-ar', '44100'],
  'song.flac': ['-map', '1', '-vn', '-c:a', 'flac', '-ar', '44100'],
};

// Each file is made from the same three inputs: the picture, a two-channel sound with 441 and 882
// Hz, and a single 300 Hz tone. Only film.mov maps the third, so its channels count 0 and 1 in one
// stream and 2 in the next. The first channel's level is a tenth of the time, so it grows from 0
// to 0.9 over the nine seconds.
beforeAll(() => Promise.all(Object.entries(FILES).map(async ([name, sound]) => {
  const { code, stderr } = await run('ffmpeg', [
    '-v', 'error', '-y', '-f', 'lavfi', '-i', `testsrc=s=128x96:r=25:d=${SECONDS}`,
    '-f', 'lavfi', '-i', `aevalsrc=0.1*t*sin(2*PI*441*t)|0.4*sin(2*PI*882*t):d=${SECONDS}`, '-f', 'lavfi', '-i', `sine=f=300:d=${SECONDS}`,
    '-map', '0', '-c:v', 'mpeg2video', ...sound, at(name),
  ]);
  // `run` also resolves when FFmpeg fails, so without this a missing file would only show up
  // later, in some test that reads it.
  if (code) throw new Error(stderr);
})));
const decoder = new SoundDecoder();
afterEach(() => decoder.closeAll());
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Takes a name within the folder and, unless the range says otherwise, gives the first second of
 * the first channel. `decodeAudioRange` and `generateWaveform` need the full path from `at`
 * instead.
 */
async function read(name: string, range: Partial<SoundRange>): Promise<Float32Array[]> {
  return decoder.read(await knownMedia.sound(at(name)), { channels: [0], sampleRate: 48_000, startSample: 0, length: 48_000, ...range });
}

test('a television recording goes on in time, and is drawn and lined up so, where stereo and surround sound follow each other', async () => {
  const parts = [['stereo', 441], ['5.1', 882], ['stereo', 441]] as const;
  const names = await Promise.all(parts.map(async ([layout, hertz], i) => {
    const name = at(`part ${i}.ts`);
    await run('ffmpeg', [
      '-v', 'error', '-y', '-f', 'lavfi', '-i', `sine=f=${hertz}:r=48000:d=1.6`, '-af', `pan=${layout}|FL=c0|FR=c0`, '-c:a', 'ac3', '-b:a', '384k', name,
    ]);
    return name;
  }));
  // The parts are joined byte by byte and copied, not encoded again, so the change from two
  // channels to six and back stays within the one stream.
  await run('ffmpeg', ['-v', 'error', '-y', '-i', `concat:${names.join('|')}`, '-c', 'copy', at('television.ts')]);
  const [played] = await read('television.ts', { length: 4.8 * 48_000 });
  const [compared] = await decodeAudioRange(at('television.ts'), 0, 4.8, 48_000, 1);
  // Each part lasts 1.6 seconds, so 0.8, 2.4 and 4 are their middles, and the second around each,
  // such as 1.9 to 2.9, stays clear of the joins. Divided by 441, the tones round to 1 and 2.
  const pitches = [played, compared].map((sound) => [0.8, 2.4, 4].map((seconds) => (
    Math.round(pitch(sound!.subarray((seconds - 0.5) * 48_000, (seconds + 0.5) * 48_000)) / 441))));
  expect(pitches).toEqual([[1, 2, 1], [1, 2, 1]]);
  const { peaks, durationSeconds } = await generateWaveform(at('television.ts'));
  // Odd places hold the highest sample of a span. At 400 values a second, 4.8 seconds make about
  // 1,920, of which both ends are left out; a gap at a join would show as a peak near zero.
  expect([durationSeconds, Math.min(...peaks.filter((_, i) => i % 2 && i > 20 && i < 1900)) > 0.02]).toEqual([expect.closeTo(4.8, 0), true]);
});

/** Times that a sound rises through zero in a second. */
const pitch = (samples: Float32Array, rate = 48_000) =>
  samples.reduce((count, sample, i) => count + (i > 0 && samples[i - 1]! < 0 && sample >= 0 ? 1 : 0), 0) * rate / samples.length;

/**
 * `b` must be at least as long as `a`: a missing sample makes the result NaN, which fails every
 * comparison with a limit.
 */
const farthest = (a: Float32Array, b: Float32Array) => a.reduce((most, sample, i) => Math.max(most, Math.abs(sample - b[i]!)), 0);

test.each(Object.keys(FILES))('the sound of %s is the same in pieces as in one, and no piece begins with a click', async (name) => {
  const length = 6 * 48_000;
  const [whole] = await read(name, { length });
  const joined = new Float32Array(length);
  // As a mixer asks: each piece begins a little before the end of the last.
  for (let start = 0; start < length; start += 70_001) {
    // The second piece starts at 70,001 − 4,800 = 65,201. It overwrites the last tenth of a second
    // of the piece before it, so a click at its beginning would end up in `joined`.
    const from = Math.max(0, start - 4800);
    const [piece] = await read(name, { startSample: from, length: Math.min(length, start + 70_001) - from });
    joined.set(piece!, from);
  }
  expect(farthest(joined, whole!)).toBeLessThan(1e-6);
  // Compares each sample with its neighbour. At six seconds the tone has a height of 0.6 and moves
  // by at most 0.6 · 2π · 441 / 48,000 ≈ 0.035 from one sample to the next, so a larger jump than
  // 0.06 isn't part of it.
  expect(farthest(joined.subarray(4800, -1), joined.subarray(4801))).toBeLessThan(0.06);
  expect(Math.abs(pitch(joined.subarray(48_000, 96_000)) - 441)).toBeLessThan(2);
});

test('channels are counted through all streams, at any rate; behind the end is silence', async () => {
  const sounds = await read('film.mov', { channels: [2, 0, 1, 7], sampleRate: 44_100, startSample: 44_100, length: 44_100 });
  // The answers keep the order of the request: 300, 441 and 882 Hz in tens. The file has no
  // channel 7, for which the first one's tone is expected.
  expect(sounds.map((samples) => Math.round(pitch(samples, 44_100) / 10))).toEqual([30, 44, 88, 44]);
  const [end] = await read('film.mov', { startSample: 8.5 * 48_000 });
  // Read from 8.5 seconds, the file ends at sample 24,000. The stretch around that edge is left
  // out, and what follows must be exactly zero.
  expect([Math.max(...end!.subarray(0, 23_000)) > 0.5, Math.max(...end!.subarray(24_500))]).toEqual([true, 0]);
});

test.each(['mpg', 'ts', 'm2ts', 'mkv'])('a tone that begins later than the picture is heard, seen and found in time in a .%s file', async (ending) => {
  const file = at(`behind.${ending}`);
  const { code } = await run('ffmpeg', [
    '-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=128x96:r=25:d=6', '-itsoffset', '1.2', '-f', 'lavfi', '-i', 'sine=f=500:d=4:r=48000',
    '-c:v', 'mpeg2video', '-c:a', 'ac3', file,
  ]);
  const seconds = 3;
  const [played] = await read(`behind.${ending}`, { length: seconds * 48_000 });
  const [later] = await read(`behind.${ending}`, { startSample: 48_000 });
  const [decoded] = await decodeAudioRange(file, 0, seconds, 48_000, 1);
  const [nearer] = await decodeAudioRange(file, 0.4, seconds, 48_000, 1);
  const { peaks } = await generateWaveform(file);
  const beginning = (samples: Float32Array) => samples.findIndex((sample) => Math.abs(sample) > 0.05);
  // All five are brought to seconds of the film: a read that began at 1 or 0.4 gets that added,
  // and peaks come 400 to a second. A sound that is never found gives −1, which is far from 1.2
  // after the division too.
  expect([
    code, beginning(played!) / 48_000, 1 + beginning(later!) / 48_000, beginning(decoded!) / 48_000, 0.4 + beginning(nearer!) / 48_000, beginning(peaks) / 400,
  ]).toEqual([0, ...Array.from({ length: 5 }, () => expect.closeTo(1.2, 1) as number)]);
});

test('a song that was written anew is heard as it is now, right after it was heard', async () => {
  const sing = (hz: number) => run('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', `sine=f=${hz}:d=5`, at('anew.flac')]);
  const heard: number[] = [];
  // The second read begins at 96,000, just where the first one ended, and the decoder isn't closed
  // in between. One that simply went on with the old song would give 300 Hz again.
  for (const [hz, startSample] of [[300, 48_000], [600, 96_000]] as const) {
    await sing(hz);
    heard.push(Math.round(pitch((await read('anew.flac', { startSample }))[0]!) / 100));
  }
  expect(heard).toEqual([3, 6]);
});

test('a sound runs faster, at its pitch or at another', async () => {
  const [kept, raised] = await Promise.all([true, false].map(async (keeps) => (await decodeAudioRange(at('film.mov'), 1, 1, 48_000, 1, 1.5, keeps))[0]!));
  // The duration counts seconds of the result, so both have 48,000 samples although 1.5 seconds of
  // the file went into each.
  expect([kept!.length, raised!.length]).toEqual([48_000, 48_000]);
  expect(Math.abs(pitch(raised!) / pitch(kept!) - 1.5)).toBeLessThan(0.02);
  const filtersAt = (speed: number) => buildAudioDecodeArgs('/a', 0, 1, 48_000, 2, speed).map((arg) => /atempo.*/.exec(arg)?.[0]).find(Boolean);
  // 5 is halved twice to 1.25, and 0.3 doubled once to 0.6, as each step may at most double or
  // halve the speed. 1.00005 is within 0.0001 of normal speed and gets no filter.
  expect([5, 0.3, 1.00005].map(filtersAt)).toEqual(['atempo=2.0,atempo=2.0,atempo=1.250000', 'atempo=0.5,atempo=0.600000', undefined]);
});

test('a sound that begins later than its picture is heard as late', async () => {
  const tone = ['-f', 'lavfi', '-i', 'color=s=64x64:d=2', '-itsoffset', '0.5', '-f', 'lavfi', '-i', 'sine=d=1', '-c:v', 'mpeg4', '-c:a', 'pcm_s16le'];
  await run('ffmpeg', ['-v', 'error', ...tone, at('late.mkv')]);
  const begins = async (from: number) => (await decodeAudioRange(at('late.mkv'), from, 2, 16_000, 1))[0]!.findIndex((sample) => Math.abs(sample) > 0.01);
  // At 16,000 samples a second, 160 are a hundredth of a second: the tone begins 50 of them after
  // the start, or 25 when reading starts at 0.25.
  expect((await Promise.all([0, 0.25].map(begins))).map((sample) => Math.round(sample / 160))).toEqual([50, 25]);
});

test.each(['mov', 'mkv'])('what is heard just before the first picture of a .%s file isn\'t counted, neither played nor lined up by its sound', async (ending) => {
  const { code } = await run('ffmpeg', [
    '-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=128x96:r=25:d=3',
    '-f', 'lavfi', '-i', 'aevalsrc=0.4*sin(2*PI*500*t)*gt(t\\,1):d=3:s=48000',
    '-vf', 'select=gte(n\\,2)', '-fps_mode', 'vfr', '-c:v', 'mpeg4', '-c:a', 'pcm_s16le', at(`ahead.${ending}`),
  ]);
  const begins = ([samples]: Float32Array[]) => samples!.findIndex((sample) => Math.abs(sample) > 0.1) / 48_000;
  const [played, compared] = [await read(`ahead.${ending}`, { length: 96_000 }), await decodeAudioRange(at(`ahead.${ending}`), 0, 2, 48_000, 1)];
  // Without its first two pictures the film begins at 2 / 25 = 0.08 seconds, so the tone at second
  // 1 is heard at 0.92.
  expect([code, begins(played), begins(compared)]).toEqual([0, expect.closeTo(0.92, 2), expect.closeTo(0.92, 2)]);
});

test('the usual sound of a phone\'s film is found beside its spatial one', async () => {
  const tone = ['-f', 'lavfi', '-i', 'color=s=64x64:d=2', '-f', 'lavfi', '-i', 'sine=f=500:d=2', '-map', '0', '-map', '1', '-map', '1'];
  await run('ffmpeg', ['-v', 'error', ...tone, '-c:v', 'mpeg4', '-c:a', 'aac', '-ac', '2', '-disposition:a', 'default', at('phone.mp4')]);
  makeSpatial(at('phone.mp4'));
  await transcode(at('phone.mp4'), at('phone.wav'), { format: 'wav' }, { streams: (await knownMedia.info(at('phone.mp4'))).audio });
  const heard = await Promise.all(['phone.mp4', 'phone.wav'].map((name) => decodeAudioRange(at(name), 0.5, 1, 48_000, 1)));
  expect(heard.map(([samples]) => Math.round(pitch(samples!) / 10))).toEqual([50, 50]);
});

test('a waveform shows what was said into either of two microphones, or into the one that is heard', async () => {
  const said = (when: string) => ['-f', 'lavfi', '-i', `aevalsrc=0.3*sin(2*PI*441*t)*${when}(t\\,1):d=2`];
  await run('ffmpeg', ['-v', 'error', ...said('lt'), ...said('gt'), '-map', '0', '-map', '1', '-c:a', 'pcm_s16le', at('microphones.mov')]);
  const loudSeconds = async (channels?: number[]) => {
    const { peaks } = await generateWaveform(at('microphones.mov'), undefined, channels);
    // Looks only at the middle half of each second, away from the change at second 1. The seconds
    // are listed in order of time, so asking for [1, 0] gives [0, 1] as well.
    return [0, 1].filter((second) => Math.max(...peaks.subarray(second * 400 + 100, second * 400 + 300)) > 0.2);
  };
  expect(await Promise.all([undefined, [0], [1], [1, 0]].map(loudSeconds))).toEqual([[0, 1], [0], [1], [0, 1]]);
});

test('the waveform of one track of a mixing desk\'s recording is that track\'s', async () => {
  const channels = [0.1, 0.6, 0.3, 0.2].map((level) => `${level}*sin(2*PI*441*t)`).join('|');
  await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `aevalsrc=${channels}:d=1`, at('desk.wav')]);
  const height = async (heard?: number[]) => Math.max(...(await generateWaveform(at('desk.wav'), undefined, heard)).peaks).toFixed(1);
  // Without channels, the stream that holds the usual two is heard whole, so its loudest track
  // decides: 0.6. A list leaves out the others, and [0, 3, 2] is as high as 0.3.
  expect(await Promise.all([undefined, [0], [1], [2], [3, 2], [0, 3, 2]].map(height))).toEqual(['0.6', '0.1', '0.6', '0.3', '0.3', '0.3']);
  const { peaks } = await generateWaveform(at('desk.wav'), undefined, [0, 1, 2, 3], true);
  // The four tracks take turns by pairs of lowest and highest: places 0 and 1 belong to track 0, 2
  // and 3 to track 1, and 8 and 9 to track 0 again.
  expect([0, 1, 2, 3].map((channel) => Math.max(...peaks.filter((_, i) => (i >> 1) % 4 === channel)).toFixed(1))).toEqual(['0.1', '0.6', '0.3', '0.2']);
});

test('what is compared with other recordings has all of a file\'s streams in it', async () => {
  const sounds = ['anullsrc=cl=stereo:d=2', 'anullsrc=d=2', 'sine=f=500:d=2'].flatMap((source) => ['-f', 'lavfi', '-i', source]);
  await run('ffmpeg', ['-v', 'error', ...sounds, '-map', '0', '-map', '1', '-map', '2', '-c:a', 'pcm_s16le', at('players.mkv')]);
  // Only the last of the three streams has a tone. The usual channels 0 and 1 both lie in the
  // first one, which is silent.
  const [heard] = await decodeAudioRange(at('players.mkv'), 0.5, 1, 48_000, 1);
  expect(Math.round(pitch(heard!) / 10)).toBe(50);
});

test.each([
  ['two channels that say the same', 'stereo', [1, 1]], ['one of two microphones', 'stereo', [0, 1]], ['speech in the centre of surround sound', '5.1(side)', [0, 0, 1, 0, 0, 0]],
])('the waveform of %s is as high as that is loud', async (name, layout, heard) => {
  const channels = heard.map((level) => `${level / 2}*sin(2*PI*441*t)`).join('|');
  await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `aevalsrc=${channels}:c=${layout}:d=1`, at(`${name}.wav`)]);
  const { peaks, durationSeconds } = await generateWaveform(at(`${name}.wav`));
  expect(Math.max(...peaks)).toBeCloseTo(0.5, 1);
  expect([peaks.length, durationSeconds]).toEqual([400, 1]);
});

test('a waveform shows how a sound swells', async () => {
  const { peaks, bucketsPerSecond, durationSeconds } = await generateWaveform(at('film.mov'));
  expect([bucketsPerSecond, Math.round(durationSeconds), Math.round(peaks.length / 400)]).toEqual([200, SECONDS, SECONDS]);
  const height = (second: number) => Math.max(...peaks.subarray(second * 400, second * 400 + 200));
  // In second 1 the steady 882 Hz tone of 0.4 is the higher one, and in second 8 the swelling one
  // with about 0.85, so the difference is well above 0.2.
  expect(height(8) - height(1)).toBeGreaterThan(0.2);
  expect(peaks[801]).toBeGreaterThan(peaks[800]!);
  await expect(generateWaveform(at('none.mov'))).rejects.toThrow(/^waveform failed: File not found/);
});
