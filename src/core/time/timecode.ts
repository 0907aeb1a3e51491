import { fixed } from '../../../packages/app-core/i18n/translator';
import type { Rational } from './rational';
import { framesToSeconds, secondsToFrames, timecodeRate } from './rational';

/** Frames on a timeline: a month at a thousand a second. Nobody finds the end of anything longer, and no ruler can be drawn for it. */
export const MOST_FRAMES = 30 * 24 * 3600 * 1000;

/** No field is limited to its usual range. */
export interface TimecodeParts {
  hours: number;
  minutes: number;
  seconds: number;
  frames: number;
}

export type TimeDisplayFormat =
  | 'timecode-drop' | 'timecode-nondrop' | 'frames' | 'feet-frames-16' | 'feet-frames-35' | 'audio-samples' | 'ms';

export function padDigits(value: number, width = 2): string {
  return String(value).padStart(width, '0');
}

/** Frame numbers that drop-frame timecode skips each minute, except every tenth; 0 where the rate has no such form. */
function droppedPerMinute(rate: Rational, drop: boolean): number {
  const { num: fps, den } = timecodeRate(rate);
  return drop && den === 1 && (fps === 30 || fps === 60 || fps === 120) ? fps / 15 : 0;
}

/** Numbers that timecode gives out before a second begins, dropped ones included. */
function numbersBefore(second: number, rate: Rational): number {
  const { num, den } = timecodeRate(rate);
  return Math.ceil(second * num / den);
}

export function timecodePartsToFrames(parts: TimecodeParts, rate: Rational, drop: boolean): number {
  const minutes = parts.hours * 60 + parts.minutes;
  const count = numbersBefore(minutes * 60 + parts.seconds, rate) + parts.frames;
  return count - droppedPerMinute(rate, drop) * (minutes - Math.floor(minutes / 10));
}

/** The frame of a timecode that somebody means: for a number that drop-frame skips, that of the next one that there is. */
export function frameOfTimecode(parts: TimecodeParts, rate: Rational, drop: boolean): number {
  const isSkipping = parts.minutes % 10 > 0 && parts.seconds === 0;
  return timecodePartsToFrames(parts, rate, drop) + (isSkipping ? Math.max(0, droppedPerMinute(rate, drop) - parts.frames) : 0);
}

/** "HH:MM:SS:FF", or "HH:MM:SS;FF" in drop-frame. Inverse of {@link parseTimecode} at every rate. */
export function framesToTimecode(frames: number, rate: Rational, drop = false): string {
  if (frames < 0) return `-${framesToTimecode(-frames, rate, drop)}`;
  const { num: fps, den } = timecodeRate(rate);
  const dropped = droppedPerMinute(rate, drop);
  let count = frames;
  if (dropped) {
    const perTenMinutes = 600 * fps - 9 * dropped;
    const perMinute = 60 * fps - dropped;
    const rest = frames % perTenMinutes;
    count += 9 * dropped * Math.floor(frames / perTenMinutes);
    if (rest > dropped) count += dropped * Math.floor((rest - dropped) / perMinute);
  }
  const seconds = Math.floor(count * den / fps);
  return `${clock(seconds)}${dropped ? ';' : ':'}${padDigits(count - numbersBefore(seconds, rate))}`;
}

/** The time of day so many frames after a midnight, as recordings have it that went on into the next day. */
export const timecodeOfDay = (frames: number, rate: Rational, drop: boolean): string =>
  framesToTimecode(frames % timecodePartsToFrames({ hours: 24, minutes: 0, seconds: 0, frames: 0 }, rate, drop), rate, drop);

function partsOf(body: string): TimecodeParts | undefined {
  const pieces = /^\d+$/.test(body)
    ? body.padStart(8, '0').slice(-8).match(/../g)!
    : body.split(/[:;.]/);
  const fields = ['0', '0', '0', ...pieces].slice(-4).map(Number);
  const [hours, minutes, seconds, frames] = fields as [number, number, number, number];
  return fields.every(Number.isFinite) ? { hours, minutes, seconds, frames } : undefined;
}

/** Reads "1:00", "1.05.10.00" or bare digits right-aligned ("130" is 1 second and 30 frames). */
export function parseTimecode(text: string, rate: Rational, drop = false, toFrames = timecodePartsToFrames): number {
  const trimmed = text.trim();
  const negative = trimmed.startsWith('-');
  const body = negative ? trimmed.slice(1) : trimmed;
  const parts = partsOf(body);
  if (!parts) throw new Error(`bad timecode: ${text}`);
  const count = toFrames(parts, rate, drop || body.includes(';'));
  return negative && count !== 0 ? -count : count;
}

/** Whether {@link parseTimecode} reads a text, which may not be empty. */
export function isTimecode(text: string, rate: Rational): boolean {
  try {
    parseTimecode(text, rate);
    return text.trim() !== '';
  } catch {
    return false;
  }
}

/** "HH:MM:SS" of whole seconds; hours are not wrapped. */
function clock(seconds: number): string {
  return [seconds / 3600, (seconds / 60) % 60, seconds % 60].map((field) => padDigits(Math.floor(field))).join(':');
}

function feetAndFrames(frames: number, framesPerFoot: number): string {
  return `${Math.floor(frames / framesPerFoot)}+${padDigits(frames % framesPerFoot)}`;
}

export function formatFramesAs(frames: number, rate: Rational, format: TimeDisplayFormat, sampleRate = 48_000): string {
  if (frames < 0 && format !== 'frames') return `-${formatFramesAs(-frames, rate, format, sampleRate)}`;
  switch (format) {
    case 'timecode-drop': return framesToTimecode(frames, rate, true);
    case 'timecode-nondrop': return framesToTimecode(frames, rate, false);
    case 'frames': return String(Math.round(frames));
    case 'feet-frames-16': return feetAndFrames(frames, 20);
    case 'feet-frames-35': return feetAndFrames(frames, 16);
    case 'audio-samples': {
      const samples = Math.round(framesToSeconds(frames, rate) * sampleRate);
      return `${clock(Math.floor(samples / sampleRate))}:${samples % sampleRate}`;
    }
    case 'ms': {
      const ms = Math.round(framesToSeconds(frames, rate) * 1000);
      return `${clock(Math.floor(ms / 1000))}.${padDigits(ms % 1000, 3)}`;
    }
    default: return '';
  }
}

/** Whole seconds of "HH:MM:SS", of which the first fields may be missing. */
const clockSeconds = (text: string): number => text.split(':').reduce((sum, field) => sum * 60 + Number(field), 0);

/**
 * Reads what {@link formatFramesAs} writes, or a bare number of the smallest unit that the format shows: frames, samples,
 * milliseconds. Throws for anything else.
 */
export function parseFramesAs(text: string, rate: Rational, format: TimeDisplayFormat, sampleRate = 48_000): number {
  const body = text.trim().replace(/^[-−]/, '');
  if (body !== text.trim()) return -parseFramesAs(body, rate, format, sampleRate) + 0;
  const [, whole, rest] = /^(?:(.*)[+:])?(\d+)$/.exec(body) ?? [];
  let count: number;
  switch (format) {
    case 'frames': count = whole === undefined ? Number(rest) : NaN; break;
    case 'feet-frames-16': count = Number(whole ?? 0) * 20 + Number(rest); break;
    case 'feet-frames-35': count = Number(whole ?? 0) * 16 + Number(rest); break;
    case 'audio-samples': count = secondsToFrames(clockSeconds(whole ?? '0') + Number(rest) / sampleRate, rate); break;
    case 'ms': count = secondsToFrames(/[:.]/.test(body) ? clockSeconds(body) : Number(rest) / 1000, rate); break;
    default: return parseTimecode(body, rate, format === 'timecode-drop', frameOfTimecode);
  }
  if (!Number.isFinite(count)) throw new Error(`bad time: ${text}`);
  return count;
}

/** A fraction for display: "1.0", "1.094", "0.909". */
export const formatRatio = ({ num, den }: Rational): string => fixed(num / den, 4, 1);
