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

/** Places and looks are not read. */
export function readTtml(text: string, timebase: Rational): CaptionCue[] {
  let clock = clockOf(new Map(), timebase);
  const cues: CaptionCue[] = [];
  /** Frames at which the body and the divisions around the text begin: times inside count from there. */
  const origins = [0];
  let open: CaptionCue | undefined;
  let isParagraphTimed = false;
  /** Inside what is said about the text. */
  let isAside = false;
  const close = () => {
    if (open) open.text = open.text.split('\n').map((line) => line.trim()).join('\n').trim();
    open = undefined;
  };
  const timeIn = (attributes: ReadonlyMap<string, string>, name: string): number | undefined => {
    const time = attributes.get(name);
    return time === undefined ? undefined : readTime(time, clock, timebase);
  };
  const openWhereTimed = (tag: string) => {
    const attributes = attributesOf(tag);
    const begin = timeIn(attributes, 'begin');
    if (begin === undefined) return;
    close();
    const end = timeIn(attributes, 'end') ?? begin + (timeIn(attributes, 'dur') ?? unendedDuration(timebase));
    const origin = origins.at(-1) ?? 0;
    open = createCue(origin + begin, origin + end, '');
    cues.push(open);
  };
  for (const [, section, closing, name, tag = '', plain = ''] of text.matchAll(PIECE)) {
    if (name === 'tt' && !closing) {
      clock = clockOf(attributesOf(tag), timebase);
    } else if (name === 'p') {
      close();
      if (!closing) openWhereTimed(tag);
      isParagraphTimed = open !== undefined;
      if (tag.endsWith('/')) close();
    } else if (name === 'span' && !closing && !isParagraphTimed) {
      openWhereTimed(tag);
    } else if (name === 'body' || name === 'div') {
      if (closing) origins.pop();
      else if (!tag.endsWith('/')) origins.push((origins.at(-1) ?? 0) + (timeIn(attributesOf(tag), 'begin') ?? 0));
    } else if (name === 'metadata') {
      isAside = !closing && !tag.endsWith('/');
    } else if (name === 'br' && !closing && open) {
      open.text += '\n';
    } else if (!name && open && !isAside) {
      // Line breaks of the file itself only set out its text.
      open.text += section ?? unescapeXml(plain.replace(/\r?\n\s*/g, ' '));
    }
  }
  close();
  return cues;
}
