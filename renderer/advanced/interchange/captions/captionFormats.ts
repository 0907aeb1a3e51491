import { lazyTable } from '../../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionCue, CaptionStyle } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { spokenText } from '../../../model/captions/spokenText';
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

/** Endings of files that are imported as captions, not as media. */
export const captionImportExtensions: readonly string[] = ['srt', 'vtt', 'scc', 'mcc', 'stl', 'ttml', 'dfxp'];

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
  if (['xml', 'ttml', 'dfxp'].includes(ending)) return 'smpte-tt';
  if (text.startsWith('WEBVTT')) return 'vtt';
  if (text.includes('Scenarist_SCC')) return 'scc';
  if (text.includes('MacCaption_MCC')) return 'mcc';
  return text.includes('<tt') ? 'smpte-tt' : 'srt';
}

/** Cues in the order of the text; nothing for a format that there is none of. */
export function readCaptions(text: string, format: string, timebase: Rational): CaptionCue[] | undefined {
  return readers.get(format)?.(text, timebase);
}

/** Marks of each of the two formats that have any which the other one's readers would show. */
const FOREIGN_MARKS = new Map([
  ['srt', /<\/?(?:[cv]|lang|ruby|rt)(?:[\s.][^<>]*)?>|<[\d:.]+>/gi], ['vtt', /<\/?(?:s|font)(?:\s[^<>]*)?>|\{\\[^{}]*\}/gi],
]);

/** A cue's text with the marks that a format understands. Elsewhere they would be read aloud, or shown. */
function textFor(format: string, text: string): string {
  const foreign = FOREIGN_MARKS.get(format);
  return foreign ? text.replace(foreign, '') : spokenText(text);
}

/** `style` is described in Timed Text only. */
export function writeCaptions(
  cues: readonly CaptionCue[], format: string, timebase: Rational, style?: CaptionStyle,
): string | undefined {
  const written = cues.map((cue) => ({ ...cue, text: textFor(format, cue.text) }));
  return writers.get(format)?.(written, timebase, style);
}
