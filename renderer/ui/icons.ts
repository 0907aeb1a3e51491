import { EDITOR_ICON_NAMES, ICON_NAMES } from './iconNames';
import type { EditorIconName, IconName } from './iconNames';
import sprite from './icons.svg?raw';

const SYMBOL = /<symbol id="([^"]+)"[^>]*>(.*?)<\/symbol>/gs;
const drawings = new Map([...sprite.matchAll(SYMBOL)].map(([, id, markup]) => [id, markup]));

function drawing(id: string): string {
  const markup = drawings.get(id);
  if (!markup) throw new Error(`icons.svg has no drawing "${id}"`);
  return markup;
}

function table<Name extends string>(names: readonly Name[], prefix = ''): Readonly<Record<Name, string>> {
  return Object.fromEntries(names.map((name) => [name, drawing(prefix + name)])) as Record<Name, string>;
}

/** Vector markup by name, on a 24 × 24 grid, in the stroke style of the class `mv-icon`. */
export const ICONS: Readonly<Record<IconName, string>> = table(ICON_NAMES);

/** Vector markup by name, on a 16 × 16 grid, in the stroke style of the class `mv-icon--editor`. */
export const EDITOR_ICONS: Readonly<Record<EditorIconName, string>> = table(EDITOR_ICON_NAMES, 'editor-');
