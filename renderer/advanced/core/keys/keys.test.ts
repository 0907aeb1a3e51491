/*
 * Checks the path from a key press to a command: chords are brought to one spelling, keys are
 * named from what a keyboard types, and a layout is asked for the command in a scope. The keyboard
 * tables share one index, so a place in a string of `KEYBOARDS` belongs to the same place in
 * `CODES` and `US`. The layout tests start from `DEFAULT_KEYBOARD_LAYOUT` again and again, so
 * rebinding must leave it as it was.
 */
import { expect, test } from 'vitest';
import { normalizeKeys, shortcutLabel } from './chords';
import { nameKeys, nameOfKey, printedSigns } from './keyNames';
import {
  chordOf, commandForKeys, DEFAULT_KEYBOARD_LAYOUT, defaultBindings, findShortcutConflicts, parseKeyboardLayout, rebindCommand, serializeKeyboardLayout,
  unbindCommand,
} from './keyboardLayout';

// Modifiers come out once each, in the order Ctrl, Alt, Shift, whatever order they were written
// in. "Meta" is read as Ctrl, while "cmd" stays Meta. Of two plain keys the last one counts, and
// since "+" parts the keys, "Ctrl++" has no key left but Ctrl.
test.each([
  ['shift + CTRL+a', 'Ctrl+Shift+A'], ['Control+Option+x', 'Ctrl+Alt+X'], ['Alt+Shift+ArrowLeft', 'Alt+Shift+ArrowLeft'], ['Meta+k', 'Ctrl+K'],
  ['cmd+K', 'Meta+K'], ['a+B', 'B'], ['', ''], ['Ctrl+Control', 'Ctrl'], ['Ctrl++', 'Ctrl'],
])('%j is the chord %j', (text, chord) => expect(normalizeKeys(text)).toBe(chord));

test('menus show arrows as arrows', () => {
  expect([shortcutLabel('cmd+Shift+ArrowLeft'), shortcutLabel(undefined)]).toEqual(['⌘+Shift+←', '']);
});

/** What the keys type without Shift, from the one above Tab to the one left of the right Shift key. */
const CODES = [
  'Backquote', ...Array.from('1234567890', (digit) => `Digit${digit}`), 'Minus', 'Equal',
  ...Array.from('QWERTYUIOP', (letter) => `Key${letter}`), 'BracketLeft', 'BracketRight', 'Backslash',
  ...Array.from('ASDFGHJKL', (letter) => `Key${letter}`), 'Semicolon', 'Quote', ...Array.from('ZXCVBNM', (letter) => `Key${letter}`), 'Comma', 'Period', 'Slash',
];
/**
 * The names expected for `CODES`, place by place, with letters as capitals. Each string of
 * `KEYBOARDS` needs the same 47 characters, or the keys after a gap are tested against the wrong
 * code.
 */
const US = '`1234567890-=QWERTYUIOP[]\\ASDFGHJKL;\'ZXCVBNM,./';
const KEYBOARDS = {
  us: '`1234567890-=qwertyuiop[]\\asdfghjkl;\'zxcvbnm,./',
  de: '^1234567890ß´qwertzuiopü+#asdfghjklöäyxcvbnm,.-',
  fr: '²&é"\'(-è_çà)=azertyuiop^$*qsdfghjklmùwxcvbn,;:!',
  ru: 'ё1234567890-=йцукенгшщзхъ\\фывапролджэячсмитьбю.',
  es: 'º1234567890\'¡qwertyuiop`+çasdfghjklñ´zxcvbnm,.-',
};

test.each(Object.entries(KEYBOARDS))('on a keyboard %s, each key of a chord is one key, and letters are where they are printed', (name, typed) => {
  const names = nameKeys(new Map(CODES.map((code, index) => [code, typed[index]!])));
  // Sorting leaves the places out: it shows that the 47 names are those of the US keys, each given
  // once, so no two keys share a chord.
  expect(CODES.map((code) => names.get(code)).sort().join('')).toBe(Array.from(US).sort().join(''));
  // Only a to z must follow the print: the German KeyY types "z" and has to be called "Z". Letters
  // such as "ö" or "ф" don't match and may take any free name.
  const printed = CODES.filter((code, index) => /[a-z]/.test(typed[index]!) && names.get(code) !== typed[index]!.toUpperCase());
  expect(printed).toEqual([]);
  // "+" can't name a key inside a chord, so its key is called "=". On the German keyboard that is
  // BracketRight, at index 24.
  if (typed.includes('+')) expect(names.get(CODES[typed.indexOf('+')]!)).toBe('=');
  if (name === 'us' || name === 'ru') expect(CODES.map((code) => names.get(code)).join('')).toBe(US);
});

test('the number pad zooms in with its "+", as it zooms out with its "-"', () => {
  const command = (code: string, key: string) => commandForKeys(DEFAULT_KEYBOARD_LAYOUT, nameOfKey({ code, key }));
  expect([command('NumpadAdd', '+'), command('NumpadSubtract', '-')]).toEqual(['sequence.zoomIn', 'sequence.zoomOut']);
});

// Signs are looked up by their US name and shown as printed. In German, "=" gives "+", because
// that key has taken the name, and "]" is left to the key of "ß".
test.each([['us', ';[]\\=-/`'], ['de', 'ÖÜß#+-´^'], ['fr', ';^$*=)!²'], ['ru', 'ЖХЪ\\=-.Ё']] as const)('on a keyboard %s, the keys of ;[]\\=-/` are shown as %s', (name, shown) => {
  const signs = printedSigns(new Map(CODES.map((code, index) => [code, KEYBOARDS[name][index]!])));
  expect(Array.from(';[]\\=-/`', (sign) => signs.get(sign)).join('')).toBe(shown);
});

test('every default chord stands for one command in its scope', () => {
  // The count is exact, so a default chord that is added or dropped has to be counted here too.
  expect([defaultBindings().length, findShortcutConflicts(DEFAULT_KEYBOARD_LAYOUT)]).toEqual([155, []]);
  const command = (chord: string, scope?: string) => commandForKeys(DEFAULT_KEYBOARD_LAYOUT, chord, scope);
  // The same chord may differ by scope, as Ctrl+L does in the source monitor. A chord that nothing
  // is bound to gives undefined.
  expect([command('t', 'timeline'), command('T', 'project'), command('Ctrl+L'), command('Ctrl+L', 'source-monitor'), command('Meta+S'), command('F12')])
    .toEqual(['sequence.trimEdit', 'tool.type', 'clip.link', 'playback.loop', 'file.save', undefined]);
});

test('a command takes another chord in one scope, and the earlier command keeps a shared one', () => {
  const bound = rebindCommand(DEFAULT_KEYBOARD_LAYOUT, 'clip.nest', 'shift+ctrl+k', 'timeline');
  // The chord is found though it was bound in another spelling. Without a scope the timeline's
  // binding doesn't count, and the default command answers.
  expect([commandForKeys(bound, 'Ctrl+Shift+K', 'timeline'), commandForKeys(bound, 'Ctrl+Shift+K')]).toEqual(['clip.nest', 'sequence.addEditToAllTracks']);
  const shared = rebindCommand(DEFAULT_KEYBOARD_LAYOUT, 'clip.nest', 'Ctrl+K');
  expect([commandForKeys(shared, 'Ctrl+K'), findShortcutConflicts(shared)])
    .toEqual(['sequence.addEdit', [{ keys: 'Ctrl+K', commandIds: ['sequence.addEdit', 'clip.nest'], scope: 'application' }]]);
  // The command that loses a shared chord shows none, since pressing it would run the other one.
  expect([chordOf(shared, 'sequence.addEdit'), chordOf(shared, 'clip.nest')], 'menus show the keys that work').toEqual(['Ctrl+K', '']);
  // Unbinding uncovers the command that the timeline's binding had hidden.
  expect([shared.builtIn, commandForKeys(unbindCommand(bound, 'clip.nest'), 'Ctrl+Shift+K', 'timeline')]).toEqual([false, 'sequence.addEditToAllTracks']);
});

test('Backspace deletes as Delete does, until somebody gives it another command', () => {
  const commands = ['Backspace', 'Shift+Backspace'].map((chord) => commandForKeys(DEFAULT_KEYBOARD_LAYOUT, chord, 'timeline'));
  expect(commands).toEqual(['edit.clear', 'edit.rippleDelete']);
  // A binding of its own replaces the default meaning of Backspace.
  expect(commandForKeys(rebindCommand(DEFAULT_KEYBOARD_LAYOUT, 'sequence.closeGap', 'Backspace'), 'Backspace')).toBe('sequence.closeGap');
});

test('a layout file keeps what other versions added; what is no layout is refused', () => {
  const text = serializeKeyboardLayout({ ...DEFAULT_KEYBOARD_LAYOUT, colour: 'red' } as typeof DEFAULT_KEYBOARD_LAYOUT);
  // A layout that was read is never built in, even when the text was written from the default one.
  expect(parseKeyboardLayout(text)).toEqual({ ...DEFAULT_KEYBOARD_LAYOUT, colour: 'red', builtIn: false });
  // In turn: no bindings, no object, bindings that are no list, an empty binding, a name that is
  // no text, a binding without keys, and text that can't be parsed.
  for (const wrong of ['{}', 'null', '{"bindings":{}}', '{"bindings":[null]}', '{"name":5,"bindings":[]}', '{"bindings":[{"commandId":"edit.undo"}]}', 'no JSON']) {
    expect(() => parseKeyboardLayout(wrong)).toThrow('Not a Movri Video Editor keyboard layout');
  }
});
