import { catalogueOf, isPseudoLanguage, isRightToLeft, setLanguage } from '../../packages/app-core/i18n/translator';
import { reportFault } from '../bridge/faults';

interface LoadedLanguage {
  language: string;
  messages: Record<string, string>;
  /** The system's locale, which numbers and dates follow. */
  formats: string;
}

/** Tables translate their texts when they load, so the language comes before everything else of the window. */
async function loadLanguage(): Promise<void> {
  try {
    const { language, messages, formats } = await (await fetch('/language')).json() as LoadedLanguage;
    setLanguage(language, catalogueOf(messages), formats);
    document.documentElement.lang = isPseudoLanguage(language) ? 'en' : language;
    document.documentElement.dir = isRightToLeft(language) ? 'rtl' : 'ltr';
  } catch (error) {
    reportFault('Loading the language', error);
    document.documentElement.lang = 'en';
    document.documentElement.dir = 'ltr';
  }
}

await loadLanguage();
document.documentElement.dataset.product = 'editor';
const root = document.querySelector<HTMLElement>('#root')!;
if (location.hash === '#hud') {
  const { mountHud } = await import('./recordingControl');
  mountHud(root);
} else if (location.search === '?bench') {
  const { mountBench } = await import('../bench/bench');
  mountBench(root);
} else {
  const { mount } = await import('../app/mount');
  mount(root, async () => (await import('../advanced/advancedEditor')).advancedEditor);
}
