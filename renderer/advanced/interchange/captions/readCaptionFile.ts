import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { padDigits } from '../../../../src/core/time/timecode';
import { byStart } from '../../../model/timeline/cutting';
import { detectCaptionFormat, readCaptions } from './captionFormats';

/** Bytes. A day of captions has fewer. */
export const LARGEST_CAPTION_FILE = 32 * 2 ** 20;

/** UTF-8, UTF-16 with its mark, or what older programs for Windows write. */
function decodeText(bytes: Uint8Array): string {
  const decode = (encoding: string) => new TextDecoder(encoding).decode(bytes);
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return decode('utf-16le');
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return decode('utf-16be');
  const text = decode('utf-8');
  // Where no byte above ASCII makes a character, the file is not merely damaged.
  const isForeign = text.includes('\ufffd') && !/[\u0080-\ufffc]/.test(text);
  return isForeign ? decode('windows-1252') : text;
}

/** The text of a file. Lines that end as on the oldest Macs end as everywhere else. */
export function decodeCaptionText(bytes: Uint8Array): string {
  const text = decodeText(bytes);
  return text.includes('\n') ? text : text.replaceAll('\r', '\n');
}

/** The hours of each time in a file. */
const HOURS = /(?<![\d:])\d\d(?=:\d\d:\d\d\b)/g;

/** The same captions from the film's first hour on: broadcasters let a programme begin at 1 or 10 o'clock. */
function fromFirstHour(text: string): string {
  const first = (text.match(HOURS) ?? []).reduce((least, hours) => Math.min(least, Number(hours)), Infinity);
  return text.replace(HOURS, (hours) => padDigits(Number(hours) - first));
}

/**
 * The cues of a caption file in order, for a track. Fails with the reason when there are none. Where all of them would come behind
 * the end of the film, at its length in frames, their hours are not the film's.
 */
export function readCaptionFile(path: string, bytes: Uint8Array, timebase: Rational, filmLength = Infinity): { format: string; cues: CaptionCue[] } {
  const text = decodeCaptionText(bytes);
  const format = detectCaptionFormat(path, text);
  const read = (contents: string) => (readCaptions(contents, format, timebase) ?? []).sort(byStart);
  const cues = read(text);
  if (cues.length > 0) return { format, cues: cues[0]!.start < filmLength ? cues : read(fromFirstHour(text)) };
  throw new Error(/^\d{3}STL\d\d\.\d\d/.test(text)
    ? t("Binary EBU subtitles can't be read. Save them as SubRip or WebVTT where the file was made.")
    : t('There are no captions in this file that can be read. It may be damaged, or of another kind.'));
}
