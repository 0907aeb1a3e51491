import { catalogueOf, safeLocale, setLanguage } from '../../packages/app-core/i18n/translator';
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

const ownName = (code: string) => new Intl.DisplayNames([code], { type: 'language' }).of(code) ?? code;

/** The system's locale for numbers, in the order in which the environment decides it. */
const systemLocale = ({ LC_ALL, LC_NUMERIC, LANG }: NodeJS.ProcessEnv = process.env) => safeLocale(LC_ALL || LC_NUMERIC || LANG);

export class Languages {
  /** `setting` answers the chosen language's code. */
  constructor(private readonly setting: () => string, private readonly development: boolean) {}

  languages(): OfferedLanguage[] {
    return [
      { code: 'en', name: 'English' },
      ...[...CATALOGUES.keys()].map((code) => ({ code, name: ownName(code) })),
      ...(this.development ? PSEUDO_LANGUAGES : []),
    ];
  }

  offers(code: unknown): boolean {
    return this.languages().some((language) => language.code === code);
  }

  /** English unless the chosen code itself is offered: a region never selects the language without it. */
  currentLanguage(): string {
    return this.offers(this.setting()) ? this.setting() : 'en';
  }

  /** Installs the language in this process, for the rest of its life. */
  applyLanguage(): void {
    const { language, messages, formats } = this.load();
    setLanguage(language, catalogueOf(messages), formats);
  }

  load(): { language: string; messages: Readonly<Record<string, string>>; formats: string } {
    const language = this.currentLanguage();
    return { language, messages: CATALOGUES.get(language) ?? {}, formats: systemLocale() };
  }

  readonly handlers: RequestHandlers = {
    'i18n:languages': () => ({ current: this.currentLanguage(), languages: this.languages(), formats: systemLocale() }),
    'i18n:load': () => this.load(),
  };
}
