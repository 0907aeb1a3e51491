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

let loading: Promise<unknown> | undefined;

/**
 * Loads every weight and script of the families that come with the program. Text is measured and drawn only after
 * this, in previews and exports alike; before it, a surface shows a substitute.
 */
export async function loadFonts(): Promise<void> {
  loading ??= Promise.allSettled([...document.fonts].map((face) => face.load()));
  await loading;
}

/** Families to choose from, each in its own letters. What is chosen is among them, though it isn't installed. */
export const fontOptions = (families: readonly string[], chosen: string): { value: string; label: string; style: { fontFamily: string } }[] =>
  (families.includes(chosen) ? families : [chosen, ...families]).map((family) => ({ value: family, label: family, style: { fontFamily: fontStack(family) } }));

/** The families to set text in, for canvas and CSS alike. Those with every weight in one file are named "… Variable". */
export function fontStack(family: string): string {
  const quoted = family.replace(/["\\]/g, '');
  return `"${quoted} Variable", "${quoted}", sans-serif`;
}
