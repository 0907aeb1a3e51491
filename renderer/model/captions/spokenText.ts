import type { CaptionColor, FrameCaption } from '../../../src/core/model/frameGraph';

/** What SubRip and WebVTT mark in their text: <i>, <font color="…">, <c.yellow>, <v Anna>, <00:01.500>, {\an8}. A "<3" is none. */
export const MARKS = /<\/?(?:[bius]|c|v|font|lang|ruby|rt)(?:[\s.][^<>]*)?>|<[\d:.]+>|\{\\[^{}]*\}/gi;

/** A caption's words without the marks of the file that they came from. They stay in the cue, for files that are written. */
export const spokenText = (text: string): string => text.replace(MARKS, '');

/** What a text leaves open at its end: the marks with which its rest goes on, those that end them here, and where it stands. */
export function openMarks(text: string): { begin: string; end: string; place: string } {
  const places: string[] = [];
  const open: string[] = [];
  for (const [mark] of text.matchAll(MARKS)) {
    if (mark.startsWith('{')) places.push(mark);
    else if (mark.startsWith('</')) open.pop();
    else if (/^<[a-z]/i.test(mark)) open.push(mark);
  }
  const end = open.toReversed().map((mark) => `</${/[a-z]+/i.exec(mark)![0]}>`).join('');
  return { begin: open.join(''), end, place: places.join('') };
}

/** The colour that a mark such as <font color="ffff00"> or <c.yellow> names. */
export function markedColor(mark: string): string | undefined {
  const [, font, name = font] = /color\s*=\s*["']?(#?\w+)|\.(white|lime|cyan|red|yellow|magenta|blue|black)\b/i.exec(mark) ?? [];
  return name?.toLowerCase().replace(/^(?=[\da-f]{6}$)/, '#');
}

/** The letters from which on marks of one kind say something else. What such a mark says may depend on the one around it. */
function markedChanges<Said>(text: string, kind: RegExp, saidBy: (mark: string, around?: Said) => Said | undefined): { from: number; said?: Said }[] {
  const changes: { from: number; said?: Said }[] = [];
  const open: (Said | undefined)[] = [];
  let marked = 0;
  for (const { 0: mark, index } of text.matchAll(MARKS)) {
    if (kind.test(mark)) {
      if (mark.startsWith('</')) open.pop();
      else open.push(saidBy(mark, open.at(-1)));
    }
    const said = open.at(-1);
    if (said !== changes.at(-1)?.said) changes.push({ from: index - marked, said });
    marked += mark.length;
  }
  return changes;
}

/** The colours in which a caption's speakers are told apart. */
const markedColors = (text: string): CaptionColor[] =>
  markedChanges<string>(text, /^<\/?(?:font|c)\b/i, (mark, around) => markedColor(mark) ?? around)
    .map(({ from, said }) => ({ from, ...(said && { color: said }) }));

const markedLetters = (text: string, kind: RegExp): number[] => markedChanges(text, kind, () => true).map(({ from }) => from);

/** Where {\an8} and its like put a caption: the digits lie as on a keyboard's number pad. What 2 says is left to the style. */
export function markedPlace(text: string): Pick<FrameCaption, 'align' | 'verticalAlign'> {
  const key = Number(/\{[^{}]*\\an([1-9])/.exec(text)?.[1] ?? 2);
  const align = (['left', undefined, 'right'] as const)[(key - 1) % 3];
  const verticalAlign = ([undefined, 'middle', 'top'] as const)[Math.floor((key - 1) / 3)];
  return { ...(align && { align }), ...(verticalAlign && { verticalAlign }) };
}

/** What a caption's text shows: its words, and the letters, the colours and the place that it marks. */
export function shownText(text: string): Pick<FrameCaption, 'text' | 'colors' | 'italic' | 'bold' | 'align' | 'verticalAlign'> {
  const marked = { colors: markedColors(text), italic: markedLetters(text, /^<\/?i\b/i), bold: markedLetters(text, /^<\/?b\b/i) };
  return { text: spokenText(text), ...Object.fromEntries(Object.entries(marked).filter(([, found]) => found.length > 0)), ...markedPlace(text) };
}
