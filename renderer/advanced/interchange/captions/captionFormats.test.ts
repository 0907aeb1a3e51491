import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { CaptionCue } from '../../../../src/core/model/captions';
import { createCaptionStyle } from '../../../../src/core/model/captions';
import { convertFrames, rational } from '../../../../src/core/time/rational';
import { captionFileFormats, captionFormatNote, detectCaptionFormat, readCaptions, writeCaptions } from './captionFormats';
import { rowsFor, sccCaptionWords, sccOddParity } from './line21';
import { readCaptionFile } from './readCaptionFile';
import { parseCueTimestamp, srtTimestamp } from './subRip';

const PAL = rational(25);
const NTSC = rational(30_000, 1001);
const cue = (start: number, end: number, text: string, more: Partial<CaptionCue> = {}): CaptionCue =>
  ({ id: '', start, duration: end - start, text, ...more });
const read = (text: string, format: string, rate = PAL) => readCaptions(text, format, rate)!.map((found) => ({ ...found, id: '' }));

test.each([
  ['/a.b/talk.SRT', 'WEBVTT', 'srt'], ['talk.dfxp', '', 'smpte-tt'], ['talk.xml', '', 'smpte-tt'],
  ['/a.b/captions', 'WEBVTT', 'vtt'], ['captions', 'Scenarist_SCC V1.0', 'scc'], ['captions', '…MacCaption_MCC V1.0', 'mcc'],
  ['captions.txt', '<tt:tt>', 'smpte-tt'], ['captions.txt', '1', 'srt'],
])('%s that begins %j is %s', (path, text, format) => expect(detectCaptionFormat(path, text)).toBe(format));

test.each([
  [0.0005, '00:00:00,001'], [3600, '01:00:00,000'], [360_000, '100:00:00,000'],
])('%d s are written %s', (seconds, text) => expect(srtTimestamp(seconds)).toBe(text));

test.each([
  ['00:00:01,5', 1.005], ['01:02:03.250', 3723.25], [' 02:03.250 ', 123.25], ['00:00:04', 4], ['00:00:01.500000', 1.5], ['soon', 0],
])('%s is %d s', (text, seconds) => expect(parseCueTimestamp(text)).toBe(seconds));

test.each([
  ['srt', '1\n00:00:01,000 --> 00:00:03,000\nHello\nWorld\n\n2\n00:00:04,000 --> 00:00:05,000\nTom & Ann\n', ''],
  ['vtt', 'WEBVTT\n\n00:00:01.000 --> 00:00:03.000 align:end position:0% line:90%\nHello\nWorld\n\n'
    + '00:00:04.000 --> 00:00:05.000\nTom &amp; Ann\n', 'WEBVTT\n\n'],
  ['scc', 'Scenarist_SCC V1.0\n\n00:00:01:00\t9420 94ae 9452 c845 4c4c 4f20 574f 524c c480 942f\n\n00:00:03:00\t942c 942c\n\n'
    + '00:00:04:00\t9420 94ae 9452 544f cd20 2620 c1ce ce80 942f\n\n00:00:05:00\t942c 942c\n', 'Scenarist_SCC V1.0\n'],
  ['stl', '0001 , 00:00:01:00 , 00:00:03:00 , Hello | World\n0002 , 00:00:04:00 , 00:00:05:00 , Tom & Ann', ''],
])('captions are written in order as %s', (format, text, empty) => {
  const cues = [cue(100, 125, 'Tom & Ann'), cue(25, 75, 'Hello\nWorld', { align: 'right', x: 0, y: 0.9 })];
  expect(writeCaptions(cues, format, PAL)).toBe(text);
  expect(writeCaptions([], format, PAL)).toBe(empty);
});

test('marks within the text are written only where they are understood', () => {
  const written = captionFileFormats.map(({ id }) => writeCaptions([cue(0, 25, '<i>Hello</i>')], id, PAL)!);
  expect(written.map((text) => /<i>|&lt;i/.test(text))).toEqual([true, true, false, false, false, false]);
  expect([written[2], written[4]]).toEqual([writeCaptions([cue(0, 25, 'Hello')], 'scc', PAL), '0001 , 00:00:00:00 , 00:00:01:00 , Hello']);
});

test.each([
  ['srt', '00:00:01,000\n{\\an8}<i>Hi</i> <font color="#FFFF00">you</font> <font color="red">there</font> all'],
  ['vtt', '00:00:01.000 line:10%\n<i>Hi</i> <c.yellow>you</c> <v Ann><c.red>there</c> <c.loud>all</c>'],
])('marks of other formats are left out of %s, which has colours and places of its own', (format, text) => {
  const marked = '{\\an8}<i>Hi</i> <font color="#FFFF00">you</font> <v Ann><c.red>there</c> <c.loud>all</c>';
  expect(writeCaptions([cue(0, 25, marked)], format, PAL)).toContain(`${text}\n`);
  const unnamed = writeCaptions([cue(0, 25, '<font color="#123456">Hi</font>')], 'vtt', PAL);
  expect(unnamed).toContain('\nHi\n');
});

test('Timed Text describes the style and the rate', () => {
  const style = { ...createCaptionStyle(), fontFamily: 'Say "A" & B' };
  expect(writeCaptions([cue(30, 90, 'a < b\nc', { align: 'left' })], 'smpte-tt', NTSC, style)).toBe(`<?xml version="1.0" encoding="UTF-8"?>
<tt xmlns="http://www.w3.org/ns/ttml" xmlns:tts="http://www.w3.org/ns/ttml#styling"
    xmlns:ttp="http://www.w3.org/ns/ttml#parameter" ttp:frameRate="30" ttp:frameRateMultiplier="1000 1001" ttp:timeBase="smpte" xml:lang="en">
  <head>
    <styling>
      <style xml:id="base" tts:fontFamily="Say &quot;A&quot; &amp; B" tts:fontSize="42px"
             tts:color="#ffffff" tts:backgroundColor="#000000"
             tts:textAlign="center"/>
    </styling>
  </head>
  <body>
    <div style="base">
      <p begin="00:00:01:00" end="00:00:03:00" tts:textAlign="left">a &lt; b<br/>c</p>
    </div>
  </body>
</tt>
`);
  expect(writeCaptions([], 'smpte-tt', PAL)).toContain(`
    xmlns:ttp="http://www.w3.org/ns/ttml#parameter" ttp:frameRate="25" ttp:timeBase="smpte" xml:lang="en">
  <head>
    <styling>
      <style xml:id="base" tts:fontFamily="sansSerif" tts:fontSize="42px"
             tts:color="#ffffff" tts:backgroundColor="transparent"
             tts:textAlign="center"/>
    </styling>
  </head>
  <body>
    <div style="base">

    </div>
`);
});

test.each([
  [0x14, 0x94], [0x20, 0x20], [0x2e, 0xae], [0x80, 0x80], [0x48, 0xc8], [0x49, 0x49],
])('%i has the byte %i', (code, byte) => expect(sccOddParity(code)).toBe(byte));

test.each([
  ['Hi', '9452 c849'], ['Hey', '9452 c845 d980'], ['→a→', '9452 20c1 2080'], ['a→', '9452 c180'], ['Žŕ', '9452 da52'],
  ['e\u0301', '9452 4580 92a1'],
  ['x'.repeat(40), `1370${' 5858'.repeat(16)} 94d0${' 5858'.repeat(4)}`],
])('%s is sent as %s', (text, words) => expect(sccCaptionWords(rowsFor(text)).join(' ')).toBe(`9420 94ae ${words} 942f`));

test.each([
  ['„Groß“ – ‚so’…', "“GROSS“ - 'SO'..."], ['Ma sœur, son cœur', 'MA SOEUR, SON COEUR'], ['Łódź i Đakovo', 'LÓDZ I DAKOVO'],
])('televisions get what is most like signs and letters that they don\'t know: %s', (text, shown) => {
  expect(read(writeCaptions([cue(0, 25, text)], 'scc', PAL)!, 'scc')).toEqual([cue(0, 25, shown)]);
});

test.each<[string, string, CaptionCue[]]>([
  ['no blank line at the end', '1\r\n00:00:01,000 --> 00:00:03,000\r\nHello\r\n  World', [cue(25, 75, 'Hello\n  World')]],
  ['nothing between two cues', '1\n00:00:01,000 --> 00:00:03,000\nHello\n2\n00:00:04,000 --> 00:00:05,000\n3 --> 4',
    [cue(25, 75, 'Hello'), cue(100, 125, '3 --> 4')]],
  ['a blank line before its words', '1\n00:00:01,000 --> 00:00:03,000\n\r\nHello\n\n2\n00:00:04,000 --> 00:00:05,000\n \nBye',
    [cue(25, 75, 'Hello'), cue(100, 125, 'Bye')]],
  ['cues that say nothing', '1\n00:00:01,000 --> 00:00:03,000\n2\n00:00:04,000 --> 00:00:05,000\n\n3\n00:00:06,000 --> 00:00:07,000\nHello',
    [cue(25, 75, ''), cue(100, 125, ''), cue(150, 175, 'Hello')]],
  ['an end before its start', '00:00:03,000 --> 00:00:01,000\nHello\n \nnot timed', [cue(75, 76, 'Hello')]],
])('SubRip with %s is read', (_, text, cues) => expect(read(text, 'srt')).toEqual(cues));

test.each<[string, Partial<CaptionCue>]>([
  ['align:right position:50.5%,line-left line:-10%', { align: 'right', x: 0.505, y: -0.1 }],
  ['align:middle line:3', {}],
  ['align:start', { align: 'left' }],
])('WebVTT settings %s', (settings, place) => {
  const head = 'WEBVTT - Talk\nKind: captions\n\nNOTE &\nnothing\n\nSTYLE\n::cue {}\n\nintro\n';
  expect(read(`${head}00:01.000 --> 00:02.000 ${settings}\n<v Ann>a &lt;3 &amp;lt; &copy;`, 'vtt'))
    .toEqual([cue(25, 50, '<v Ann>a <3 &lt; &copy;', place)]);
});

test.each<[string, string, number, number]>([
  ['begin="00:00:01:00" end="00:00:03:00"', '', 25, 75],
  ['begin="1.5s" end="3s"', '', 38, 75],
  ['begin="00:00:01.500" end="00:00:03"', '', 38, 75],
  ['begin="00:00:01:15" end="00:00:03:00"', 'ttp:frameRate="30"', 38, 75],
  ['begin="00:01:00:02" dur="1s"', 'ttp:frameRate="30" ttp:frameRateMultiplier="1000 1001" ttp:timeBase="smpte" ttp:dropMode="dropNTSC"', 1502, 1527],
  ['begin="00:01:00;02" end="00:01:01;02"', 'ttp:frameRate="30" ttp:frameRateMultiplier="1000 1001"', 1502, 1527],
  ['begin="1s"', '', 25, 75],
])('Timed Text %s %s', (times, root, from, to) => {
  expect(read(`<tt ${root}><p ${times}><![CDATA[<a> & b]]><br/>c`, 'smpte-tt')).toEqual([cue(from, to, '<a> & b\nc')]);
});

test.each([
  ['ttp:frameRate="30" ttp:frameRateMultiplier="1000 1001"'], ['ttp:frameRate="30"'], [''],
])('an hour of timecode stays the hour that was written: %s', (rate) => {
  const text = writeCaptions([cue(108_000, 108_030, 'a')], 'smpte-tt', NTSC)!.replace(/ttp:frameRate=.*1001"/, rate);
  expect(read(text, 'smpte-tt', NTSC)).toEqual([cue(108_000, 108_030, 'a')]);
});

test.each([
  ['scc', 'شكرا!', true], ['mcc', 'Tschüss, 再见', true], ['scc', '♪ „Groß“ Łódź œuvre 🔔', false], ['srt', 'شكرا!', false],
])('%s without letters for %s says so: %s', (format, text, isTold) => {
  expect(captionFormatNote(format, [cue(0, 25, text)]) !== undefined).toBe(isTold);
});

test('subtitle lists have numbers or none', () => {
  const text = '//Font = Arial\r\n$Bold = FALSE\r\n00:00:01:00,00:00:03:00,Hello, you|World\r\n0002 , 00:00:04:00 , 00:00:05:00 , Bye';
  expect(read(text, 'stl')).toEqual([cue(25, 75, 'Hello, you\nWorld'), cue(100, 125, 'Bye')]);
});

test.each([['stl', 25], ['stl', 120], ['smpte-tt', 120]])('%s keeps each frame of a second at %i', (format, fps) => {
  const cues = Array.from({ length: fps }, (_, frame) => cue(fps + frame, 3 * fps + frame, 'A'));
  expect(read(writeCaptions(cues, format, rational(fps))!, format, rational(fps))).toEqual(cues);
});

test.each([
  ['drops frame numbers', '01:00:00;12', '01:00:02;00'], ['has a frame 29', '00:59:56:20', '00:59:58:29'],
])('timecode for television that %s is read as such at every rate', (_, from, to) => {
  const text = `${from}\t9420 94ae 9452 c849 942f\n\n${to}\t942c 942c`;
  const [shown] = read(text, 'scc', NTSC);
  for (const rate of [24, 25, 30].map((fps) => rational(fps))) {
    const [start, end] = [shown!.start, shown!.start + shown!.duration].map((frame) => convertFrames(frame, NTSC, rate));
    expect(read(text, 'scc', rate)).toEqual([cue(start!, end!, 'HI')]);
  }
});

const bytesOf = (text: string, encoding: BufferEncoding = 'utf8') => new Uint8Array(Buffer.from(text, encoding));

test.each<[string, Uint8Array]>([
  ['UTF-8 with a mark', bytesOf('\ufeffWEBVTT\n\n00:01.000 --> 00:02.000\nCafé')],
  ['UTF-16', bytesOf('\ufeffWEBVTT\n\n00:01.000 --> 00:02.000\nCafé', 'utf16le')],
  ['UTF-8 with lines of the oldest Macs', bytesOf('WEBVTT\r\r00:01.000 --> 00:02.000\rCafé\r')],
  ['that of older Windows', bytesOf('WEBVTT\n\n00:01.000 --> 00:02.000\nCafé', 'latin1')],
])('a file in %s is read', (_, bytes) => {
  expect(readCaptionFile('talk', bytes, PAL)).toMatchObject({ format: 'vtt', cues: [{ start: 25, text: 'Café' }] });
});

test.each([
  ['windows-1251', '«Я бы хотел кофе», – отвечаете Вы.', 'abdf20e1fb20f5eef2e5eb20eaeef4e5bb2c209620eef2e2e5f7e0e5f2e520c2fb2e'],
  ['windows-1256', 'أريد قهوة مع الحليب، من فضلك.', 'c3d1edcf20dee5e6c920e3da20c7e1cde1edc8a120e3e420ddd6e1df2e'],
  ['windows-1253', 'Θα ήθελα έναν καφέ με γάλα, παρακαλώ.', 'c8e120dee8e5ebe120ddede1ed20eae1f6dd20ece520e3dcebe12c20f0e1f1e1eae1ebfe2e'],
  ['windows-1255', 'אני רוצה קפה עם חלב, בבקשה.', 'e0f0e920f8e5f6e420f7f4e420f2ed20e7ece12c20e1e1f7f9e42e'],
  ['shift_jis', 'コーヒーを一杯お願いします。', '8352815b8371815b82f088ea947482a88ae882a282b582dc82b78142'],
  ['euc-kr', '우유를 넣은 커피 한 잔 주세요.', 'bfecc0afb8a620b3d6c0ba20c4bfc7c720c7d120c0dc20c1d6bcbcbfe42e'],
  ['gb18030', '我想要一杯加牛奶的咖啡。', 'ced2cfebd2aad2bbb1adbcd3c5a3c4ccb5c4bfa7b7c8a1a3'],
  ['windows-1252', 'Äääh, für mich Käse!', 'c4e4e4682c2066fc72206d696368204be4736521'],
  ['windows-1252', 'Ça va, Søren ? Où est le café ?', 'c7612076612c2053f872656e203f204ff920657374206c6520636166e9203f'],
  ['windows-1252', 'Nobody had told her that the old house by the lake belonged to Søren now, and she was naïve.', '4e6f626f64792068616420746f6c6420686572207468617420746865206f6c6420686f75736520627920746865206c616b652062656c6f6e67656420746f2053f872656e206e6f772c20616e642073686520776173206e61ef76652e'],
  ['windows-1252', '¿Qué tal, señor? 3 m³ de café nº 1.', 'bf5175e92074616c2c207365f16f723f2033206db320646520636166e9206eba20312e'],
  ['windows-1252', 'Això és el cafè que prenem cada matí. La Lluïsa té raó.', '416978f220e97320656c20636166e820717565207072656e656d2063616461206d6174ed2e204c61204c6c75ef73612074e9207261f32e'],
  ['windows-1252', 'Tõnu võttis kõik õunad, sest õhtul on külalised.', '54f56e752076f574746973206bf5696b20f5756e61642c207365737420f56874756c206f6e206bfc6c616c697365642e'],
  ['windows-1257', 'Tõnu võttis kõik õunad ja šokolaadi, sest õhtul on külalised.', '54f56e752076f574746973206bf5696b20f5756e6164206a6120f06f6b6f6c616164692c207365737420f56874756c206f6e206bfc6c616c697365642e'],
  ['windows-1250', 'Każdy poranek zaczyna się od dźwięku.', '4b61bf647920706f72616e656b207a61637a796e61207369ea206f6420649f7769ea6b752e'],
  ['windows-1250', 'Proszę kawę dla pani Müller, też czarną, a dla mnie białą.', '50726f737aea206b6177ea20646c612070616e69204dfc6c6c65722c207465bf20637a61726eb92c206120646c61206d6e696520626961b3b92e'],
  ['windows-1250', 'Příliš žluťoučký kůň úpěl ďábelské ódy.', '50f8ed6c699a209e6c759d6f75e86bfd206bf9f220fa70ec6c20efe162656c736be920f364792e'],
  ['windows-1250', 'Erős kávét kérek, és hűvös vizet.', '4572f573206be176e974206be972656b2c20e9732068fb76f6732076697a65742e'],
  ['windows-1254', 'Sabah kahvesi için teşekkürler, değil mi?', '5361626168206b6168766573692069e7696e207465fe656b6bfc726c65722c206465f0696c206d693f'],
  ['windows-1257', 'Ačiū už kavą, labai skanu ryžių košė.', '41e869fb2075fe206b6176e02c206c6162616920736b616e75207279fe69f8206b6ff0eb2e'],
])('captions in %s are read in their own letters', (_, text, hex) => {
  const bytes = Buffer.concat([bytesOf('1\r\n00:00:01,000 --> 00:00:02,000\r\n<i>'), Buffer.from(hex, 'hex'), bytesOf('</i>\r\n')]);
  expect(readCaptionFile('a.srt', bytes, PAL).cues[0]!.text).toContain(text);
});

test.each([
  ['a.scc', '01:00:02:00\t9420 94ae 9452 c849 942f\n\n02:00:03:00\t942c'], ['a.srt', '10:00:02,000 --> 11:00:03,000\nHi'],
  ['a.xml', '<tt ttp:frameRate="25" ttp:timeBase="smpte"><p begin="10:00:02:00" end="11:00:03:00">Hi</p>'],
])('a programme of %s that begins at another hour comes in with the film', (name, text) => {
  const startIn = (filmLength?: number) => readCaptionFile(name, bytesOf(text), PAL, filmLength).cues.map(({ start, duration }) => [start % 90_000, start < 90_000, duration]);
  expect(startIn(1000)).toEqual([[50, true, 90_025]]);
  // A film of so many hours has captions there.
  expect([startIn(1e6), startIn()]).toEqual([[[50, false, 90_025]], [[50, false, 90_025]]]);
});

test.each<[string, string[], number, number[]]>([
  ['a film of an hour and a half, whose programme begins at 1 o’clock', ['01:00:10', '02:29:00'], 90, [10, 5340]],
  ['one in which nobody speaks for an hour', ['01:00:10', '01:29:00'], 90, [3610, 5340]],
  ['the first half of a film', ['00:00:10', '01:29:00'], 45, [10, 5340]],
])('captions come in on time in %s', (_, times, minutes, seconds) => {
  const text = times.map((time) => `${time},000 --> ${time},500\nHi\n\n`).join('');
  expect(readCaptionFile('a.srt', bytesOf(text), PAL, minutes * 60 * 25).cues.map(({ start }) => start / 25)).toEqual(seconds);
});

test.each([
  ['talk.srt', 'no times', 'There are no captions in this file that can be read. It may be damaged, or of another kind.'],
  ['talk.stl', '850STL25.01100437', 'Binary EBU subtitles can\'t be read. Save them as SubRip or WebVTT where the file was made.'],
  ['talk.ttml', '<tt><p begin="soon" end="later">a</p></tt>', 'bad timecode: soon'],
])('%s with %j is refused with the reason', (path, text, reason) => {
  expect(() => readCaptionFile(path, bytesOf(text), PAL)).toThrow(new Error(reason));
});

test.each([
  ['a.mcc', `00:00:00:00${'0'.repeat(1e6)}`], ['a.scc', `00:00:00:00\t9420 ${'4141 94a1 '.repeat(3e5)}94ae`],
])('%s with a line of a million letters is read or refused at once', (name, text) => {
  expect(() => readCaptionFile(name, bytesOf(text), PAL)).toThrow('There are no captions in this file');
});

test('damaged files give sound cues, or a reason', () => {
  const files = captionFileFormats.map(({ id, extension }) => [extension, writeCaptions([
    cue(25, 75, 'Hello\n<i>World</i>', { align: 'left', x: 0.5 }), cue(100, 125, 'É♪ & <3'),
  ], id, NTSC)!] as const);
  const damage = fc.record({
    file: fc.constantFrom(...files), at: fc.nat(900), length: fc.nat(40),
    junk: fc.oneof(fc.string({ unit: 'binary' }), fc.constantFrom('-', '<', '"', '9'.repeat(400), '\n\n', '-->', ' ;:. ', '&#x110000;')),
  });
  fc.assert(fc.property(damage, ({ file: [extension, text], at, length, junk }) => {
    let cues: CaptionCue[];
    try {
      ({ cues } = readCaptionFile(extension, bytesOf(text.slice(0, at) + junk + text.slice(at + length)), NTSC));
    } catch (error) {
      expect((error as Error).message).toMatch(/^(bad timecode|There are no captions|The captions of this file)/);
      return;
    }
    const isSound = ({ start, duration }: CaptionCue) =>
      Number.isSafeInteger(start) && start >= 0 && Number.isSafeInteger(duration) && duration > 0;
    expect(cues.filter((found) => !isSound(found))).toEqual([]);
  }), { numRuns: 2000 });
});
