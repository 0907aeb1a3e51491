type Keys = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>;

/** Whether a press leaves what is selected besides. */
export const isWithMore = ({ shiftKey, ctrlKey, metaKey }: Keys): boolean => shiftKey || ctrlKey || metaKey;

/** What a press on an entry of a list selects: it alone, or with Shift or Ctrl one more. Ctrl lets go of a selected one. */
export function pick(selected: readonly string[], key: string, keys: Keys): string[] {
  const others = selected.filter((other) => other !== key);
  if (!isWithMore(keys)) return [key];
  return !keys.shiftKey && others.length < selected.length ? others : [...others, key];
}
