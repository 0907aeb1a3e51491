/** Two letters of a language, then the three by which films name it. */
const CODES = 'ar ara bg bul bn ben ca cat cs ces da dan de deu el ell en eng es spa et est eu eus fa fas fi fin fr fra ga gle gl glg he heb '
  + 'hi hin hr hrv hu hun id ind is isl it ita ja jpn ko kor lt lit lv lav ms msa nb nob nl nld nn nno no nor pl pol pt por ro ron ru rus '
  + 'sk slk sl slv sr srp sv swe ta tam th tha tr tur uk ukr ur urd vi vie zh zho';

/** What every caption track begins with, whatever is said in it. */
const UNTOLD = 'en';
/** Words that no other language uses as often, and the share of all words from which on they tell English. */
const ENGLISH = /\b(?:the|and|you|that|this|with|they)\b/gi;
const ENGLISH_SHARE = 0.05;

const isEnglish = (text: string): boolean =>
  (text.match(ENGLISH)?.length ?? 0) > ENGLISH_SHARE * (text.match(/\p{L}+/gu)?.length ?? 0);

/**
 * The language of a caption track, such as "de" or "pt-BR", as a film names it: "deu", "por". Nothing for one that nobody has told
 * and whose text isn't English, or in other words: players choose captions by it.
 */
export function filmLanguage(language: string, text: string): string | undefined {
  const [code = ''] = language.trim().toLowerCase().split(/[-_]/);
  if (!/^[a-z]{2,3}$/.test(code) || (code === UNTOLD && !isEnglish(text))) return undefined;
  return code.length === 3 ? code : new RegExp(`\\b${code} (...)`).exec(CODES)?.[1];
}
