import { expect, test } from 'vitest';
import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { convertFrames, rational, secondsToFrames } from '../../../../src/core/time/rational';
import { spokenText } from '../../../model/captions/spokenText';
import { readMcc, writeMcc } from './mcc';
import { readTtml } from './readTtml';
import { readScc, writeScc } from './scc';
import { readSrt, writeSrt } from './subRip';
import type { ShownCaption } from './testing/otherPrograms';
import { strictScc, strictTtml, strictVtt, throughFfmpeg } from './testing/otherPrograms';
import { readVtt, writeVtt } from './webVtt';
import { writeTtml } from './writeTtml';

const PAL = rational(25);
const NTSC = rational(30_000, 1001);
const RATES = [rational(24_000, 1001), PAL, NTSC, rational(50), rational(60_000, 1001)];

/** First and last frame, and text. */
type Placed = [start: number, end: number, text: string];
const cueOf = ([start, end, text]: Placed): CaptionCue => ({ id: `${start}`, start, duration: end - start, text });
const placed = ({ start, duration, text }: CaptionCue): Placed => [start, start + duration, text];
const shown = (captions: ShownCaption[], rate: Rational) =>
  captions.map(({ start, end, text }): Placed => [secondsToFrames(start, rate), secondsToFrames(end, rate), text]);

// After an hour, a rate that is a thousandth off is seconds off.
const HOUR = 3600;

test.each(RATES)('what FFmpeg writes comes in to the frame, at %o', (rate) => {
  const text = `1
00:00:01,000 --> 00:00:02,480
I <3 Tom & "Jerry",
don't you?

2
01:00:00,000 --> 01:00:03,000
¿Café? ♪ さようなら
`;
  const expected = shown([
    { start: 1, end: 2.48, text: 'I <3 Tom & "Jerry",\ndon\'t you?' }, { start: HOUR, end: HOUR + 3, text: '¿Café? ♪ さようなら' },
  ], rate);
  for (const [format, read] of [['srt', readSrt], ['webvtt', readVtt], ['ttml', readTtml]] as const) {
    expect(read(throughFfmpeg(text, 'srt', format), rate).map(placed), format).toEqual(expected);
  }
});

test.each(RATES)('FFmpeg and a strict reader see SubRip and WebVTT as they were written, at %o', (rate) => {
  const hour = secondsToFrames(HOUR, rate);
  const cues = [cueOf([hour, hour + 60, 'We <3 <i>Tom</i> & Jerry\n \n--> now']), cueOf([7, 37, '>> ¿Café? ♪'])];
  const first: Placed = [7, 37, '>> ¿Café? ♪'];
  const vtt = writeVtt(cues, rate);
  expect(shown(strictVtt(vtt), rate)).toEqual([first, [hour, hour + 60, 'We <3 Tom & Jerry\n--> now']]);
  for (const [text, format] of [[vtt, 'webvtt'], [writeSrt(cues, rate).replace('<3', 'love'), 'srt']] as const) {
    expect(readSrt(throughFfmpeg(text, format, 'srt').replace('love', '<3'), rate).map(placed), format)
      .toEqual([first, [hour, hour + 60, 'We <3 <i>Tom</i> & Jerry\n--> now']]);
  }
});

test.each([PAL, NTSC])('a strict reader sees Timed Text as it was written, at %o', (rate) => {
  const text = writeTtml([cueOf([12, 22, 'I <3 "Tom" & <Jerry>\nnow\u000b'])], rate);
  // It has no clock of frames, but counts the frames within a second.
  expect(shown(strictTtml(text.replace('"smpte"', '"media"')), rate)).toEqual([[12, 22, 'I <3 "Tom" & <Jerry>\nnow']]);
});

test('Timed Text of other makers is read as a strict reader does', () => {
  const text = `<?xml version='1.0'?>
<tt:tt xmlns:tt='http://www.w3.org/ns/ttml' xmlns:p="http://www.w3.org/ns/ttml#parameter" xml:lang="de"
    p:frameRate="24" p:frameRateMultiplier="1000 1001" p:tickRate="10000000">
  <tt:head/><tt:body><tt:div>
    <!-- <tt:p begin="0s" end="1s">not this</tt:p> -->
    <tt:p end='00:00:02.500' xml:id="a"
      begin='00:00:01.500'>It&#8217;s <tt:span>one
        long</tt:span> line,<tt:br/>
      a &amp;lt; b</tt:p>
    <tt:p begin="3s" dur="1500ms"><tt:metadata><m:desc xmlns:m="http://www.w3.org/ns/ttml#metadata">of it</m:desc></tt:metadata>relative</tt:p>
    <tt:p begin="50000000t" end="60000000t">ticks</tt:p>
    <tt:p begin="01:00:00:12" end="01:00:01:00">frames</tt:p>
  </tt:div><tt:div begin="2h"><tt:p begin="1s" end="2s">later</tt:p><tt:p>
    <tt:span begin="3s" end="4s">word</tt:span> <tt:span begin="4s" end="5s">by <tt:span>word</tt:span></tt:span>
  </tt:p></tt:div></tt:body></tt:tt>`;
  expect(readTtml(text, PAL).map(placed)).toEqual([
    [38, 63, 'It’s one long line,\na &lt; b'], [75, 113, 'relative'], [125, 150, 'ticks'], [90_013, 90_025, 'frames'],
    [180_025, 180_050, 'later'], [180_075, 180_100, 'word'], [180_100, 180_125, 'by word'],
  ]);
  expect(readTtml(text, PAL).map(placed)).toEqual(shown(strictTtml(text), PAL));
});

/** Every character that line 21 has, but for small letters. */
const CHARACTERS = [
  ' !"#$%&\'()*+,-./0123456789:;<=>?', '@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]^_', '{|}~®°½¿™¢£♪♪¡©℠•“”«»¥¤', 'ÁÉÓÚÜÀÂÇÈÊËÎÏÔÙÛÃÍÌÒÕÄÖÅØÑ',
];

test.each(CHARACTERS)('a television shows %s', (text) => {
  const written = writeScc([cueOf([300, 400, text])], NTSC);
  expect(strictScc(written)[0]!.text.replace('∼', '~')).toBe(text.trim());
  expect(readScc(written, NTSC).map(placed)).toEqual([[300, 400, text.trim()]]);
});

test.each([
  ['We left before sunrise,\nand the road was empty.', 'WE LEFT BEFORE SUNRISE,\nAND THE ROAD WAS EMPTY.'],
  ['One line that is much longer than a row of thirty-two letters', 'ONE LINE THAT IS MUCH LONGER\nTHAN A ROW OF THIRTY-TWO LETTERS'],
  ['a\nb\nc\nd\nthen all the lines run on as one', 'A B C D THEN ALL THE LINES RUN\nON AS ONE'],
])('a television shows all of a long caption: %s', (text, rows) => {
  const written = writeScc([cueOf([300, 400, text])], NTSC);
  expect(strictScc(written)[0]!.text.split('\n').map((row) => row.trim()).join('\n')).toBe(rows);
  expect(readScc(written, NTSC).map(placed)).toEqual([[300, 400, rows]]);
});

test('a caption that says more than a television has rows for comes in parts', () => {
  const said = Array.from({ length: 28 }, (_, i) => `WORD${i}`);
  const cues = [cueOf([300, 500, said.join(' ')]), cueOf([600, 700, 'Next'])];
  const written = writeScc(cues, NTSC);
  expect(readScc(written, NTSC).map(placed).map(([start, end]) => [start, end])).toEqual([[300, 400], [400, 500], [600, 700]]);
  const seen = strictScc(written).map(({ text }) => text.split(/\s+/));
  expect(seen.flat().filter(Boolean)).toEqual([...said, 'NEXT']);
  expect(readMcc(writeMcc(cues, NTSC), NTSC).map(({ start }) => start)).toEqual([300, 400, 600]);
});

test.each([...RATES.filter((rate) => rate !== PAL), rational(30)])('FFmpeg sees captions for television on time, at %o', (rate) => {
  const hour = secondsToFrames(HOUR, rate);
  // The second begins before the first ends, and would be erased with it.
  const text = writeScc([cueOf([hour, hour + 200, 'one']), cueOf([hour + 100, hour + 300, 'two'])], rate);
  const expected: Placed[] = [[hour, hour + 100, 'ONE'], [hour + 100, hour + 300, 'TWO']];
  expect(readScc(text, rate).map(placed)).toEqual(expected);
  // It counts 33 ms a frame.
  expect(readSrt(throughFfmpeg(text, 'scc', 'srt'), NTSC).map(({ start }) => start))
    .toEqual(expected.map(([start]) => convertFrames(start, rate, NTSC)));
});

test.each(RATES)('FFmpeg finds the captions of an MCC file on time, and they come in as they were, at %o', (rate) => {
  const hour = secondsToFrames(HOUR, rate);
  const cues = [cueOf([hour, hour + 100, 'One\nand a half']), cueOf([hour + 100, hour + 150, 'two']), cueOf([hour + 190, hour + 300, 'three'])];
  const text = writeMcc(cues, rate);
  const expected = cues.map(placed).map(([start, end, said]): Placed => [start, end, said.toUpperCase().replace('\n', ' ')]);
  expect(readMcc(text, rate).map(placed)).toEqual(expected);
  const seen = readSrt(throughFfmpeg(text, 'mcc', 'srt'), rate);
  expect(seen.map((cue) => spokenText(cue.text).trim())).toEqual(expected.map(([, , said]) => said));
  // The file says 24 for 23.976, too: whoever doesn't know the film counts 3.6 s less for an hour.
  const missing = rate.num === 24_000 ? 86 : 0;
  expect(seen.map(({ start }) => start + missing)).toEqual(expected.map(([start]) => start));
});

test('MCC files of other programs come in, with captions that were made ahead and live ones, and older ones of our own', () => {
  const packet = (word: string) => `61010096690000000000711234567872E2FC${word}FD94209669`;
  const file = (words: string, from: number) => words.split(' ').map((word, i) => `00:00:${String(from + Math.floor(i / 25)).padStart(2, '0')}:${String(i % 25).padStart(2, '0')}\t${packet(word)}`);
  const text = ['Time Code Rate=25', ...file('94AE 94AE 9420 9420 9470 9470 C849 8080 942F 942F', 1), ...file('942C 942C', 3),
    ...file('9425 9425 94AD 94AD 9470 9470 EF6E 94AD 94AD 9470 9470 616E', 5)].join('\n');
  expect(readMcc(text, PAL).map(placed)).toEqual([[33, 75, 'HI'], [128, 133, 'on'], [133, 183, 'an']]);
  const older = 'Time Code Rate=25\n\n00:00:01:00\t942094ae9452c8454c4c4f20574f524cc480942f\n00:00:04:00\t942094ae9452544fcd202620c1cece80942f\n';
  expect(readMcc(older, PAL).map(placed)).toEqual([[25, 75, 'HELLO WORLD'], [100, 150, 'TOM & ANN']]);
});

test('what two speakers say at once is one caption for television, where the second would replace the first', () => {
  const cues = [cueOf([25, 100, '- Where to?']), cueOf([25, 75, '- Home, and quickly, please.']), cueOf([90, 125, 'Later'])];
  const expected: Placed[] = [[25, 90, '- WHERE TO?\n- HOME, AND QUICKLY, PLEASE.'], [90, 125, 'LATER']];
  expect(readScc(writeScc(cues, PAL), PAL).map(placed)).toEqual(expected);
  expect(readMcc(writeMcc(cues, PAL), PAL).map(({ text }) => text)).toEqual(expected.map(([, , text]) => text));
});

test('captions for television come in as a television shows them', () => {
  // Each line loads a caption, erases the one before and shows the new one; the fifth waits for its cue.
  const text = `Scenarist_SCC V1.0

00:00:01;00	94ae 94ae 9420 9420 9470 9470 5768 e5f2 e520 e973 2068 e5bf 942c 942c 942f 942f

00:00:03;00	94ae 94ae 9420 9420 94d0 94d0 97a1 97a1 ad20 496e 20f4 68e5 20e3 61e6 e580 92a1 92a1 bf80 9470 9470 ad20 ceef 2c80 91ae 91ae ef75 f473 e964 e5ae 942c 942c 942f 942f

00:00:06;00	942c 942c

00:00:07;00	94ae 94ae 9420 9420 9470 9470 9137 9137 204c 612c 20ec 6120 9137 9137

00:00:08;15	942f 942f

00:00:10;00	9425 9425 94ad 94ad 9470 9470 ece9 76e5 20ef 6e20 61e9 f280

00:00:12;00	942c 942c
`;
  const cues = readScc(text, NTSC);
  expect(cues.map(placed)).toEqual([
    [30, 90, 'Where is he?'], [90, 180, '- In the cafÉ?\n- No, outside.'], [255, 300, '♪ La, la ♪'], [300, 360, 'live on air'],
  ]);
  const televised = new Set(strictScc(text).map((caption) => caption.text));
  expect(cues.filter((cue) => !televised.has(cue.text))).toEqual([]);
});
