import { FONTS } from '../../src/core/model/fonts';
import { invokeMain } from './invoke';

let asked: Promise<readonly string[]> | undefined;

/** The families to choose from: the program's own, then the system's where those can be told. Asked for once. */
export const fontFamilies = (): Promise<readonly string[]> => asked ??= invokeMain<readonly string[]>('sx:media.fonts', [])
  .then((families) => [...new Set([...FONTS, ...families])], () => FONTS);
