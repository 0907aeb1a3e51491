import { catalogueOf, setLanguage } from '../../packages/app-core/i18n/translator';

// For tests, imported first: every text is a third longer, as in other languages. Tables translate theirs when they load.
setLanguage('en-XA', catalogueOf({}), 'en');
