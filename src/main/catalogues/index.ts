/** A translation of each English message, exactly as the code writes it. */
export type Messages = Readonly<Record<string, string>>;

const read = async (file: Promise<{ default: Messages }>): Promise<Messages> => (await file).default;

/**
 * Catalogues by language code, in the order in which the list of languages shows them. Only the chosen one is read.
 * English needs none: its messages are the keys.
 */
export const CATALOGUES: ReadonlyMap<string, () => Promise<Messages>> = new Map([
  ['de', () => read(import('./de.json'))],
  ['es', () => read(import('./es.json'))],
  ['fr', () => read(import('./fr.json'))],
]);
