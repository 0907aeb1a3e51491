export type PressedKeys = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>;

/** Whether a press leaves what is selected besides. */
export const isWithMore = ({ shiftKey, ctrlKey, metaKey }: PressedKeys): boolean => shiftKey || ctrlKey || metaKey;

/**
 * What a press on an entry of a list selects: it alone, with Ctrl one more or less, with Shift all from the one selected last to it.
 * `order`: the keys as they are listed.
 */
export function pick(selected: readonly string[], key: string, keys: PressedKeys, order: readonly string[]): string[] {
  if (!isWithMore(keys)) return [key];
  const others = selected.filter((other) => other !== key);
  if (!keys.shiftKey) return others.length < selected.length ? others : [...others, key];
  const [at, from] = [order.indexOf(key), order.indexOf(selected.at(-1) ?? key)];
  const between = from < 0 ? [] : order.slice(Math.min(at, from), Math.max(at, from) + 1).filter((other) => other !== key);
  return [...new Set([...others, ...between]), key];
}
