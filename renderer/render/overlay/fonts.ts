import '@fontsource-variable/caveat';
import '@fontsource-variable/dancing-script';
import '@fontsource-variable/inter';
import '@fontsource-variable/inter/wght-italic.css';
import '@fontsource-variable/jetbrains-mono';
import '@fontsource-variable/jetbrains-mono/wght-italic.css';
import '@fontsource-variable/lora';
import '@fontsource-variable/lora/wght-italic.css';
import '@fontsource-variable/montserrat';
import '@fontsource-variable/montserrat/wght-italic.css';
import '@fontsource-variable/oswald';
import '@fontsource-variable/playfair-display';
import '@fontsource-variable/playfair-display/wght-italic.css';
import '@fontsource/anton';
import '@fontsource/archivo-black';
import '@fontsource/bebas-neue';
import '@fontsource/pacifico';
import { t } from '../../../packages/app-core/i18n/translator';
import { FONTS } from '../../../src/core/model/fonts';
import { createStore } from '../../model/store/store';
import './emoji.css';

let loading: Promise<unknown> | undefined;

/** How often text got other letters. Who keeps what was drawn draws it anew after that. */
export const letters = createStore({ changes: 0 });

const lettersChanged = () => letters.set({ changes: letters.get().changes + 1 });

/**
 * Loads every weight and script of the families that come with the program. Text is measured and drawn only after
 * this, in previews and exports alike; before it, a surface shows a substitute.
 */
export async function loadFonts(): Promise<void> {
  loading ??= Promise.allSettled([...document.fonts].map((face) => face.load())).then(lettersChanged);
  await loading;
}

/** Draws text with more fonts from now on. What can't be read is left out. */
export async function addFonts(faces: readonly Promise<FontFace>[]): Promise<void> {
  const loaded = await Promise.allSettled(faces.map(async (face) => (await face).load()));
  for (const result of loaded) if (result.status === 'fulfilled') document.fonts.add(result.value);
  lettersChanged();
}

/**
 * Families to choose from, each in its own letters. What is chosen is among them, and marked where the system lacks it: its text is
 * drawn in other letters. As long as only the program's own `FONTS` are known, nobody can tell.
 */
export const fontOptions = (families: readonly string[], chosen: string): { value: string; label: string; style: { fontFamily: string } }[] => {
  const option = (value: string, label = value) => ({ value, label, style: { fontFamily: fontStack(value) } });
  const options = families.map((family) => option(family));
  if (families.includes(chosen)) return options;
  return [option(chosen, families.length <= FONTS.length ? chosen : t('{font} (not installed)', { font: chosen })), ...options];
};

/** The families to set text in, for canvas and CSS alike. Those with every weight in one file are named "… Variable". */
export function fontStack(family: string): string {
  const quoted = family.replace(/["\\]/g, '');
  return `"${quoted} Variable", "${quoted}", "Coloured Emoji", sans-serif`;
}
