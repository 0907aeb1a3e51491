import { pseudo, setLanguage } from '../../packages/app-core/i18n/translator';

const catalogues = import.meta.glob<Readonly<Record<string, string>>>('../../src/main/catalogues/*.json', { eager: true, import: 'default' });
const { VITE_LANGUAGE: language } = import.meta.env as { VITE_LANGUAGE?: string };
const messages = Object.entries(catalogues[`../../src/main/catalogues/${language ?? 'de'}.json`]!);

// For tests, imported first, since tables translate their texts when they load: every text that has translations is a third longer,
// as in other languages, and accented. One that has none stays in plain English.
// `VITE_LANGUAGE=de npm test -- --project page renderer/advanced/dialogs.browser.test.tsx` shows them in German.
setLanguage(language ?? 'en', new Map(messages.map(([text, own]) => [text, language ? own : pseudo(text)])), 'en');
