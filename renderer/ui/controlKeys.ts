/** What keys are called, and which ones a control uses by itself. */

const MOVES = new Set(['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End']);
const LISTS = new Set([...MOVES, 'PageUp', 'PageDown']);
const EDITS = new Set([...MOVES, 'a', 'c', 'v', 'x', 'z', 'y', 'Backspace', 'Delete', 'Insert']);
/** With Ctrl they take back what was done, and do it again. */
const STEPS = new Set(['z', 'y']);
const PRESSED_INPUTS = new Set(['button', 'checkbox', 'color', 'file', 'image', 'radio', 'reset', 'submit']);

/** Whether a key opens the menu of what has the focus. Many keyboards lack the one for it. */
export const isMenuKey = ({ key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>): boolean => key === 'ContextMenu' || (key === 'F10' && shiftKey);

/** What a key is called in commands: its letter in lower case, by its place where the keyboard has no Latin ones, or its name. */
export function commandKey({ key, code }: KeyboardEvent): string {
  if (key.length > 1) return key;
  return (/^(?!\p{Script=Latin})\p{L}$/u.test(key) ? code.replace('Key', '') : key).toLowerCase();
}

/** True for a field in which a person types text. */
export function isTextEntry(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target instanceof HTMLInputElement) return target.type !== 'range' && !PRESSED_INPUTS.has(target.type);
  return target instanceof HTMLTextAreaElement || target.isContentEditable;
}

/** One that Enter ends. Whoever searches may go on typing, and numbers decide by themselves. */
export const isLineOfText = (target: EventTarget | null): boolean => target instanceof HTMLInputElement && target.type === 'text' && target.role !== 'spinbutton';

/** The list of a select floats above everything and has the keys to itself. */
export function isInOpenList(target: EventTarget | null): boolean {
  const select = target instanceof Element ? target.closest('select') : null;
  return select !== null && CSS.supports('selector(:open)') && select.matches(':open');
}

/** True when the control that has the focus uses this key by itself. `isUntyped`: nobody has typed in it since they came to it. */
export function controlKeeps(event: KeyboardEvent, isUntyped: boolean): boolean {
  const { target, key } = event;
  if (!(target instanceof HTMLElement)) return false;
  if (isInOpenList(target)) return true;
  const command = event.ctrlKey || event.metaKey;
  if (isTextEntry(target)) {
    if (event.getModifierState('AltGraph')) return true;
    if (command) return isTextEditing(event) && !(isUntyped && STEPS.has(commandKey(event)));
    return !event.altKey && !/^F\d/.test(key);
  }
  if (command || event.altKey) return false;
  // A value in the hand has them all, but Space: faders are moved while one plays. Nobody deletes a clip while they change it.
  if (key !== ' ' && document.querySelector('input:active')) return true;
  if (target instanceof HTMLSelectElement) return selectKeeps(event);
  if (target instanceof HTMLInputElement && target.type === 'range') return LISTS.has(key);
  if (target instanceof HTMLInputElement && target.type === 'radio' && MOVES.has(key)) return true;
  return (key === ' ' || key === 'Enter') && target.matches('button, input, summary, a[href]');
}

export const selectKeeps = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  !(ctrlKey || metaKey || altKey) && (LISTS.has(key) || key === 'Enter' || key.length === 1);

const isTextEditing = (event: KeyboardEvent): boolean => EDITS.has(commandKey(event));
