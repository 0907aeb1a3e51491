/**
 * Undo in a text field takes back a word, or what was typed without a pause. By itself the browser takes back all of it, and in
 * text areas whose words React keeps, single letters.
 */

/** Milliseconds without a key after which the next one begins a step. */
const PAUSE = 1000;

let last = { at: 0, kind: '', isSpace: false };

/** The field in which somebody has typed since they came to it. */
let typedIn: EventTarget | null = null;

/**
 * Whether there is typing to take back in a field. Before that, and in one for a number once it was entered, what was done last is an
 * edit of the film.
 */
export const hasSteps = (field: HTMLElement): boolean => (field.role === 'spinbutton' ? field.hasAttribute('data-typing') : field === typedIn);

/** All that was typed is taken back: what was done before it is an edit of the film. */
export function endSteps(): void {
  typedIn = null;
}

function begin({ target, timeStamp: at, inputType: kind, data, isComposing }: InputEvent): void {
  if (isComposing || !(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return;
  const isSpace = kind === 'insertLineBreak' || data === ' ';
  const isNew = at - last.at > PAUSE || kind !== last.kind || (isSpace && !last.isSpace);
  last = { at, kind, isSpace };
  const { selectionStart, selectionEnd, selectionDirection } = target;
  // The browser ends a step when the selection is set, also to what it was. Fields for numbers have none.
  if (isNew && selectionStart !== null) target.setSelectionRange(selectionStart, selectionEnd, selectionDirection ?? undefined);
}

/** React repeats the words as the area's first ones: that change of the page would end the browser's step at every letter. */
function keepFirstWords({ target }: FocusEvent): void {
  if (!(target instanceof HTMLTextAreaElement) || Object.hasOwn(target, 'defaultValue')) return;
  Object.defineProperty(target, 'defaultValue', { get: () => target.value, set() { /* Follows the words. */ } });
}

if (typeof document !== 'undefined') {
  document.addEventListener('beforeinput', begin);
  document.addEventListener('input', ({ target }) => { typedIn = target; }, { capture: true });
  // The window comes forward with the same field.
  document.addEventListener('focusin', ({ target }) => { if (target !== typedIn) typedIn = null; });
  document.addEventListener('focusin', keepFirstWords);
}
