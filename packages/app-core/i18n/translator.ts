/**
 * Every text a person sees is written in the code as an English message and passes through {@link t}, which looks it
 * up in the active catalogue and fills its placeholders: `{name}`, `{n, plural, one {# clip} other {# clips}}` and
 * `{kind, select, a {…} other {…}}`. Where one English text means two things, an empty placeholder tells them apart:
 * `t('Home{key}', { key: null })`.
 */

/** Anything that answers an English message with its translation. A missing message answers undefined. */
export interface Catalogue {
  get(message: string): string | undefined;
}

export type MessageValue = string | number | null;
export type MessageValues = Readonly<Record<string, MessageValue | undefined>>;

const EMPTY: Catalogue = new Map<string, string>();
const NO_VALUES: MessageValues = {};

/** Makes a catalogue from the plain record that travels over the bridge, in which "constructor" finds nothing. */
export function catalogueOf(messages: Readonly<Record<string, string>>): Catalogue {
  return { get: (message) => (Object.hasOwn(messages, message) ? messages[message] : undefined) };
}

/** A canonical BCP 47 tag for a locale as systems write it ("nl_NL.UTF-8"), or "en". */
export function safeLocale(locale?: string | null): string {
  const tag = String(locale ?? '').trim().replace(/[.@].*$/s, '').replaceAll('_', '-');
  for (const candidate of [tag, tag.split('-')[0] ?? '']) {
    if (!candidate || /^(c|posix)$/i.test(candidate)) continue;
    try {
      const [canonical] = Intl.getCanonicalLocales(candidate);
      if (canonical) return canonical;
    } catch {
      // A malformed tag: go on with the language alone.
    }
  }
  return 'en';
}

/** Index of the brace that closes the one at `start`, or -1. */
function matchBrace(text: string, start: number): number {
  let depth = 0;
  for (let i = start; i < text.length; i++) {
    if (text[i] === '{') depth++;
    else if (text[i] === '}' && --depth === 0) return i;
  }
  return -1;
}

/** The cases of a plural or select argument: `one {# clip} other {# clips}`. */
function parseCases(run: string): Map<string, string> {
  const cases = new Map<string, string>();
  let i = 0;
  const skipSpace = () => { while (i < run.length && /\s/.test(run[i]!)) i++; };
  for (;;) {
    skipSpace();
    const from = i;
    while (i < run.length && run[i] !== '{' && !/\s/.test(run[i]!)) i++;
    const key = run.slice(from, i);
    skipSpace();
    if (run[i] !== '{') return cases;
    const end = matchBrace(run, i);
    if (end < 0) return cases;
    cases.set(key, run.slice(i + 1, end));
    i = end + 1;
  }
}

export class I18n {
  readonly locale: string;
  readonly messages: Catalogue;
  readonly fallback: Catalogue;
  readonly grammar: string;
  private plural?: Intl.PluralRules;
  private number?: Intl.NumberFormat;
  private readonly decimals = new Map<string, Intl.NumberFormat>();
  private readonly dates = new Map<string, Intl.DateTimeFormat>();
  private english?: I18n;

  constructor(locale: string, messages: Catalogue, fallback: Catalogue = EMPTY, grammar = locale) {
    this.locale = safeLocale(locale);
    this.messages = messages;
    this.fallback = fallback;
    this.grammar = grammar;
  }

  /** Made at its first use: that takes a page as long as a tenth of its start. */
  private numberText(value: number): string {
    this.number ??= new Intl.NumberFormat(this.locale, { maximumFractionDigits: 3 });
    return this.number.format(value);
  }

  private pluralOf(value: number): Intl.LDMLPluralRule {
    this.plural ??= new Intl.PluralRules(safeLocale(this.grammar));
    return this.plural.select(value);
  }

  fixed(value: number, most: number, least: number): string {
    const key = `${least}-${most}`;
    // Fields read what they show, and know European digits alone.
    const form = this.decimals.get(key) ?? new Intl.NumberFormat(this.locale, {
      numberingSystem: 'latn', minimumFractionDigits: least, maximumFractionDigits: most, useGrouping: false, signDisplay: 'negative',
    });
    this.decimals.set(key, form);
    return form.format(value);
  }

  date(moment: Date, form: Intl.DateTimeFormatOptions): string {
    // Files may have any date.
    if (Number.isNaN(moment.getTime())) return '—';
    // Each is made for the zone that the computer is in, which changes on a journey.
    const key = JSON.stringify([moment.getTimezoneOffset(), form]);
    const format = this.dates.get(key) ?? new Intl.DateTimeFormat(this.locale, form);
    this.dates.set(key, format);
    return format.format(moment);
  }

  t(key: string, values: MessageValues = NO_VALUES): string {
    const found = this.messages.get(key) ?? this.fallback.get(key);
    // An English message has English plural cases, whatever the language around it.
    if (found === undefined && this.grammar !== 'en' && key.includes('plural,')) {
      this.english ??= new I18n(this.locale, EMPTY, EMPTY, 'en');
      return this.english.format(key, values);
    }
    return this.format(found ?? key, values);
  }

  format(message: string, values: MessageValues = NO_VALUES): string {
    let text = '';
    let from = 0;
    for (let brace = message.indexOf('{'); brace >= 0; brace = message.indexOf('{', from)) {
      const end = matchBrace(message, brace);
      if (end < 0) break;
      text += message.slice(from, brace) + this.arg(message.slice(brace + 1, end), values);
      from = end + 1;
    }
    return text + message.slice(from);
  }

  arg(body: string, values: MessageValues): string {
    const asWritten = `{${body}}`;
    const comma = body.indexOf(',');
    if (comma < 0) {
      const name = body.trim();
      const value = Object.hasOwn(values, name) ? values[name] : undefined;
      if (value === undefined) return asWritten;
      if (value === null) return '';
      return typeof value === 'number' ? this.numberText(value) : String(value);
    }
    const second = body.indexOf(',', comma + 1);
    if (second < 0) return asWritten;
    const name = body.slice(0, comma).trim();
    const kind = body.slice(comma + 1, second).trim();
    const value = Object.hasOwn(values, name) ? values[name] : undefined;
    if (kind === 'plural') {
      const n = Number(value ?? 0);
      const cases = parseCases(body.slice(second + 1));
      const chosen = cases.get(`=${n}`) ?? cases.get(this.pluralOf(n)) ?? cases.get('other') ?? '';
      return this.format(chosen.replaceAll('#', () => this.numberText(n)), values);
    }
    if (kind === 'select') {
      const cases = parseCases(body.slice(second + 1));
      return this.format(cases.get(String(value)) ?? cases.get('other') ?? '', values);
    }
    return asWritten;
  }
}

const PSEUDO: ReadonlySet<string> = new Set(['en-XA', 'ar-XB']);

const ACCENT: ReadonlyMap<string, string> = new Map(
  Object.entries({
    a: 'å', b: 'ƀ', c: 'ç', d: 'ð', e: 'é', f: 'ƒ', g: 'ğ', h: 'ĥ', i: 'î', j: 'ĵ', k: 'ķ', l: 'ļ', m: 'ɱ', n: 'ñ',
    o: 'ö', p: 'þ', r: 'ŕ', s: 'š', t: 'ţ', u: 'û', w: 'ŵ', y: 'ý', z: 'ž', A: 'Å', C: 'Ç', D: 'Ð', E: 'É', I: 'Î',
    N: 'Ñ', O: 'Ö', S: 'Š', U: 'Û', Y: 'Ý',
  }),
);

/** The message accented, bracketed and about 35 % longer, for checking layouts. Placeholders keep working. */
export function pseudo(message: string): string {
  let depth = 0;
  let text = '';
  for (const character of message) {
    if (character === '{') depth++;
    if (character === '}') depth--;
    const translatable = depth % 2 === 0 && character !== '{' && character !== '}';
    text += translatable ? (ACCENT.get(character) ?? character) : character;
  }
  const length = message.replace(/\{[^}]*\}/g, '').length;
  return `⟦${text}${'·'.repeat(Math.max(1, Math.round(0.35 * length)))}⟧`;
}

/** The pseudo form wrapped in right-to-left marks. */
export function mirrored(message: string): string {
  return `\u200f${pseudo(message)}\u200f`;
}

const pseudoCatalogue = (): Catalogue => ({ get: pseudo });
const mirroredCatalogue = (): Catalogue => ({ get: mirrored });

let current = new I18n('en', EMPTY);

/** Replaces this process's translator. `formats` is the system's locale: numbers and dates follow it, plurals the language. */
export function setLanguage(code: string, catalogue: Catalogue, formats?: string): void {
  const grammar = PSEUDO.has(code) ? 'en' : code;
  const messages = code === 'en-XA' ? pseudoCatalogue() : code === 'ar-XB' ? mirroredCatalogue() : catalogue;
  current = new I18n(formats ?? grammar, messages, EMPTY, grammar);
}

export function t(message: string, values: MessageValues = NO_VALUES): string {
  return current.t(message, values);
}

/** A number with so many decimals, or from `least` to `most` of them, as the person writes it: "1,5" in German. */
export function fixed(value: number, most: number, least = most): string {
  return current.fixed(value, most, least);
}

/** A date, a time of day or both as the system writes them. The browser can't tell: on Linux it often knows English alone. */
export function dateText(moment: Date, form: Intl.DateTimeFormatOptions): string {
  return current.date(moment, form);
}

/** Translates a message that comes out of a data table. */
export function translateValue(message: string, values: MessageValues = NO_VALUES): string {
  return t(message, values);
}

/** Marks a message that a table keeps in English, since it also serves as a key. */
export function markMessage<Message extends string>(message: Message): Message {
  return message;
}

export function isRightToLeft(code: string): boolean {
  return code === 'ar-XB' || /^(ar|he|fa|ur|ps|sd|ug|yi|dv)(-|$)/.test(code);
}

export function isPseudoLanguage(code: string): boolean {
  return PSEUDO.has(code);
}
