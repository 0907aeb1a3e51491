/**
 * One road for keys. Every key press is offered in a fixed order: the open menu, the topmost dialog, the focused
 * control, the panel, the application. The first that takes it ends its way. While a menu or a dialog is open, nothing
 * below it hears a key.
 */
import { useEffect, useEffectEvent } from 'react';

export type KeyLayer = 'menu' | 'dialog' | 'panel' | 'application';

/** Answers true when it took the key, whose usual effect is then suppressed. */
export type KeyTaker = (event: KeyboardEvent) => boolean;

/** The latest taker of a layer comes first. */
const takers: Record<KeyLayer, KeyTaker[]> = { menu: [], dialog: [], panel: [], application: [] };

let listening = false;

/** False from a press of the mouse until Tab moves the focus again. */
let walking = true;

function listenForKeys(): void {
  if (listening) return;
  listening = true;
  window.addEventListener('keydown', offerToFloating, { capture: true });
  // On the document: whoever cancels on the window what the browser would do with the rest comes after everyone.
  document.addEventListener('keydown', offerToScreens);
  window.addEventListener('pointerdown', () => { walking = false; }, { capture: true });
}

/** Adds a taker and answers the function that removes it. */
export function takeKeys(layer: KeyLayer, taker: KeyTaker): () => void {
  listenForKeys();
  takers[layer].unshift(taker);
  return () => {
    takers[layer] = takers[layer].filter((other) => other !== taker);
  };
}

/** Offers keys to `taker` for as long as the component is shown and `active`. */
export function useKeys(layer: KeyLayer, taker: KeyTaker, active = true): void {
  const latest = useEffectEvent(taker);
  useEffect(() => (active ? takeKeys(layer, (event) => latest(event)) : undefined), [layer, active]);
}

/** Whether Tab brought the focus to where it is; false after a press of the mouse, when Space is the application's. */
export function focusWasWalked(): boolean {
  return walking;
}

/** True while a menu or a dialog holds the keys. */
export function keysAreHeld(): boolean {
  return takers.menu.length + takers.dialog.length > 0;
}

function offerToFloating(event: KeyboardEvent): void {
  const holder = takers.menu[0] ?? takers.dialog[0];
  if (!holder || event.isComposing || isInOpenList(event.target)) return;
  if (holder(event)) end(event);
}

function offerToScreens(event: KeyboardEvent): void {
  if (event.key === 'Tab') walking = true;
  if (event.defaultPrevented || event.isComposing || keysAreHeld() || UNOFFERED.has(event.key)) return;
  if (event.key === 'Escape' && leaveText(event.target)) return;
  if (controlKeeps(event)) return;
  if ([...takers.panel, ...takers.application].some((taker) => taker(event))) end(event);
}

/** The list of a select floats above everything and has the keys to itself. */
function isInOpenList(target: EventTarget | null): boolean {
  const select = target instanceof Element ? target.closest('select') : null;
  return select !== null && CSS.supports('selector(:open)') && select.matches(':open');
}

function end(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

const UNOFFERED = new Set(['Tab', 'Control', 'Meta', 'Shift', 'Alt', 'AltGraph']);
const MOVES = new Set(['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End']);
const LISTS = new Set([...MOVES, 'PageUp', 'PageDown']);
const EDITS = new Set([...MOVES, 'a', 'c', 'v', 'x', 'z', 'y', 'Backspace', 'Delete', 'Insert']);
const PRESSED_INPUTS = new Set(['button', 'checkbox', 'color', 'file', 'image', 'radio', 'reset', 'submit']);

/** True for a field in which a person types text. */
export function isTextEntry(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target instanceof HTMLInputElement) return target.type !== 'range' && !PRESSED_INPUTS.has(target.type);
  return target instanceof HTMLTextAreaElement || target.isContentEditable;
}

/** Whoever is done with typing gets the screen's keys back. Answers whether somebody was typing. */
function leaveText(target: EventTarget | null): boolean {
  if (!isTextEntry(target)) return false;
  if (target instanceof HTMLElement) target.blur();
  return true;
}

/**
 * True when the control that has the focus uses this key by itself. A button that was pressed with the mouse keeps the
 * focus, but a Space after it is meant for the application.
 */
function controlKeeps(event: KeyboardEvent): boolean {
  const { target, key } = event;
  if (!(target instanceof HTMLElement)) return false;
  if (isInOpenList(target)) return true;
  const command = event.ctrlKey || event.metaKey;
  if (isTextEntry(target)) {
    if (event.getModifierState('AltGraph')) return true;
    if (command) return isTextEditing(event);
    return !event.altKey && !/^F\d/.test(key);
  }
  if (command || event.altKey) return false;
  if (target instanceof HTMLSelectElement) return LISTS.has(key) || key === 'Enter' || key.length === 1;
  if (target instanceof HTMLInputElement && target.type === 'range') return LISTS.has(key);
  if (target instanceof HTMLInputElement && target.type === 'radio' && MOVES.has(key)) return true;
  return walking && (key === ' ' || key === 'Enter') && target.matches('button, input, summary, a[href]');
}

function isTextEditing(event: KeyboardEvent): boolean {
  return EDITS.has(event.key.length === 1 ? event.key.toLowerCase() : event.key);
}
