import { FONTS } from '../../../src/core/model/fonts';
import { invokeMain } from '../../bridge/invoke';
import { useLoaded } from '../media/useLoaded';

let asked: Promise<readonly string[]> | undefined;

/** The program's own families alone where the system's can't be told. */
const askForFonts = (): Promise<readonly string[]> => asked ??= invokeMain<readonly string[]>('sx:media.fonts', [])
  .then((families) => [...new Set([...FONTS, ...families])], () => FONTS);

/** The families to choose from: the program's own, and the system's once they are known. Asked for once. */
export const useFonts = (): readonly string[] => useLoaded('fonts', () => ({ value: askForFonts() })) ?? FONTS;
