import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { nominalFps } from '../../../../src/core/time/rational';
import { framesToTimecode, parseTimecode } from '../../../../src/core/time/timecode';
import { createCue, unendedDuration } from './cue';
import { addReceived, inTurn, receive, rowsOf, sccCaptionWords } from './line21';

const RULE = '/'.repeat(83);

/** Ends are not written: the format has none. */
export function writeMcc(cues: readonly CaptionCue[], timebase: Rational): string {
  return [
    'File Format=MacCaption_MCC V1.0', '',
    RULE, '// Movri Video Editor caption export', RULE, '',
    `Time Code Rate=${nominalFps(timebase)}`, '',
    ...inTurn(cues).map(({ start, rows }) =>
      `${framesToTimecode(start, timebase, true)}\t${sccCaptionWords(rows).join('')}`),
    '',
  ].join('\n');
}

/** Other programs write a packet for each frame, with letters for frequent bytes. Packets begin with 61 01, or T for short. */
const PACKET = /^6101|[g-z]/i;

function captionOf(data: string): string {
  const caption: string[] = [];
  for (const { text = '' } of receive(data.match(/[\da-f]{4}/gi) ?? [])) addReceived(caption, text);
  return rowsOf(caption);
}

/** Each line is a caption of its own, for two seconds. */
export function readMcc(text: string, timebase: Rational): CaptionCue[] {
  return Array.from(text.matchAll(/^(\d\d:\d\d:\d\d[:;.]\d\d+)(?!\d)\S*[^\S\n]+(\S+)/gm)).flatMap(([, timecode, data]) => {
    if (PACKET.test(data!)) {
      throw new Error(t("The captions of this file are coded in packets, which can't be read. Save them as SCC or SubRip where the file was made."));
    }
    const caption = captionOf(data!);
    const start = parseTimecode(timecode!, timebase);
    return caption ? createCue(start, start + unendedDuration(timebase), caption) : [];
  });
}
