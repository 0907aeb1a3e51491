/** A spoken word; times in seconds. */
export interface Word {
  text: string;
  start: number;
  end: number;
}

export interface CaptionSegment {
  start: number;
  end: number;
  text: string;
}

/** A pause between two words that ends a caption. */
const PHRASE_PAUSE = 0.45;

const textOf = (words: readonly Word[]) => words.map(({ text }) => text).join(' ');

/** Fills lines of at most `width` characters, one after the other. */
function filled(words: readonly Word[], width: number): Word[][] {
  const lines: Word[][] = [];
  for (const word of words) {
    const line = lines.at(-1);
    if (line && textOf([...line, word]).length <= width) line.push(word);
    else lines.push([word]);
  }
  return lines;
}

/** As few captions as the width allows, of about equal length: no word is left alone at the end. */
function balanced(phrase: readonly Word[], maxChars: number): Word[][] {
  const fewest = filled(phrase, maxChars).length;
  let width = Math.ceil(textOf(phrase).length / fewest);
  while (width < maxChars && filled(phrase, width).length > fewest) width++;
  return filled(phrase, width);
}

function phrases(words: readonly Word[]): Word[][] {
  const found: Word[][] = [];
  for (const word of words) {
    const phrase = found.at(-1);
    if (phrase && word.start - phrase.at(-1)!.end < PHRASE_PAUSE) phrase.push(word);
    else found.push([word]);
  }
  return found;
}

/** The recogniser writes small letters only. */
function spelled(phrase: readonly Word[]): Word[] {
  return phrase.map((word, index) => {
    const text = word.text.replace(/^i(?='|$)/, 'I');
    return { ...word, text: index === 0 ? text.charAt(0).toUpperCase() + text.slice(1) : text };
  });
}

/** Puts words in time order together to captions of at most `maxChars` characters. */
export function captionsOf(words: readonly Word[], maxChars: number): CaptionSegment[] {
  return phrases(words).flatMap((phrase) => balanced(spelled(phrase), maxChars))
    .map((line) => ({ start: line[0]!.start, end: line.at(-1)!.end, text: textOf(line) }));
}
