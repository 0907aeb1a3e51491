/**
 * The window is a program, not a browser: what the browser would do on its own with keys, wheels, files and links is
 * cancelled here, after everything in the page had its turn.
 */

const isEditable = (target: EventTarget | null): boolean => target instanceof HTMLElement
  && (target.isContentEditable || target instanceof HTMLTextAreaElement
    || (target instanceof HTMLInputElement && !['button', 'checkbox', 'color', 'file', 'radio', 'range', 'reset', 'submit'].includes(target.type)));

/** With Control held: select all, copy, cut, paste, undo, redo, and moving or deleting by words. */
const TEXT_EDITING: ReadonlySet<string> = new Set([
  'a', 'c', 'x', 'v', 'z', 'y', 'arrowleft', 'arrowright', 'arrowup', 'arrowdown', 'home', 'end', 'backspace', 'delete', 'insert',
]);

/** Whether the browser would take this key as one of its own shortcuts. */
function isBrowserShortcut(event: KeyboardEvent): boolean {
  const key = event.key.toLowerCase();
  // AltGr types characters on many keyboards.
  if (event.getModifierState('AltGraph')) return false;
  // A key without a Latin letter has the code of one, by which the browser copies and pastes.
  const editsText = TEXT_EDITING.has(key) || TEXT_EDITING.has(String.fromCharCode(event.keyCode).toLowerCase());
  if (event.ctrlKey || event.metaKey) return !(isEditable(event.target) && !event.altKey && editsText);
  // With Shift, Escape opens a list of the browser's processes.
  return event.altKey || (event.shiftKey && key === 'escape') || /^(f\d+|browser.*|launch.*)$/.test(key);
}

/**
 * Listens behind every other listener of the window, whenever that was added. Whoever stops an event on its way ends the
 * browser's part in it too.
 */
function inTheEnd<Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void): void {
  addEventListener(type, (event) => {
    removeEventListener(type, listener);
    addEventListener(type, listener, { passive: false });
    for (const stop of ['stopPropagation', 'stopImmediatePropagation'] as const) {
      event[stop] = () => {
        listener(event);
        Event.prototype[stop].call(event);
      };
    }
  }, { capture: true, passive: false });
}

interface Surroundings {
  /** Leaves the keys that open the developer tools to the browser. */
  devtools: boolean;
  openExternal: (url: string) => void;
  /** Pastes into the field that has the focus. */
  paste: () => void;
}

export function actLikeAProgram({ devtools, openExternal, paste }: Surroundings): void {
  inTheEnd('keydown', (event) => {
    const opensTools = devtools && (event.key === 'F12' || (event.ctrlKey && event.shiftKey && event.key.toLowerCase() === 'i'));
    if (!opensTools && isBrowserShortcut(event)) event.preventDefault();
  });
  // The back and forward buttons of a mouse; the middle one, which scrolls or pastes.
  inTheEnd('mouseup', (event) => { if (event.button > 2) event.preventDefault(); });
  inTheEnd('mousedown', (event) => { if (event.button === 1 && !isEditable(event.target)) event.preventDefault(); });
  inTheEnd('wheel', (event) => { if (event.ctrlKey) event.preventDefault(); });
  // The browser's menu offers passwords and developer tools. For text fields the program has one of its own.
  inTheEnd('contextmenu', (event) => event.preventDefault());
  const { execCommand } = Document.prototype;
  document.execCommand = (command, ...rest) => {
    if (command !== 'paste') return execCommand.call(document, command, ...rest);
    // No page may do this by itself.
    paste();
    return true;
  };
  // A file that nobody takes is refused. Dropped, it would be shown in place of the program.
  inTheEnd('dragover', (event) => {
    if (event.defaultPrevented || !event.dataTransfer) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });
  inTheEnd('drop', (event) => event.preventDefault());
  // The page never leaves its origin; links that lead out of it are the system browser's.
  navigation.addEventListener('navigate', (event) => {
    if (new URL(event.destination.url).origin !== location.origin) event.preventDefault();
  });
  window.open = (url = '') => {
    openExternal(new URL(url, location.href).href);
    return null;
  };
  inTheEnd('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null;
    if (event.defaultPrevented || !link?.href || link.origin === location.origin) return;
    event.preventDefault();
    openExternal(link.href);
  });
}
