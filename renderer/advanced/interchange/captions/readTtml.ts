import type { CaptionCue } from '../../../../src/core/model/captions';
import { unescapeXml } from '../../../../src/core/text/xml';
import type { Rational } from '../../../../src/core/time/rational';
import { convertFrames, nominalFps, rational, secondsToFrames } from '../../../../src/core/time/rational';
import { parseTimecode } from '../../../../src/core/time/timecode';
import { createCue, unendedDuration } from './cue';

/** How a document counts time. */
interface Clock {
  /** Frames per second of its timecode. */
  rate: Rational;
  /** Timecode is the time itself, not a count of frames: an hour of it is an hour also at 29.97. */
  isTime: boolean;
  dropFrame: boolean;
  ticksPerSecond: number;
}

function clockOf(root: ReadonlyMap<string, string>, timebase: Rational): Clock {
  const nominal = Math.round(Number(/^\d{1,3}(?:\.\d+)?$/.exec(root.get('frameRate') ?? '')?.[0] ?? 0));
  const [, num, den] = /^([1-9]\d{0,5})[\s:]+([1-9]\d{0,5})$/.exec(root.get('frameRateMultiplier') ?? '') ?? [];
  // "30" alone is also what many write at 29.97.
  const isOurs = !nominal || (!num && nominal === nominalFps(timebase));
  return {
    rate: isOurs ? timebase : rational(nominal * Number(num ?? 1), Number(den ?? 1)),
    isTime: (root.get('timeBase') ?? (nominal ? 'media' : 'smpte')) !== 'smpte',
    dropFrame: root.get('dropMode') === 'dropNTSC',
    ticksPerSecond: Number(root.get('tickRate')) || 1,
  };
}

/** Seconds of the units that a time may be given in. */
const secondsOfUnit = ({ rate, ticksPerSecond }: Clock): Readonly<Record<string, number>> =>
  ({ h: 3600, m: 60, s: 1, ms: 0.001, f: rate.den / rate.num, t: 1 / ticksPerSecond });

/** Frames of the sequence for "1.5s", "00:00:01.500" or "00:00:01:12". Fails on anything else. */
function readTime(text: string, clock: Clock, timebase: Rational): number {
  const [, amount, unit] = /^\s*(\d+(?:\.\d+)?)(h|m|s|ms|f|t)\s*$/.exec(text) ?? [];
  if (unit) return secondsToFrames(Number(amount) * secondsOfUnit(clock)[unit]!, timebase);
  const [, hours, minutes, seconds, frames] = /^\s*(\d+):(\d\d):(\d\d(?:\.\d+)?)(?::(\d+))?\s*$/.exec(text) ?? [];
  if (hours && (clock.isTime || !frames)) {
    const rest = Number(frames ?? 0) * clock.rate.den / clock.rate.num;
    return secondsToFrames(Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + rest, timebase);
  }
  return convertFrames(parseTimecode(text, clock.rate, clock.dropFrame), clock.rate, timebase);
}

/** A comment, a marked section, a tag or text. What never closes ends at the next tag, or with the file. */
const PIECE = /<!--[^]*?(?:-->|$)|<!\[CDATA\[([^]*?)(?:\]\]>|$)|<(\/?)(?:[\w.-]+:)?([\w.-]+)((?:[^<>"']|"[^"<]*"|'[^'<]*')*)>|([^<]+|<)/g;
const ATTRIBUTE = /(?<![\w.-])([\w.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** By their names without the prefix, which each document may choose. */
const attributesOf = (tag: string): Map<string, string> =>
  new Map(Array.from(tag.matchAll(ATTRIBUTE), ([, name, double, single]) => [name!, unescapeXml(double ?? single!)]));

/** The cue of a paragraph, still without text; nothing where it doesn't say when it begins. */
function cueOf(paragraph: ReadonlyMap<string, string>, clock: Clock, timebase: Rational): CaptionCue | undefined {
  const [start, end, duration] = ['begin', 'end', 'dur'].map((name) => {
    const time = paragraph.get(name);
    return time === undefined ? undefined : readTime(time, clock, timebase);
  });
  return start === undefined ? undefined : createCue(start, end ?? start + (duration ?? unendedDuration(timebase)), '');
}

/** Places and looks are not read. */
export function readTtml(text: string, timebase: Rational): CaptionCue[] {
  let clock = clockOf(new Map(), timebase);
  const cues: CaptionCue[] = [];
  let open: CaptionCue | undefined;
  const close = () => {
    if (open) open.text = open.text.split('\n').map((line) => line.trim()).join('\n').trim();
    open = undefined;
  };
  for (const [, section, closing, name, tag = '', plain = ''] of text.matchAll(PIECE)) {
    if (name === 'tt' && !closing) {
      clock = clockOf(attributesOf(tag), timebase);
    } else if (name === 'p') {
      close();
      if (!closing) open = cueOf(attributesOf(tag), clock, timebase);
      if (open) cues.push(open);
      if (tag.endsWith('/')) close();
    } else if (name === 'br' && !closing && open) {
      open.text += '\n';
    } else if (!name && open) {
      // Line breaks of the file itself only set out its text.
      open.text += section ?? unescapeXml(plain.replace(/\r?\n\s*/g, ' '));
    }
  }
  close();
  return cues;
}
