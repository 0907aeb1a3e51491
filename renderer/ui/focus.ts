import type { KeyboardEvent } from 'react';
import { sideStep } from './direction';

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

/** For a row of buttons of which Tab reaches one: arrow keys lead to the others. */
export function walkAlong(event: KeyboardEvent<HTMLElement>): void {
  const step = sideStep(event.key, event.currentTarget);
  // A list's own button only shows the choice.
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled:not([aria-hidden])')];
  if (!step || !(event.target instanceof HTMLElement) || !buttons.includes(event.target)) return;
  focusNeighbour(buttons, event.target, step > 0 ? 1 : -1);
  event.preventDefault();
}
