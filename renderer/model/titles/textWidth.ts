/** Mean widths in ems: small letters, then capitals and figures. */
const FONT_WIDTHS: Readonly<Record<string, readonly [small: number, capital: number]>> = {
  Inter: [0.52, 0.66],
  Montserrat: [0.56, 0.7],
  'Archivo Black': [0.6, 0.75],
  Anton: [0.45, 0.48],
  Oswald: [0.42, 0.5],
  'Bebas Neue': [0.39, 0.4],
  'Playfair Display': [0.5, 0.64],
  Lora: [0.52, 0.66],
  'JetBrains Mono': [0.6, 0.6],
  Caveat: [0.37, 0.51],
  'Dancing Script': [0.38, 0.58],
  Pacifico: [0.45, 0.78],
};

/** Scripts whose characters fill a square. */
const SQUARE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Extended_Pictographic}\u3000-\u303f\uff00-\uff60]/u;

/** The families above that have Cyrillic letters, too. Letters that a family lacks are drawn in one of the system's. */
const CYRILLIC = new Set(['Inter', 'Montserrat', 'Oswald', 'Playfair Display', 'Lora', 'JetBrains Mono', 'Caveat', 'Pacifico']);
const SYSTEM_WIDTHS = [0.56, 0.7] as const;

function widthsIn(fontFamily: string, character: string): readonly [small: number, capital: number] {
  const hasIt = !/\p{L}/u.test(character) || /\p{Script=Latin}/u.test(character) || (/\p{Script=Cyrillic}/u.test(character) && CYRILLIC.has(fontFamily));
  return (hasIt && FONT_WIDTHS[fontFamily]) || SYSTEM_WIDTHS;
}

/** What is drawn as one emoji: flags, keycaps, and others with all that is joined to them. */
const EMOJI = /\p{RI}{2}|[#*\d]\ufe0f?\u20e3|(?:\p{EPres}|\p{ExtPict}[\ufe0f\p{EMod}])(?:[\ufe0f\p{EMod}]|\u200d\p{ExtPict})*/gu;
const EMOJI_WIDTH = 1.25;

/** About how wide the text's longest line is, in ems. Rules have no surface to measure on; drawing measures exactly. */
export function roughTextWidth(text: string, fontFamily: string): number {
  const widthOf = (character: string) => {
    if (SQUARE.test(character)) return 1;
    const [small, capital] = widthsIn(fontFamily, character);
    return /[\p{Lu}\p{Nd}]/u.test(character) ? capital : small;
  };
  return Math.max(...text.split('\n').map((line) => {
    const emoji = line.match(EMOJI)?.length ?? 0;
    return [...line.replace(EMOJI, '')].reduce((sum, character) => sum + widthOf(character), emoji * EMOJI_WIDTH);
  }));
}
