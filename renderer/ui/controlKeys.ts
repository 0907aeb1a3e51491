/** What keys are called, and which ones a control uses by itself. */
import { hasSteps } from './typingSteps';

const PRESSED_INPUTS = new Set(['button', 'checkbox', 'color', 'file', 'image', 'radio', 'reset', 'submit']);

/** What controls use without Ctrl or Alt: the keys of the first line that fits. */
const USED: readonly (readonly [control: string, keys: RegExp])[] = [
  ['select', /^(.|Enter|Home|End|(Arrow|Page).+)$/],
  ['input[type="range"]', /^(Home|End|(Arrow|Page).+)$/],
  ['input[type="radio"]', /^( |Enter|Home|End|Arrow.+)$/],
  // Arrow keys have chosen it already: Enter is left for what the choice is about.
  ['[role="radio"]', /^ $/],
  ['button, input, summary, a[href]', /^( |Enter)$/],
];

/** What edits a text with Ctrl, besides undo and redo. */
const EDITS = /^([acvx]|Backspace|Delete|Insert|Home|End|Arrow.+)$/;

/** Whether a key opens the menu of what has the focus. Many keyboards lack the one for it. */
export const isMenuKey = ({ key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>): boolean => key === 'ContextMenu' || (key === 'F10' && shiftKey);

/** Whether a letter leads to what has this name. */
export const beginsWith = (name = '', letter: string): boolean => name.charAt(0).localeCompare(letter, undefined, { sensitivity: 'base' }) === 0;

/** What a key is called in commands: its letter in lower case, by its place where the keyboard has no Latin ones, or its name. */
export function commandKey({ key, code }: KeyboardEvent): string {
  if (key.length > 1) return key;
  return (/^(?!\p{Script=Latin})\p{L}$/u.test(key) ? code.replace('Key', '') : key).toLowerCase();
}

/** True for a field in which a person types text. */
export function isTextEntry(target: EventTarget | null): target is HTMLElement {
  if (!(target instanceof HTMLElement)) return false;
  if (target instanceof HTMLInputElement) return target.type !== 'range' && !PRESSED_INPUTS.has(target.type);
  return target instanceof HTMLTextAreaElement || target.isContentEditable;
}

/** One that Enter ends. Whoever searches may go on typing. */
export const isLineOfText = (field: HTMLElement): boolean => field instanceof HTMLInputElement && field.type === 'text';

/** The list of a select floats above everything and has the keys to itself. */
export function isInOpenList(target: EventTarget | null): boolean {
  const select = target instanceof Element ? target.closest('select') : null;
  return select !== null && CSS.supports('selector(:open)') && select.matches(':open');
}

/** True when the control that has the focus uses this key by itself. */
export function controlKeeps(event: KeyboardEvent): boolean {
  const { target, key, altKey } = event;
  const isCommand = event.ctrlKey || event.metaKey;
  if (isTextEntry(target)) {
    if (event.getModifierState('AltGraph')) return true;
    if (!isCommand) return !altKey && !/^F\d/.test(key);
    return /^[zy]$/.test(commandKey(event)) ? hasSteps(target) : EDITS.test(commandKey(event));
  }
  if (isCommand || altKey) return false;
  return target instanceof HTMLElement && USED.find(([control]) => target.matches(control))?.[1].test(key) === true;
}
