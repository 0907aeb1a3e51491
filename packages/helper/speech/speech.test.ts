/*
 * Checks the way from sound to captions in two halves. The first two tests give made-up words and
 * pauses to plain functions and need no other program. The rest have FFmpeg write sound files, the
 * spoken ones with its flite voice, and send them through `readSpeechJobSpec` and `captionSpeech`;
 * they run only where a recogniser is found. As a recogniser mishears and shifts words a little,
 * those tests leave room in text and time. The files share one temporary folder, so each needs a
 * name of its own.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { run } from '../../app-core/media/run';
import { captionsOf } from './captions';
import { pausesIn, piecesBetween } from './pieces';
import { hasRecogniser } from './recogniser';
import { captionSpeech, readSpeechJobSpec } from './speechJob';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-speech-test-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Words follow each other without a gap, 0.3 seconds each: the third one lasts from 0.6 to 0.9.
 * Only a second call with a later `start` makes a pause.
 */
const words = (text: string, start = 0) => text.split(' ').map((word, n) => ({ text: word, start: start + n * 0.3, end: start + n * 0.3 + 0.3 }));

test('captions are of about equal length and end where the speaker pauses', () => {
  const spoken = [...words("today i'm going to show you how to bake bread at home"), ...words('i love it', 20)];
  expect(captionsOf(spoken, 42)).toEqual([
    { start: 0, end: expect.closeTo(1.8) as number, text: "Today I'm going to show you" },
    { start: expect.closeTo(1.8) as number, end: expect.closeTo(3.6) as number, text: 'how to bake bread at home' },
    { start: 20, end: expect.closeTo(20.9) as number, text: 'I love it' },
  ]);
  expect(captionsOf([], 42)).toEqual([]);
});

test('a sound is cut at its pauses, never longer than 20 seconds, without the silence', () => {
  // Two edges are on purpose: a start below zero, which becomes 0, and a last silence without an
  // end, which lasts to the length of 90.
  const said = 'silence_start: -0.01\nx silence_end: 1 | silence_duration: 1\nsilence_start: 5\nsilence_end: 5.4 \nsilence_start: 9\nsilence_end: 40\nsilence_start: 85';
  const pauses = pausesIn(said, 90);
  expect(pauses).toEqual([{ from: 0, to: 1 }, { from: 5, to: 5.4 }, { from: 9, to: 40 }, { from: 85, to: 90 }]);
  const pieces = piecesBetween(pauses, 90);
  // Speech from 1 to 5 is shorter than 6 seconds, so it takes in 5.4 to 9. Speech from 40 to 85
  // has no pause; with 0.12 of margin at both ends it lasts 45.24 seconds and is cut into three
  // equal parts of 15.08.
  expect(pieces.map(({ from, to }) => [Math.round(from), Math.round(to)])).toEqual([[1, 9], [40, 55], [55, 70], [70, 85]]);
  expect(piecesBetween([{ from: 0, to: 8 }], 8)).toEqual([]);
});

/**
 * Decided once, while the tests are collected: without the program or its model these are skipped
 * and don't fail.
 */
const ready = test.skipIf(!hasRecogniser());

ready('what a clear voice says becomes captions in the source’s time', async () => {
  const sentence = 'The weather was lovely on the first day of our holiday.';
  const speech = path.join(folder, 'speech.wav');
  // The voice begins 4 seconds into the file, and 2 seconds of silence follow it.
  const voice = `flite=text='${sentence}':voice=slt,adelay=4000,apad=pad_dur=2`;
  // An FFmpeg built without flite fails here, not later with captions that are missing.
  expect((await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', voice, speech])).code).toBe(0);
  const progress: number[] = [];
  const { segments } = await captionSpeech(
    readSpeechJobSpec({ path: speech, start: 2, seconds: 60, language: 'auto', maxChars: 42 }),
    { signal: new AbortController().signal, report: (percent) => progress.push(percent) },
  );
  const text = segments.map((segment) => segment.text).join(' ').toLowerCase();
  const right = sentence.toLowerCase().replace('.', '').split(' ').filter((word) => text.includes(word));
  // Two of the eleven words may be misheard. A word counts wherever its letters occur, even inside
  // another word.
  expect(right.length).toBeGreaterThanOrEqual(9);
  expect(segments.every((segment) => segment.text.length <= 42)).toBe(true);
  // The job starts at 2, yet times count from the start of the file: counted from the job's start,
  // this would be about 2.2. Zero digits allow less than half a second either way.
  expect(segments[0]!.start).toBeCloseTo(4.2, 0);
  expect(progress.at(-1)).toBe(100);
});

// In each row the second sentence begins at 5 seconds: twice because the first is padded and cut
// to that length, once because a stream of its own is delayed by 5000 milliseconds.
ready.each([
  ['after a pause', '[0]apad,atrim=0:5[first];[first][1]concat=v=0:a=1', []],
  ['softly, into a far microphone', '[0]apad,atrim=0:5[first];[first][1]concat=v=0:a=1,volume=-30dB', []],
  ['into a second microphone', '[0]anull[first];[1]adelay=5000[second]', ['-map', '[first]', '-map', '[second]']],
])('what is said %s has its caption there', async (_, filter, streams) => {
  // The length of the filter names the file, so a new row needs a filter of another length than
  // the others.
  const speech = path.join(folder, `${filter.length}.mka`);
  const say = (text: string) => ['-f', 'lavfi', '-i', `flite=text='${text}':voice=slt`];
  await run('ffmpeg', [
    '-v', 'error', ...say('Welcome to our summer by the sea.'), ...say('We sailed out in the morning.'), '-filter_complex', filter, ...streams, speech,
  ]);
  const { segments } = await captionSpeech(readSpeechJobSpec({ path: speech, start: 0, seconds: 60 }), { signal: new AbortController().signal, report: () => {} });
  expect(segments[0]!.start).toBeLessThan(1);
  expect(segments.at(-1)!.start).toBeCloseTo(5, 0);
  const { stderr } = await run('ffmpeg', ['-hide_banner', '-t', String(segments[0]!.end), '-i', speech, '-af', `atrim=${segments[0]!.start},astats`, '-f', 'null', '-']);
  // FFmpeg measures the same stretch anew, from the caption's start to its end. A precision of
  // -0.5 allows about 1.6 dB of difference, half the square root of ten.
  expect(segments[0]!.level).toBeCloseTo(Number(/RMS level dB: (\S+)/.exec(stderr)?.[1]), -0.5);
});

ready('what a clip doesn\'t play of its file has no captions', async () => {
  const speech = path.join(folder, 'players.mka');
  const said = ['-f', 'lavfi', '-i', "flite=text='Welcome to our summer by the sea.':voice=slt"];
  await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'anullsrc=d=3:cl=stereo', ...said, '-map', '0', '-map', '1', speech]);
  const saidInto = async (channels: number[]) => (await captionSpeech(
    readSpeechJobSpec({ path: speech, channels, start: 0, seconds: 60 }), { signal: new AbortController().signal, report: () => {} })).segments.length > 0;
  // Channels are counted through all streams: the silent stereo stream has 0 and 1, the voice
  // after it has 2.
  expect(await Promise.all([[0], [2]].map(saidInto))).toEqual([false, true]);
});

ready('where something was cut out, captions end before it and begin anew behind it', async () => {
  const speech = path.join(folder, 'parts.wav');
  await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', "flite=text='We sailed out in the morning and the lake was very cold.':voice=slt", speech]);
  const saidIn = async (parts?: object[]) => (await captionSpeech(
    readSpeechJobSpec({ path: speech, start: 0, seconds: 60, parts, maxChars: 100 }), { signal: new AbortController().signal, report: () => {} })).segments;
  const [whole] = await saidIn();
  // The middle third is left out. Were the whole caption to end at 3 seconds, the parts would be 0
  // to 1 and 2 onwards, the first caption would have to end before 1.3, and the second to start
  // after 1.7.
  const [from, to] = [whole!.end / 3, whole!.end * 2 / 3];
  const left = await saidIn([{ start: 0, seconds: from }, { start: to, seconds: 60 }]);
  expect(left.map(({ start, end }) => [end < from + 0.3, start > to - 0.3])).toEqual([[true, false], [false, true]]);
  expect(whole!.text.toLowerCase()).toContain(left[0]!.text.toLowerCase());
});

ready('whoever stops has what was heard until then', async () => {
  const speech = path.join(folder, 'long.wav');
  // Six rounds of 15 seconds, each the sentence and then silence, so that there is more than one
  // piece to hear.
  await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', "flite=text='Welcome to our summer by the sea.':voice=slt,apad=whole_dur=15,aloop=-1:1e6,atrim=end=90", speech]);
  const stop = new AbortController();
  // Stops at the first report of progress. The job must still resolve with the words heard by
  // then, not reject; aborting again at later reports does nothing.
  const { segments } = await captionSpeech(readSpeechJobSpec({ path: speech, start: 0, seconds: 90 }), { signal: stop.signal, report: () => stop.abort() });
  expect(segments.map(({ text }) => text.toLowerCase()).join(' ')).toContain('summer');
});

ready('other languages are refused, and a silent film has no captions', async () => {
  const control = { signal: new AbortController().signal, report: () => {} };
  const silence = path.join(folder, 'silence.wav');
  await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'anullsrc=d=3', silence]);
  const spec = readSpeechJobSpec({ path: silence, start: 0, seconds: 3 });
  // The language is changed after the spec was read, so the refusal has to come from the job
  // itself.
  await expect(captionSpeech({ ...spec, language: 'nl' }, control)).rejects.toThrow('Only English');
  expect(await captionSpeech(spec, control)).toEqual({ segments: [] });
  await expect(captionSpeech({ ...spec, path: path.join(folder, 'gone.wav') }, control)).rejects.toThrow('File not found');
});
