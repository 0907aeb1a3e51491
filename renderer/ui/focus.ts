/** Controls inside `box` that Tab reaches, in document order. */
export function tabbable(box: Element): HTMLElement[] {
  const controls = box.querySelectorAll<HTMLElement>('input, button, select, textarea, a[href], [tabindex]');
  return [...controls].filter((control) => control.tabIndex >= 0 && !control.matches(':disabled') && control.checkVisibility());
}

/** Moves the focus to `from`'s neighbour in `list`, `step` places further, wrapping at both ends. */
export function focusNeighbour(list: readonly HTMLElement[], from: Element | null, step: 1 | -1): void {
  const index = list.findIndex((control) => control === from);
  const next = index < 0 ? (step > 0 ? 0 : -1) : (index + step) % list.length;
  list.at(next)?.focus();
}
