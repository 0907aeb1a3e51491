/**
 * Translations by language code, in the order in which the list of languages shows them. Each catalogue maps an English
 * message, exactly as the code writes it, to its translation. English needs none.
 */
export const CATALOGUES: ReadonlyMap<string, Readonly<Record<string, string>>> = new Map();
