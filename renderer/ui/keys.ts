/**
 * One road for keys. Every key press is offered in a fixed order: the open menu, the topmost dialog, the focused
 * control, the panel, the application. The first that takes it ends its way. While a menu or a dialog is open, nothing
 * below it hears a key. A control that was used with the mouse comes last, unless somebody types in it.
 */
import { useEffect, useEffectEvent } from 'react';
import { controlKeeps, isInOpenList, isLineOfText, isTextEntry, selectKeeps } from './controlKeys';
import { enterTyped } from './useEnterFirst';

export type KeyLayer = 'menu' | 'dialog' | 'panel' | 'application';

/** Answers true when it took the key, whose usual effect is then suppressed, and "again" where that goes on while the key is held. */
export type KeyTaker = (event: KeyboardEvent) => boolean | 'again';

/** The latest taker of a layer comes first. */
const takers: Record<KeyLayer, KeyTaker[]> = { menu: [], dialog: [], panel: [], application: [] };

let listening = false;

/** Whether a key brought the focus to where it is: false from a press of the mouse until Tab moves on. */
let walked = true;

/** Whether somebody works by keyboard where the focus is. Unlike `:focus-visible`, a press of a key after the mouse doesn't count. */
export const isWalking = (): boolean => walked;

/** While the mouse holds a control, its keys are the control's: Escape drops the movement. */
let isPressed = false;

/** The field in which somebody has typed since they came to it. */
let typedIn: EventTarget | null = null;

/** Milliseconds without a key after which somebody has seen where they are. */
const PAUSE = 1000;

/** When somebody last typed into a text that they haven't left since. */
let typedAt = -Infinity;

/** The screens had this one before the control that has the focus. */
let offered: KeyboardEvent | undefined;

/**
 * The letter, sign, Space or Delete that a screen took last, also with Ctrl. Held down it does no more: it would stop at once what it
 * began, put the same clip in once more, be typed into the field that it opened, or delete what is selected next. Arrows repeat, and
 * what a screen wants again, such as undo.
 */
let done: string | undefined;

/**
 * What had the focus when the last key was pressed. Enter is meant for that alone, however long it is held, and not for the button that
 * gets the focus back from a dialog which it ends: that would open again.
 */
let pressedOn: EventTarget | null = null;

function listenForKeys(): void {
  if (listening) return;
  listening = true;
  window.addEventListener('keydown', offerFirst, { capture: true });
  // On the document: whoever cancels on the window what the browser would do with the rest comes after everyone.
  document.addEventListener('keydown', offerAfterControl);
  // Buttons are pressed by this one, which comes to whatever has the focus by now.
  window.addEventListener('keypress', (event) => { if (event.key === 'Enter' && event.target !== pressedOn) end(event); }, { capture: true });
  window.addEventListener('pointerdown', () => { [walked, isPressed, typedAt] = [false, true, -Infinity]; }, { capture: true });
  for (const release of ['pointerup', 'pointercancel']) window.addEventListener(release, () => { isPressed = false; }, { capture: true });
  window.addEventListener('input', ({ target, timeStamp }) => {
    typedIn = target;
    if (isTextEntry(target)) typedAt = timeStamp;
  }, { capture: true });
  // The window comes forward with the same control, which hears of it at once.
  window.addEventListener('focus', () => {
    isReturning = true;
    setTimeout(() => { isReturning = false; });
  });
  window.addEventListener('focusin', ({ target }) => { if (target !== typedIn) typedIn = null; }, { capture: true });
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

/** Leads a person who works by keyboard to a control, which then has its keys. */
export function walkTo(control: HTMLElement | null | undefined): void {
  walked = true;
  control?.focus();
}

/**
 * While the focus is given back, by what has closed or as the window comes forward: whoever selects what gets it leaves what is
 * selected by now.
 */
let isReturning = false;

export const isFocusReturning = (): boolean => isReturning;

/**
 * Remembers who has the focus, and answers what gives it back. Whoever was pressed with the mouse before is then still
 * without keys, though Tab was used meanwhile.
 */
export function keepFocus(): () => void {
  const { activeElement } = document;
  // An option goes with its list.
  const before = activeElement?.closest('select') ?? activeElement;
  const wasWalked = walked;
  return () => {
    walked &&= wasWalked;
    isReturning = true;
    // A ring would promise keys.
    if (before instanceof HTMLElement) before.focus({ preventScroll: true, focusVisible: walked });
    isReturning = false;
  };
}

/** True while a menu or a dialog holds the keys. */
export function keysAreHeld(): boolean {
  return takers.menu.length + takers.dialog.length > 0;
}

/** Before any control: what floats has the keys, and whoever was used with the mouse lets go of those that a screen takes. */
function offerFirst(event: KeyboardEvent): void {
  if (event.key === 'Tab') [walked, typedAt] = [true, -Infinity];
  if (!event.repeat) [done, pressedOn] = [undefined, event.target];
  if (event.code === done || (PRESSES.has(event.key) && event.target !== pressedOn) || isAstray(event)) {
    end(event);
    return;
  }
  const { target } = event;
  if (event.isComposing || isInOpenList(target)) return;
  const holder = takers.menu[0] ?? takers.dialog[0];
  if (holder) {
    if (holder(event)) end(event);
    return;
  }
  if (walked || isPressed || UNOFFERED.has(event.key) || isTextEntry(target) || !(target instanceof HTMLElement)) return;
  offered = event;
  if (offerToScreens(event)) target.blur();
  // Letters would choose something else in a list that was closed long ago.
  else if (target instanceof HTMLSelectElement && selectKeeps(event) && takers.application.length > 0) event.preventDefault();
}

/**
 * Whether somebody types on though their text has gone, or a question has come above it. They don't mean what these keys do there:
 * cut the film, or answer.
 */
function isAstray({ key, ctrlKey, metaKey, altKey, timeStamp }: KeyboardEvent): boolean {
  if (UNOFFERED.has(key)) return false;
  const isInText = isTextEntry(document.activeElement);
  const isTyped = !(ctrlKey || metaKey || altKey) && (key.length === 1 || ERASES.has(key) || (key === 'Enter' && !isInText));
  typedAt = isTyped && timeStamp - typedAt < PAUSE ? timeStamp : -Infinity;
  return typedAt > -Infinity && !isInText;
}

function offerAfterControl(event: KeyboardEvent): void {
  if (event === offered || event.defaultPrevented || event.isComposing || keysAreHeld() || UNOFFERED.has(event.key)) return;
  if ((event.key === 'Escape' || (event.key === 'Enter' && isLineOfText(event.target))) && leaveText(event.target)) return;
  if (controlKeeps(event, isUntyped(event.target))) return;
  enterTyped();
  offerToScreens(event);
}

function offerToScreens(event: KeyboardEvent): boolean {
  let taken: ReturnType<KeyTaker> = false;
  for (const taker of [...takers.panel, ...takers.application]) taken ||= taker(event);
  if (taken) end(event);
  if (taken === true && (event.key.length === 1 || ERASES.has(event.key))) done = event.code;
  return taken !== false;
}

function end(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

const UNOFFERED = new Set(['Tab', 'Control', 'Meta', 'Shift', 'Alt', 'AltGraph']);
const PRESSES = new Set(['Enter', ' ', 'Escape']);
const ERASES = new Set(['Backspace', 'Delete']);

/**
 * Whether nobody has typed in a field since they came to it or, in one for a number, since that was entered: what was done last is
 * an edit of the film, not of the field's text.
 */
const isUntyped = (target: EventTarget | null): boolean =>
  (target instanceof HTMLElement && target.role === 'spinbutton' ? !target.hasAttribute('data-typing') : target !== typedIn);

/** Whoever is done with typing gets the screen's keys back. Answers whether somebody was typing. */
function leaveText(target: EventTarget | null): boolean {
  if (!isTextEntry(target)) return false;
  if (target instanceof HTMLElement) target.blur();
  return true;
}
