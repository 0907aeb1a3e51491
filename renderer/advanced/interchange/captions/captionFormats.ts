import { lazyTable } from '../../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../../packages/app-core/i18n/translator';
import { CAPTION_ENDINGS } from '../../../../src/core/export/mediaExtensions';
import type { CaptionCue, CaptionStyle } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { shownText, spokenText } from '../../../model/captions/spokenText';
import { colorsFor } from './colorMarks';
import { losesLetters } from './line21';
import { readMcc, writeMcc } from './mcc';
import { readTtml } from './readTtml';
import { readScc, writeScc } from './scc';
import { readSrt, writeSrt } from './subRip';
import { readStl, writeStl } from './subtitleList';
import { readVtt, writeVtt } from './webVtt';
import { writeTtml } from './writeTtml';

export interface CaptionFileFormat {
  id: string;
  label: string;
  /** With its point. */
  extension: string;
}

export const captionFileFormats = lazyTable((): CaptionFileFormat[] => [
  { id: 'srt', label: t('SubRip (.srt)'), extension: '.srt' },
  { id: 'vtt', label: t('WebVTT (.vtt)'), extension: '.vtt' },
  { id: 'scc', label: t('Scenarist Closed Caption (.scc)'), extension: '.scc' },
  { id: 'mcc', label: t('MacCaption (.mcc)'), extension: '.mcc' },
  { id: 'stl', label: t('EBU Subtitle (.stl)'), extension: '.stl' },
  { id: 'smpte-tt', label: t('SMPTE Timed Text (.xml)'), extension: '.xml' },
]);

/** SubRip where nothing else was chosen. */
export const captionFormat = (id = 'srt'): CaptionFileFormat => captionFileFormats.find((format) => format.id === id) ?? captionFileFormats[0]!;

/** What somebody should know who sends captions away in a file of this format. */
export function captionFormatNote(id: string | undefined, cues: readonly CaptionCue[] = []): string | undefined {
  if (id === 'stl') return t('This is a list of text, not the binary EBU file that TV stations ask for.');
  if ((id === 'scc' || id === 'mcc') && cues.some(losesLetters)) return t('This format has Latin letters only: all others are left out. SubRip and WebVTT keep them.');
  return undefined;
}

const readers = new Map([
  ['srt', readSrt], ['vtt', readVtt], ['scc', readScc], ['mcc', readMcc], ['stl', readStl], ['smpte-tt', readTtml],
]);

type Writer = (cues: readonly CaptionCue[], timebase: Rational, style?: CaptionStyle) => string;
const writers = new Map<string, Writer>([
  ['srt', writeSrt], ['vtt', writeVtt], ['mcc', writeMcc], ['stl', writeStl], ['smpte-tt', writeTtml],
  ['scc', (cues, timebase) => writeScc(cues, timebase)],
]);

/** The id of a file's format: by its ending, else by what it holds. */
export function detectCaptionFormat(path: string, text: string): string {
  const ending = path.toLowerCase().split('.').at(-1)!;
  if (readers.has(ending)) return ending;
  if (CAPTION_ENDINGS.includes(ending)) return 'smpte-tt';
  if (text.startsWith('WEBVTT')) return 'vtt';
  if (text.includes('Scenarist_SCC')) return 'scc';
  if (text.includes('MacCaption_MCC')) return 'mcc';
  return text.includes('<tt') ? 'smpte-tt' : 'srt';
}

/** Cues in the order of the text; nothing for a format that there is none of. */
export function readCaptions(text: string, format: string, timebase: Rational): CaptionCue[] | undefined {
  return readers.get(format)?.(text, timebase);
}

/** Marks of each of the two formats that have any which the other one's readers would show, colours aside. */
const FOREIGN_MARKS = new Map([
  ['srt', /<\/?(?:v|lang|ruby|rt)(?:[\s.][^<>]*)?>|<[\d:.]+>/gi], ['vtt', /<\/?s(?:\s[^<>]*)?>|\{\\[^{}]*\}/gi],
]);

/** A cue's text with the marks that a format understands. Elsewhere they would be read aloud, or shown. */
function textFor(format: string, text: string): string {
  const foreign = FOREIGN_MARKS.get(format);
  return foreign ? colorsFor(format, text.replace(foreign, '')) : spokenText(text);
}

/** A cue as a format writes it. WebVTT has settings for the place that SubRip marks in the text. */
function cueFor(format: string, cue: CaptionCue): CaptionCue {
  const { align, verticalAlign } = format === 'vtt' ? shownText(cue.text) : {};
  const y = verticalAlign && { top: 0.1, middle: 0.5, bottom: 0.9 }[verticalAlign];
  return { ...(align && { align }), ...(y && { y }), ...cue, text: textFor(format, cue.text) };
}

/** `style` is described in Timed Text only. */
export function writeCaptions(
  cues: readonly CaptionCue[], format: string, timebase: Rational, style?: CaptionStyle,
): string | undefined {
  return writers.get(format)?.(cues.map((cue) => cueFor(format, cue)), timebase, style);
}
