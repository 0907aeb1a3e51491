import { catalogueOf, setLanguage } from '../../packages/app-core/i18n/translator';

const catalogues = import.meta.glob<Readonly<Record<string, string>>>('../../src/main/catalogues/*.json', { eager: true, import: 'default' });
const { VITE_LANGUAGE: language = 'en-XA' } = import.meta.env as { VITE_LANGUAGE?: string };

// For tests, imported first, since tables translate their texts when they load: every text is a third longer, as in other languages.
// `VITE_LANGUAGE=de npm test -- --project page renderer/advanced/dialogs.browser.test.tsx` shows them in German.
setLanguage(language, catalogueOf(catalogues[`../../src/main/catalogues/${language}.json`] ?? {}), 'en');
