/** What a press on an entry of a list selects: it alone, or with Shift or Ctrl one more. Ctrl lets go of a selected one. */
export function pick(
  selected: readonly string[], key: string, { shiftKey, ctrlKey, metaKey }: Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>,
): string[] {
  const others = selected.filter((other) => other !== key);
  if (!shiftKey && !ctrlKey && !metaKey) return [key];
  return !shiftKey && others.length < selected.length ? others : [...others, key];
}
