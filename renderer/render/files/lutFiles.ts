import type { CubeLut } from '../../../src/core/color/cubeLut';
import { readLookTable } from '../../../src/core/color/lookFile';

/** Colour tables by the path of their `.cube` or look file. */
const tables = new Map<string, CubeLut>();
const listeners = new Set<() => void>();

/** Tells when a table that is in use has changed. Answers how to listen no longer. */
export function onLutFileChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Reads the text of a colour table or look file; fails with what is wrong with it. */
export function registerLutFile(path: string, text: string): void {
  const isKnown = tables.has(path);
  tables.set(path, readLookTable(text));
  if (isKnown) for (const listener of listeners) listener();
}

export const lutFile = (path: string): CubeLut | undefined => tables.get(path);

export const releaseLutFiles = (): void => tables.clear();
