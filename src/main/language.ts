import { catalogueOf, safeLocale, setLanguage } from '../../packages/app-core/i18n/translator';
import type { Messages } from './catalogues';
import { CATALOGUES } from './catalogues';
import type { RequestHandlers } from './requests';

interface OfferedLanguage {
  /** A BCP 47 tag. */
  code: string;
  /** The language's own name for itself. */
  name: string;
}

const PSEUDO_LANGUAGES: readonly OfferedLanguage[] = [
  { code: 'en-XA', name: 'Pseudo-language (testing)' },
  { code: 'ar-XB', name: 'Pseudo-language, right to left (testing)' },
];

/** In plain ASCII, which a page reads in two thirds of the time. */
const escaped = (json: string) => json.replace(/[^\0-\x7f]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`);

const ownName = (code: string) => new Intl.DisplayNames([code], { type: 'language' }).of(code) ?? code;

/** The system's locale for numbers, in the order in which the environment decides it. Windows keeps it elsewhere. */
const systemLocale = ({ LC_ALL, LC_NUMERIC, LANG }: NodeJS.ProcessEnv = process.env) =>
  safeLocale(LC_ALL || LC_NUMERIC || LANG || new Intl.NumberFormat().resolvedOptions().locale);

export class Languages {
  private written?: { language: string; json: Promise<Buffer> };

  /** `setting` answers the chosen language's code. */
  constructor(private readonly setting: () => string, private readonly development: boolean, private readonly catalogues = CATALOGUES) {}

  languages(): OfferedLanguage[] {
    return [
      { code: 'en', name: 'English' },
      ...[...this.catalogues.keys()].map((code) => ({ code, name: ownName(code) })),
      ...(this.development ? PSEUDO_LANGUAGES : []),
    ];
  }

  offers(code: unknown): boolean {
    return code === 'en' || this.catalogues.has(String(code)) || (this.development && PSEUDO_LANGUAGES.some((language) => language.code === code));
  }

  /** English unless the chosen code itself is offered: a region never selects the language without it. */
  currentLanguage(): string {
    return this.offers(this.setting()) ? this.setting() : 'en';
  }

  /** Installs the language in this process, for the rest of its life. */
  async applyLanguage(): Promise<void> {
    const { language, messages, formats } = await this.load();
    setLanguage(language, catalogueOf(messages), formats);
  }

  /** The chosen language with its messages. Without a readable catalogue, the program speaks English. */
  async load(): Promise<{ language: string; messages: Messages; formats: string }> {
    const language = this.currentLanguage();
    const formats = systemLocale();
    try {
      return { language, messages: await this.catalogues.get(language)?.() ?? {}, formats };
    } catch (error) {
      console.error(error);
      return { language: 'en', messages: {}, formats };
    }
  }

  /** The chosen language with its messages as a page reads them, written once for each language that is chosen. */
  json(): Promise<Buffer> {
    const language = this.currentLanguage();
    if (this.written?.language !== language) {
      this.written = { language, json: this.load().then((loaded) => Buffer.from(escaped(JSON.stringify(loaded)), 'latin1')) };
    }
    return this.written.json;
  }

  readonly handlers: RequestHandlers = {
    'i18n:languages': () => ({ current: this.currentLanguage(), languages: this.languages(), formats: systemLocale() }),
    'i18n:load': () => this.load(),
  };
}
