import type { TextPreset } from './textPresets';
import { TEXT_DEFAULTS } from './textPresets';
import { fittingTextSize } from './textSize';

/** How many times as large words are tried, to find lines of about equal length. */
const BALANCING = [1.9, 1.7, 1.5, 1.4, 1.3, 1.2, 1.1];

/**
 * A caption's words on as many lines as the size of its style asks for in a frame. Subtitles stay on one, for which theirs leaves room, and
 * titles as they were written.
 */
export function styledLines(text: string, { group, props, lineLength }: TextPreset, frameWidth: number, frameHeight: number): string {
  if (group !== 'caption' || lineLength) return text;
  const style = { ...TEXT_DEFAULTS, ...props };
  const linesAt = (size: number) => text.split(/[ \n]/).reduce<string[]>((lines, word) => {
    const longer = `${lines.at(-1)} ${word}`;
    const fits = lines.length > 0 && fittingTextSize({ ...style, size, text: longer }, frameWidth, frameHeight) === size;
    return fits ? [...lines.slice(0, -1), longer] : [...lines, word];
  }, []);
  const whole = linesAt(style.size);
  // Larger words fill shorter lines: the largest that need no further line leave all about equally long.
  const balanced = whole.length > 1 && BALANCING.map((factor) => linesAt(Math.round(factor * style.size))).find(({ length }) => length === whole.length);
  return (balanced || whole).join('\n');
}
