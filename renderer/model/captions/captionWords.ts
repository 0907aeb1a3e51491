import { MARKS, openMarks, spokenText } from './spokenText';

const WORD = new RegExp(`(\\s*)((?:${MARKS.source}|\\S)+)`, 'gi');
const MARK = new RegExp(`(${MARKS.source})`, 'i');

/** Scripts that write no blanks between their words. */
const UNSPACED = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u;
const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' });
/** What belongs to the word behind it: a mark that begins something, or an opening bracket. */
const OPENING = /^(?:<[^/]|\{|[\p{Ps}\p{Pi}])/u;

/** The words of a text without blanks, each with the marks and signs that it touches. */
function unspacedWords(text: string): string[] {
  if (!UNSPACED.test(text)) return [text];
  const parts = text.split(MARK).flatMap((part) => (MARK.test(part) ? part : Array.from(WORDS.segment(part), ({ segment }) => segment)));
  const words: string[] = [];
  let begun = '';
  for (const part of parts) {
    if (OPENING.test(part)) begun += part;
    else if (begun || words.length === 0 || (!MARK.test(part) && /[\p{L}\p{N}]/u.test(part))) {
      words.push(begun + part);
      begun = '';
    } else words[words.length - 1] += part;
  }
  if (begun) words.push((words.pop() ?? '') + begun);
  return words;
}

/** Signs of Japanese and Chinese, which have no blanks between sentences either. */
const CLOSE = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\u3001-\u303f\uff01-\uff60]`;
const [ENDS_CLOSE, BEGINS_CLOSE] = [new RegExp(`${CLOSE}\\s*$`, 'u'), new RegExp(`^\\s*${CLOSE}`, 'u')];

/** What stands between two parts of a text that go on in one line. */
const blankBetween = (before: string, after: string): string =>
  (ENDS_CLOSE.test(spokenText(before)) && BEGINS_CLOSE.test(spokenText(after)) ? '' : ' ');

/** A text's words, each with the marks that it touches, whose blanks part no words, and with the blank before it, if there is one. */
export const markedWords = (text: string): string[] => Array.from(text.matchAll(WORD)).flatMap(([, blanks = '', spaced = ''], i, all) => {
  const blank = blanks.includes('\n') ? blankBetween(all[i - 1]?.[2] ?? '', spaced) : ' ';
  return unspacedWords(spaced).map((word, k) => (i > 0 && k === 0 ? blank + word : word));
});

/** The texts of several captions as one. WebVTT lets speakers and colours end with their caption. */
export const joinedTexts = (texts: readonly string[]): string =>
  texts.map((text, i) => (i > 0 ? blankBetween(texts[i - 1]!, text) : '') + text + openMarks(text).end).join('');
