/** Where the focus is, how somebody came there, and how it moves. */
import type { KeyboardEvent } from 'react';
import { sideStep } from './direction';

/** What somebody works with where the focus is. Unlike for `:focus-visible`, after the mouse no key counts but Tab, which moves on. */
let used: 'keyboard' | 'mouse' | 'held mouse' = 'keyboard';

/** Whether a key brought the focus to where it is, and what has it gets the keys first. */
export const isWalking = (): boolean => used === 'keyboard';

/** Whether the mouse was used there, and has let go: while it holds a control, that gets the keys first, as Escape drops the movement. */
export const isAfterMouse = (): boolean => used === 'mouse';

/** Leads a person who works by keyboard to a control, which then has its keys. */
export function walkTo(control: HTMLElement | null | undefined): void {
  used = 'keyboard';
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
  const wasWalking = isWalking();
  return () => {
    if (isWalking() && !wasWalking) used = 'mouse';
    isReturning = true;
    // A ring would promise keys.
    if (before instanceof HTMLElement) before.focus({ preventScroll: true, focusVisible: isWalking() });
    isReturning = false;
  };
}

if (typeof document !== 'undefined') {
  const first = { capture: true };
  window.addEventListener('keydown', ({ key }) => { if (key === 'Tab') used = 'keyboard'; }, first);
  window.addEventListener('pointerdown', () => { used = 'held mouse'; }, first);
  for (const release of ['pointerup', 'pointercancel']) window.addEventListener(release, () => { if (used === 'held mouse') used = 'mouse'; }, first);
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
