import { HEAVY_FONTS } from '../model/fonts';

type Widths = readonly [small: number, capital: number, figure: number];

/** Mean widths in ems. */
const FONT_WIDTHS: Readonly<Record<string, Widths>> = {
  Inter: [0.52, 0.66, 0.59],
  Montserrat: [0.56, 0.7, 0.58],
  'Archivo Black': [0.6, 0.75, 0.67],
  Anton: [0.45, 0.48, 0.48],
  Oswald: [0.42, 0.5, 0.47],
  'Bebas Neue': [0.39, 0.4, 0.4],
  'Playfair Display': [0.5, 0.64, 0.48],
  Lora: [0.52, 0.66, 0.53],
  'JetBrains Mono': [0.6, 0.6, 0.6],
  Caveat: [0.37, 0.51, 0.45],
  'Dancing Script': [0.38, 0.58, 0.51],
  Pacifico: [0.45, 0.78, 0.52],
};

/** Scripts whose characters fill a square. */
const SQUARE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Extended_Pictographic}\u3000-\u303f\uff00-\uff60]/u;

/** The families above that have Cyrillic letters, too. Letters that a family lacks are drawn in one of the system's. */
const CYRILLIC = new Set(['Inter', 'Montserrat', 'Oswald', 'Playfair Display', 'Lora', 'JetBrains Mono', 'Caveat', 'Pacifico']);
const SYSTEM_WIDTHS: Widths = [0.56, 0.7, 0.7];
const BOLD_SYSTEM_WIDTHS: Widths = [0.66, 0.8, 0.7];

function widthsIn(fontFamily: string, character: string): Widths {
  const hasIt = !/\p{L}/u.test(character) || /\p{Script=Latin}/u.test(character) || (/\p{Script=Cyrillic}/u.test(character) && CYRILLIC.has(fontFamily));
  return (hasIt && FONT_WIDTHS[fontFamily]) || (HEAVY_FONTS.has(fontFamily) ? BOLD_SYSTEM_WIDTHS : SYSTEM_WIDTHS);
}

/** What is drawn as one emoji: flags, keycaps, and others with all that is joined to them. */
const EMOJI = /\p{RI}{2}|[#*\d]\ufe0f?\u20e3|(?:\p{EPres}|\p{ExtPict}[\ufe0f\p{EMod}])(?:[\ufe0f\p{EMod}]|\u200d\p{ExtPict})*/gu;
const EMOJI_WIDTH = 1.25;

/** About how wide the text's longest line is, in ems. Rules have no surface to measure on; drawing measures exactly. */
export function roughTextWidth(text: string, fontFamily: string): number {
  const widthOf = (character: string) => {
    if (SQUARE.test(character)) return 1;
    const [small, capital, figure] = widthsIn(fontFamily, character);
    if (/\p{Nd}/u.test(character)) return figure;
    return /\p{Lu}/u.test(character) ? capital : small;
  };
  return Math.max(...text.split('\n').map((line) => {
    const emoji = line.match(EMOJI)?.length ?? 0;
    return [...line.replace(EMOJI, '')].reduce((sum, character) => sum + widthOf(character), emoji * EMOJI_WIDTH);
  }));
}
