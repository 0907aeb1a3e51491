import { createStore } from '../../../model/store/store';

/** What the keys of a US keyboard type without Shift, by their place (`KeyboardEvent.code`). */
const US_KEYS: ReadonlyMap<string, string> = new Map([
  ...Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ', (letter): [string, string] => [`Key${letter}`, letter]),
  ...Array.from('0123456789', (digit): [string, string] => [`Digit${digit}`, digit]),
  ['Backquote', '`'], ['Minus', '-'], ['Equal', '='], ['BracketLeft', '['], ['BracketRight', ']'], ['Backslash', '\\'],
  ['Semicolon', ';'], ['Quote', '\''], ['Comma', ','], ['Period', '.'], ['Slash', '/'],
]);

/**
 * Names the keys of a person's keyboard as chords do, so that each name has one key wherever it was bought. `typed` says what
 * each key types without Shift. A digit's key is that digit, also where it needs Shift to type it; any other is called what it
 * types. "+" is the key of "=", which zooms in, also where it types that without Shift. Keys that type what no chord has, such as
 * "ö", take the names left over, their place on a US keyboard first. A keyboard without Latin letters goes by place alone.
 */
export function nameKeys(typed: ReadonlyMap<string, string>): ReadonlyMap<string, string> {
  const isLatin = /^[a-z]$/i.test(typed.get('KeyA') ?? '');
  const names = new Map<string, string>();
  const free = new Set(US_KEYS.values());
  const call = (code: string, name: string | undefined) => {
    if (name !== undefined && !names.has(code) && free.delete(name)) names.set(code, name);
  };
  for (const [code, name] of US_KEYS) if (!isLatin || code.startsWith('Digit')) call(code, name);
  for (const code of US_KEYS.keys()) call(code, typed.get(code)?.toUpperCase());
  for (const code of US_KEYS.keys()) if (typed.get(code) === '+') call(code, '=');
  for (const [code, name] of US_KEYS) call(code, name);
  for (const code of US_KEYS.keys()) call(code, [...free][0]);
  return names;
}

/** What the keys print whose names are signs, by these names: "Ö" for ";" on a German keyboard. */
export function printedSigns(typed: ReadonlyMap<string, string>): ReadonlyMap<string, string> {
  const keys = [...nameKeys(typed)].filter(([code, name]) => typed.has(code) && /[^A-Z\d]/.test(name));
  // "ß" has no capital of one letter.
  return new Map(keys.map(([code, name]) => [name, typed.get(code)!.replace(/[^ß]/, (letter) => letter.toUpperCase())]));
}

interface Keyboard {
  getLayoutMap(): Promise<ReadonlyMap<string, string>>;
}

/** What the person's keys are called and print. `layout`: what that was made of. */
export const KEYBOARD = createStore({ layout: '', names: nameKeys(new Map()), signs: printedSigns(new Map()) });

/** What a person finds printed on the key of that name. */
export const printedOn = (name: string): string => KEYBOARD.get().signs.get(name) ?? name;

/** The person may change keyboards at any time. Asked for before each chord, the answer is there when its last key is pressed. */
async function askForNames(): Promise<void> {
  const { keyboard } = navigator as { keyboard?: Keyboard };
  const typed = await keyboard?.getLayoutMap().catch(() => undefined);
  const layout = typed && [...typed].join();
  if (layout && layout !== KEYBOARD.get().layout) KEYBOARD.set({ layout, names: nameKeys(typed), signs: printedSigns(typed) });
}

/** Keeps up with the keyboard for as long as the editor is shown; the answer ends that. */
export function followKeyboard(): () => void {
  const ask = () => void askForNames();
  const listening = new AbortController();
  for (const event of ['focus', 'keydown', 'keyup'] as const) window.addEventListener(event, ask, { capture: true, signal: listening.signal });
  ask();
  return () => listening.abort();
}

/** The name of the key that was pressed, whatever Shift or Alt make of it. */
export function nameOfKey({ code, key }: Pick<KeyboardEvent, 'code' | 'key'>): string {
  if (/^[a-z]$/i.test(key)) return key.toUpperCase();
  // The one beside the digits zooms in as well.
  if (code === 'NumpadAdd') return '=';
  return KEYBOARD.get().names.get(code) ?? (key === ' ' ? 'Space' : key.length === 1 ? key.toUpperCase() : key);
}
