/**
 * One road for keys. Every key press is offered in a fixed order: what the mouse drags, the open menu, the topmost dialog,
 * the focused control, the panel, the application. The first that takes it ends its way. While a menu or a dialog is open,
 * nothing below it hears a key. A control that was used with the mouse comes last, unless somebody types in it.
 */
import { useEffect, useEffectEvent } from 'react';
import { controlKeeps, isInOpenList, isLineOfText, isTextEntry } from './controlKeys';
import { isWalking } from './focus';
import { enterTyped } from './useEnterFirst';

export type KeyLayer = 'drag' | 'menu' | 'dialog' | 'panel' | 'application';

/** Answers true when it took the key, whose usual effect is then suppressed, and "again" where that goes on while the key is held. */
export type KeyTaker = (event: KeyboardEvent) => boolean | 'again';

/** The latest taker of a layer comes first. */
const takers: Record<KeyLayer, KeyTaker[]> = { drag: [], menu: [], dialog: [], panel: [], application: [] };

/** Adds a taker and answers the function that removes it. */
export function takeKeys(layer: KeyLayer, taker: KeyTaker): () => void {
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

const MODIFIERS = new Set(['Control', 'Meta', 'Shift', 'Alt', 'AltGraph']);

/** Keys that press what has the focus, or close it. */
const PRESSES = new Set(['Enter', ' ', 'Escape']);

/** Letters, signs, Space, and what deletes. */
const writes = (key: string): boolean => key.length === 1 || key === 'Backspace' || key === 'Delete';

const isCommand = ({ ctrlKey, metaKey, altKey }: KeyboardEvent): boolean => ctrlKey || metaKey || altKey;

/**
 * Whether a key was hit by chance if the mouse changes something meanwhile: nobody deletes a clip then. Escape drops the movement, and
 * faders are moved while a film plays.
 */
export const isBesideHand = (event: KeyboardEvent): boolean =>
  !isCommand(event) && event.key !== ' ' && event.key !== 'Escape' && !isTextEntry(event.target);

/** Whether the mouse holds a slider or a number. */
const isValueHeld = (): boolean => document.querySelector('input:active') !== null;

/** The key that was pressed last: what had the focus then, and whether a screen has done what it is for. */
let pressed: { on: EventTarget | null; isDone: boolean } = { on: null, isDone: false };

/**
 * Whether a key has had its effect, however long it is held. Once more, a screen would stop at once what it began, put the same clip
 * in again, or delete what is selected next; and the button that gets the focus back from a dialog would open that again.
 */
const isSpent = ({ key, target }: KeyboardEvent): boolean => pressed.isDone || (PRESSES.has(key) && target !== pressed.on);

/** Milliseconds without a key after which somebody has seen where they are. */
const PAUSE = 1000;

/** When somebody last typed; -Infinity once they did something else. */
let typedAt = -Infinity;

/** Whether somebody goes on typing, also where their text has gone. Enter ends that only as long as it is there. */
const typesOn = (event: KeyboardEvent): boolean => event.timeStamp - typedAt < PAUSE && !isCommand(event)
  && (writes(event.key) || (event.key === 'Enter' && !isTextEntry(event.target)));

/** Whether a button of the mouse is down. Once something was dropped, the browser takes it to be until the mouse moves. */
let isPressing = false;

/**
 * Whether the focused control comes last: it was used with the mouse. While that still holds it, the keys are the control's, as Escape
 * drops the movement, and those of a text always are.
 */
const comesLast = (target: EventTarget | null): target is HTMLElement =>
  !isWalking() && !isTextEntry(target) && target instanceof HTMLElement && !(isPressing && target.matches(':active'));

/** Whether somebody has pressed a key since the last press of the mouse. */
let isKeyLast = false;
export const wasByKey = (): boolean => isKeyLast;

/** The key that the screens get if the control lets it pass. */
let controlFirst: KeyboardEvent | undefined;

/** Hears a key before the control that has the focus. */
function offerBefore(event: KeyboardEvent): void {
  const { key, target, timeStamp } = event;
  if (MODIFIERS.has(key)) return;
  isKeyLast = true;
  if (!event.repeat) pressed = { on: target, isDone: false };
  typedAt = typesOn(event) ? timeStamp : -Infinity;
  // Whoever types on though their text has gone, or a question has come above it, doesn't mean to cut the film, or to answer.
  const isAstray = typedAt === timeStamp && !isTextEntry(target);
  const holder = takers.menu[0] ?? takers.dialog[0];
  if (isSpent(event) || isAstray || (isBesideHand(event) && isValueHeld()) || takers.drag.some((taker) => taker(event))) end(event);
  else if (event.isComposing || isInOpenList(target)) return;
  else if (holder) {
    if (holder(event)) end(event);
  } else if (comesLast(target)) {
    if (offerToScreens(event)) target.blur();
    // Letters would choose something else in a list that was closed long ago.
    else if (target.matches('select') && takers.application.length > 0 && controlKeeps(event)) event.preventDefault();
  } else if (key !== 'Tab') controlFirst = event;
}

/** Hears what the control let pass. */
function offerAfter(event: KeyboardEvent): void {
  if (event !== controlFirst || event.defaultPrevented) return;
  const { key, target } = event;
  if (isTextEntry(target) && (key === 'Escape' || (key === 'Enter' && isLineOfText(target)))) target.blur();
  else if (!controlKeeps(event)) offerToScreens(event);
}

/** Answers whether one took it. */
function offerToScreens(event: KeyboardEvent): boolean {
  enterTyped();
  let taken: ReturnType<KeyTaker> = false;
  for (const taker of [...takers.panel, ...takers.application]) taken ||= taker(event);
  if (taken) end(event);
  pressed.isDone = taken === true && writes(event.key);
  return taken !== false;
}

function end(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

if (typeof document !== 'undefined') {
  window.addEventListener('keydown', offerBefore, { capture: true });
  // On the document: whoever cancels on the window what the browser would do with the rest comes after everyone.
  document.addEventListener('keydown', offerAfter);
  // Enter presses a button by this one, which comes to whatever has the focus by now.
  window.addEventListener('keypress', (event) => { if (isSpent(event)) end(event); }, { capture: true });
  window.addEventListener('input', ({ target, timeStamp }) => { if (isTextEntry(target)) typedAt = timeStamp; }, { capture: true });
  window.addEventListener('pointerdown', () => {
    typedAt = -Infinity;
    isKeyLast = false;
    isPressing = true;
  }, { capture: true });
  // What is carried to be dropped ends with the second, as soon as it is on its way.
  for (const type of ['pointerup', 'pointercancel']) window.addEventListener(type, () => { isPressing = false; }, { capture: true });
}
