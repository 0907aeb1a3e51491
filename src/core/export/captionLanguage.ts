/** Two letters of a language, then the three by which films name it. */
const CODES = 'ar ara bg bul bn ben ca cat cs ces da dan de deu el ell en eng es spa et est eu eus fa fas fi fin fr fra ga gle gl glg he heb '
  + 'hi hin hr hrv hu hun id ind is isl it ita ja jpn ko kor lt lit lv lav ms msa nb nob nl nld nn nno no nor pl pol pt por ro ron ru rus '
  + 'sk slk sl slv sr srp sv swe ta tam th tha tr tur uk ukr ur urd vi vie zh zho';

/** What every caption track begins with, whatever is said in it. */
const UNTOLD = 'en';

/**
 * The language of a caption track, such as "de" or "pt-BR", as a film names it: "deu", "por". Nothing for one that nobody has told,
 * or in other words: players choose captions by it.
 */
export function filmLanguage(language: string): string | undefined {
  const [code = ''] = language.trim().toLowerCase().split(/[-_]/);
  if (code === UNTOLD || !/^[a-z]{2,3}$/.test(code)) return undefined;
  return code.length === 3 ? code : new RegExp(`\\b${code} (...)`).exec(CODES)?.[1];
}
