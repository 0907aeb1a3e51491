import type { CubeLut } from '../../../src/core/color/cubeLut';
import { readLookTable } from '../../../src/core/color/lookFile';

/** Colour tables by the path of their `.cube` or look file. */
const tables = new Map<string, CubeLut>();

/** Reads the text of a colour table or look file; fails with what is wrong with it. */
export function registerLutFile(path: string, text: string): void {
  tables.set(path, readLookTable(text));
}

export const lutFile = (path: string): CubeLut | undefined => tables.get(path);

export const releaseLutFiles = (): void => tables.clear();
