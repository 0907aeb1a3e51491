import type { CaptionCue, CaptionTrack } from '../../../../src/core/model/captions';
import { newId } from '../../../../src/core/model/ids';
import { markedWords } from '../../../model/captions/captionWords';
import { openMarks, spokenText } from '../../../model/captions/spokenText';

/** Characters that fit a line however narrow the track is set. */
const NARROWEST = 10;

/** Puts as many words on each line as fit. No word is cut, and the last of `lines` takes all that is left. */
function packWords(text: string, length: number, lines: number): string[] {
  const packed: string[] = [];
  for (const word of markedWords(text)) {
    const longer = packed.at(-1) + word;
    if (packed.length > 0 && (packed.length >= lines || spokenText(longer).length <= length)) packed[packed.length - 1] = longer;
    else packed.push(word.trimStart());
  }
  return packed;
}

/** The pieces of a text, each of which begins with the colours in which the one before ended. */
function withOpenMarks(pieces: readonly string[]): string[] {
  let begun = '';
  return pieces.map((piece) => {
    const whole = begun + piece;
    const { begin, end } = openMarks(whole);
    begun = begin;
    return whole + end;
  });
}

/** The text in as many lines as asked for, or fewer. */
export function wrapCaptionText(text: string, lineLength: number, lines: number): string {
  return packWords(text, lineLength, lines).join('\n');
}

export type LineRules = Pick<CaptionTrack, 'maxLineLength' | 'lines' | 'minDurationSeconds' | 'gapFrames'>;

/**
 * New cues that keep a track's line rules, each text spread over the time it had. Where the shortest duration needs more
 * than that, they run past its end.
 */
export function reflowCues(
  cues: readonly Pick<CaptionCue, 'start' | 'duration' | 'text' | 'speaker'>[], rules: LineRules, fps: number,
): CaptionCue[] {
  const { maxLineLength, lines, gapFrames } = rules;
  const shortest = Math.max(1, Math.round(rules.minDurationSeconds * fps));
  return cues.flatMap(({ start, duration, text, speaker }) => {
    const rows = packWords(text, Math.max(NARROWEST, maxLineLength), Infinity);
    const pieces = withOpenMarks(Array.from({ length: Math.ceil(rows.length / lines) }, (_, i) => rows.slice(i * lines, (i + 1) * lines).join('\n')));
    const slot = Math.max(shortest, Math.floor(duration / Math.max(1, pieces.length)));
    return pieces.map((piece, i) => ({
      id: newId('cue'),
      start: start + i * slot,
      duration: Math.max(shortest, slot - gapFrames),
      text: piece,
      ...(speaker === undefined ? {} : { speaker }),
    }));
  });
}
