import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { convertFrames, isSameRatio, nominalFps, rational } from '../../../../src/core/time/rational';
import { framesToTimecode, parseTimecode } from '../../../../src/core/time/timecode';
import { createCue, unendedDuration } from './cue';
import type { ShownRows } from './line21';
import { addReceived, inTurn, receive, rowsOf, sccCaptionWords } from './line21';
import type { SentWords } from './received';
import { receivedCaptions } from './received';

/**
 * A line holds the packet (SMPTE 334-2) that a digital picture carries: its triplets of bytes are words of line 21, or captions for
 * digital television. Most pictures have a word of two letters, so that a caption is on its way for a second before it is shown.
 */

const RULE = '/'.repeat(83);

/** Rates that packets know. Their number begins with 1. */
const RATES: readonly Rational[] = [
  rational(24_000, 1001), rational(24), rational(25), rational(30_000, 1001), rational(30), rational(50), rational(60_000, 1001), rational(60),
];
/** Triplets a second. */
const TRIPLETS = 600;

/** Letters that stand for frequent bytes. */
const SHORT: Readonly<Record<string, string>> = {
  ...Object.fromEntries(Array.from('GHIJKLMNO', (letter, i) => [letter, 'FA0000'.repeat(i + 1)])),
  P: 'FB8080', Q: 'FC8080', R: 'FD8080', S: '9669', T: '6101', U: 'E1000000', Z: '00',
};
const inFull = (packet: string): string => packet.replace(/[G-Z]/g, (letter) => SHORT[letter] ?? '');

const hex = (value: number, digits = 2): string => value.toString(16).toUpperCase().padStart(digits, '0');
const sumOf = (packet: string): number => (inFull(packet).match(/../g) ?? []).reduce((sum, byte) => sum + parseInt(byte, 16), 0);

/** `code`: of the rate. */
function packetOf(word: string, number: number, code: number, fps: number): string {
  const count = Math.round(TRIPLETS / fps);
  const [size, counter] = [hex(3 * count + 13), hex(number & 0xffff, 4)];
  // The second field has no word.
  const empty = 'O'.repeat((count - 2) / 9) + ('GHIJKLMN'[(count - 2) % 9 - 1] ?? '');
  const captions = `S${size}${code}F43${counter}72${hex(0xe0 | count)}FC${word.toUpperCase()}R${empty}74${counter}`;
  const packet = `T${size}${captions}${hex(-sumOf(captions) & 0xff)}`;
  return packet + hex(sumOf(packet) & 0xff);
}

/** The frame of each word. A caption is loaded while the one before is seen, and shown at its time, or once there was time to load it. */
function wordsInFrames(captions: readonly ShownRows[], fps: number): Map<number, string> {
  const words = new Map<number, string>();
  // Faster pictures have one for either field in turn.
  const step = fps >= 50 ? 2 : 1;
  let earliest = 0;
  captions.forEach(({ start, duration, rows }, i) => {
    const load = sccCaptionWords(rows);
    const frames: number[] = [];
    for (let frame = start; frame >= earliest && frames.length < load.length; frame -= step) if (!words.has(frame)) frames.unshift(frame);
    for (let frame = Math.max(start, earliest - step) + step; frames.length < load.length; frame += step) if (!words.has(frame)) frames.push(frame);
    load.forEach((word, at) => words.set(frames[at]!, word));
    earliest = frames.at(-1)! + step;
    const end = Math.max(start + duration, earliest);
    if (end < (captions[i + 1]?.start ?? Infinity)) words.set(end, '942c');
  });
  return words;
}

export function writeMcc(cues: readonly CaptionCue[], timebase: Rational): string {
  const known = RATES.findIndex((other) => isSameRatio(other, timebase));
  const code = known < 0 ? RATES.length : known + 1;
  const rate = RATES[code - 1]!;
  const fps = nominalFps(rate);
  const toFile = (frames: number) => convertFrames(frames, timebase, rate);
  const captions = inTurn(cues).map(({ start, duration, rows }) => ({ start: toFile(start), duration: toFile(start + duration) - toFile(start), rows }));
  const words = Array.from(wordsInFrames(captions, fps)).sort(([a], [b]) => a - b);
  const isDrop = framesToTimecode(0, rate, true).includes(';');
  return [
    'File Format=MacCaption_MCC V1.0', '',
    RULE, '// Movri Video Editor caption export', RULE, '',
    `Time Code Rate=${fps}${isDrop ? 'DF' : ''}`, '',
    // Others read no semicolon.
    ...words.map(([frame, word], i) => `${framesToTimecode(frame, rate, true).replace(';', ':')}\t${packetOf(word, i, code, fps)}`),
    '',
  ].join('\n');
}

/** Hexadecimal digits of the longest packet: 255 bytes, and those around them. */
const LONGEST = 518;
const PACKET = /^6101..9669.{10}(?:71.{8})?72(..)(.*)/i;
const CARRIAGE_RETURN = /^[19]4[2a]d$/i;

/** Words of the first field that say something; nothing for other data than a packet. */
function wordsIn(data: string): string[] | undefined {
  const [, count, triplets] = PACKET.exec(inFull(data.slice(0, LONGEST).toUpperCase())) ?? [];
  if (count === undefined) return undefined;
  return (triplets!.match(/.{6}/g) ?? []).slice(0, parseInt(count, 16) & 0x1f)
    .flatMap((triplet) => ((parseInt(triplet, 16) >> 16 & 7) === 4 && !/8080$|0000$/.test(triplet) ? triplet.slice(2) : []));
}

/** Parts them where nothing came for a second, and where live captions begin a row: these flow on without an end. */
function runsOf(sent: readonly SentWords[], second: number): SentWords[][] {
  const runs: SentWords[][] = [];
  for (const now of sent) {
    const before = runs.at(-1);
    if (before && now.time - before.at(-1)!.time < second && !now.words.some((word) => CARRIAGE_RETURN.test(word))) before.push(now);
    else runs.push([now]);
  }
  return runs;
}

function captionOf(data: string): string {
  const caption: string[] = [];
  for (const { text = '' } of receive(data.match(/[\da-f]{4}/gi) ?? [])) addReceived(caption, text);
  return rowsOf(caption);
}

/** Lines without packets, as older versions of this program wrote them, are captions of two seconds each. */
export function readMcc(text: string, timebase: Rational): CaptionCue[] {
  const [, named, drop = ''] = /^Time Code Rate=(\d+)(DF)?/im.exec(text) ?? [];
  const fps = Number(named) || nominalFps(timebase);
  const rate = fps === nominalFps(timebase) ? timebase : drop ? rational(fps * 1000, 1001) : rational(fps);
  const lines = Array.from(text.matchAll(/^(\d\d:\d\d:\d\d[:;.]\d\d+)(?!\d)\S*[^\S\n]+(\S+)/gm), ([, timecode, data]) => (
    { time: convertFrames(parseTimecode(timecode!, rate, drop !== ''), rate, timebase), data: data!, words: wordsIn(data!) }));
  if (lines.some(({ words }) => words)) {
    return receivedCaptions(runsOf(lines.flatMap(({ time, words = [] }) => (words.length > 0 ? { time, words } : [])), nominalFps(timebase)), timebase);
  }
  return lines.flatMap(({ time, data }) => {
    const caption = captionOf(data);
    return caption ? createCue(time, time + unendedDuration(timebase), caption) : [];
  });
}
