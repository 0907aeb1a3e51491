import path from 'node:path';

/** Display names of the maker's products by their ids. */
export const PRODUCT_NAMES = { editor: 'Movri Video Editor' } as const;
export type Product = keyof typeof PRODUCT_NAMES;

/** The folder of everything that the program keeps for its user. */
export function userDataDir(product: Product, environment: NodeJS.ProcessEnv = process.env, platform: string = process.platform): string {
  const names = ['Movri', PRODUCT_NAMES[product]] as const;
  if (platform === 'win32') {
    const { APPDATA, USERPROFILE = 'C:\\Users\\Default' } = environment;
    return path.win32.join(APPDATA || path.win32.join(USERPROFILE, 'AppData', 'Roaming'), ...names);
  }
  const { XDG_CONFIG_HOME, HOME = '/tmp' } = environment;
  return path.posix.join(XDG_CONFIG_HOME || path.posix.join(HOME, '.config'), ...names);
}
