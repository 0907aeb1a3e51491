/** A translation of each English message, exactly as the code writes it. */
export type Messages = Readonly<Record<string, string>>;

/** As text, thousands of messages load several times faster than as code. */
function catalogue(load: () => Promise<{ default: string }>): () => Promise<Messages> {
  let messages: Messages | undefined;
  return async () => messages ??= JSON.parse((await load()).default) as Messages;
}

/**
 * Catalogues by language code, in the order in which the list of languages shows them. Only the chosen one is read.
 * English needs none: its messages are the keys.
 */
export const CATALOGUES: ReadonlyMap<string, () => Promise<Messages>> = new Map([
  ['de', catalogue(() => import('./de.json?raw'))],
  ['es', catalogue(() => import('./es.json?raw'))],
  ['fr', catalogue(() => import('./fr.json?raw'))],
]);
