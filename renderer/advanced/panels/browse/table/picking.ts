/** What a press on an entry of a list selects: it alone, or with Shift or Ctrl one more. Ctrl lets go of a selected one. */
export function pick(
  selected: readonly string[], key: string, { shiftKey, ctrlKey, metaKey }: Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>,
): string[] {
  const others = selected.filter((other) => other !== key);
  if (!shiftKey && !ctrlKey && !metaKey) return [key];
  return !shiftKey && others.length < selected.length ? others : [...others, key];
}

/** The row that a key leads to from `at`, which is -1 while none is selected. Undefined for a key that doesn't move. */
export function rowAfter(key: string, at: number, count: number): number | undefined {
  const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10, Home: -count, End: count };
  const step = steps[key];
  if (step === undefined || count === 0) return undefined;
  return at < 0 && step > 0 && step < count ? 0 : Math.max(0, Math.min(count - 1, at + step));
}
