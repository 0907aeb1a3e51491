import { markedColor } from '../../../model/captions/spokenText';

/** The colours for which WebVTT has classes. */
const CLASSES = new Map([
  ['#ffffff', 'white'], ['#00ff00', 'lime'], ['#00ffff', 'cyan'], ['#ff0000', 'red'], ['#ffff00', 'yellow'], ['#ff00ff', 'magenta'],
  ['#0000ff', 'blue'], ['#000000', 'black'],
]);

interface ColorMarks {
  /** Marks of the other format. */
  foreign: RegExp;
  /** Nothing for a colour that the format has no word for. */
  begin(color: string): string | undefined;
  end: string;
}

const MARKS: Readonly<Record<string, ColorMarks>> = {
  srt: { foreign: /<(\/?)c(?:[\s.][^<>]*)?>/gi, begin: (color) => `<font color="${color}">`, end: '</font>' },
  vtt: {
    foreign: /<(\/?)font(?:\s[^<>]*)?>/gi,
    begin(color) {
      const name = CLASSES.get(color) ?? color;
      return [...CLASSES.values()].includes(name) ? `<c.${name}>` : undefined;
    },
    end: '</c>',
  },
};

/** A text whose colours are marked as a format does it, "srt" or "vtt". */
export function colorsFor(format: string, text: string): string {
  const marks = MARKS[format];
  if (!marks) return text;
  const ends: string[] = [];
  return text.replace(marks.foreign, (mark: string, isEnd: string) => {
    if (isEnd) return ends.pop() ?? '';
    const color = markedColor(mark);
    const begin = color === undefined ? undefined : marks.begin(color);
    ends.push(begin ? marks.end : '');
    return begin ?? '';
  });
}
