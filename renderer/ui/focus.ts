/** Where the focus is, how somebody came there, and how it moves. */
import type { KeyboardEvent } from 'react';
import { sideStep } from './direction';

/** Whether a key brought the focus to where it is: false from a press of the mouse until Tab moves on, and where there is no page. */
let isWalked = typeof document !== 'undefined';

/** Whether somebody works by keyboard where the focus is. Unlike `:focus-visible`, a press of a key after the mouse doesn't count. */
export const isWalking = (): boolean => isWalked;

/** Leads a person who works by keyboard to a control, which then has its keys. */
export function walkTo(control: HTMLElement | null | undefined): void {
  isWalked = true;
  control?.focus();
}

let isReturning = false;

/**
 * Whether the focus is only given back, by what has closed or as the window comes forward: whoever selects what gets it leaves what is
 * selected by now.
 */
export const isFocusReturning = (): boolean => isReturning;

/**
 * Remembers who has the focus, and answers what gives it back. Whoever was pressed with the mouse before is then still
 * without keys, though Tab was used meanwhile.
 */
export function keepFocus(): () => void {
  const { activeElement } = document;
  // An option goes with its list.
  const before = activeElement?.closest('select') ?? activeElement;
  const wasWalked = isWalked;
  return () => {
    isWalked &&= wasWalked;
    isReturning = true;
    // A ring would promise keys.
    if (before instanceof HTMLElement) before.focus({ preventScroll: true, focusVisible: isWalked });
    isReturning = false;
  };
}

if (typeof document !== 'undefined') {
  window.addEventListener('keydown', ({ key }) => { if (key === 'Tab') isWalked = true; }, { capture: true });
  window.addEventListener('pointerdown', () => { isWalked = false; }, { capture: true });
  // The window comes forward with the same control, which hears of it at once.
  window.addEventListener('focus', () => {
    isReturning = true;
    setTimeout(() => { isReturning = false; });
  });
}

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
