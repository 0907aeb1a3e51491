import { t } from '../../../../packages/app-core/i18n/translator';
import type { KeyBinding, KeyboardLayout } from '../../../../src/core/project/keyboardLayout';
import { isKeyboardLayout } from '../../../../src/core/project/keyboardLayout';
import { COMMANDS } from '../commands/catalogue/catalogue';
import { normalizeKeys } from './chords';

export type { KeyBinding, KeyboardLayout };

export interface ShortcutConflict {
  keys: string;
  /** In the order of their bindings: the first one is in force. */
  commandIds: string[];
  scope: string;
}

/** What holds in the whole application; every other scope is a panel's id. */
export const APPLICATION = 'application';

const scopeOf = ({ scope = APPLICATION }: KeyBinding): string => scope;
const inScope = (scope: string | undefined): Pick<KeyBinding, 'scope'> => (scope === undefined || scope === APPLICATION ? {} : { scope });

export const defaultBindings = (): KeyBinding[] => [
  ...COMMANDS.flatMap(({ id, shortcut, shortcutScope }) => (
    shortcut ? [{ commandId: id, keys: normalizeKeys(shortcut), ...inScope(shortcutScope) }] : []
  )),
  { commandId: 'playback.loop', keys: 'Ctrl+L', scope: 'source-monitor' },
];

export const DEFAULT_KEYBOARD_LAYOUT: KeyboardLayout =
  { id: 'corvel-default', name: t('Movri Video Editor default'), builtIn: true, bindings: defaultBindings() };
export const CLASSIC_KEYBOARD_LAYOUT: KeyboardLayout =
  { id: 'classic-editing', name: t('Classic editing layout'), builtIn: true, bindings: defaultBindings() };

/** The command of a chord: that of the focused panel, else that of the application. Backspace is Delete, unless it has one of its own. */
export function commandForKeys(layout: KeyboardLayout, chord: string, scope = APPLICATION): string | undefined {
  const keys = normalizeKeys(chord);
  const bound = layout.bindings.filter((binding) => normalizeKeys(binding.keys) === keys);
  const [found] = [scope, APPLICATION].flatMap((wanted) => bound.find((binding) => scopeOf(binding) === wanted) ?? []);
  return !found && keys.endsWith('Backspace') ? commandForKeys(layout, keys.replace('Backspace', 'Delete'), scope) : found?.commandId;
}

/** A command's chord: the one that holds everywhere, else the first of a panel. Empty: it has none, or an earlier command has it. */
export function chordOf({ bindings }: KeyboardLayout, commandId: string): string {
  const isFirst = (binding: KeyBinding) => binding === bindings.find((other) => other.keys === binding.keys && scopeOf(other) === scopeOf(binding));
  const own = bindings.filter((binding) => binding.commandId === commandId && isFirst(binding));
  return (own.find((binding) => scopeOf(binding) === APPLICATION) ?? own[0])?.keys ?? '';
}

/** Chords that stand for several commands within one scope. */
export function findShortcutConflicts({ bindings }: KeyboardLayout): ShortcutConflict[] {
  const groups = new Map<string, KeyBinding[]>();
  for (const binding of bindings) {
    const chord = `${scopeOf(binding)} ${normalizeKeys(binding.keys)}`;
    groups.set(chord, [...groups.get(chord) ?? [], binding]);
  }
  return [...groups.values()].filter((group) => group.length > 1).map((group) => (
    { keys: normalizeKeys(group[0]!.keys), commandIds: group.map(({ commandId }) => commandId), scope: scopeOf(group[0]!) }
  ));
}

const changed = (layout: KeyboardLayout, bindings: KeyBinding[]): KeyboardLayout => ({ ...layout, builtIn: false, bindings });

/** Gives a command another chord in one scope; an empty one leaves it without. */
export function rebindCommand(layout: KeyboardLayout, commandId: string, keys: string, scope?: string): KeyboardLayout {
  const others = layout.bindings.filter((binding) => binding.commandId !== commandId || scopeOf(binding) !== (scope ?? APPLICATION));
  return changed(layout, keys ? [...others, { commandId, keys: normalizeKeys(keys), ...inScope(scope) }] : others);
}

/** Takes every chord from a command. */
export const unbindCommand = (layout: KeyboardLayout, commandId: string): KeyboardLayout =>
  changed(layout, layout.bindings.filter((binding) => binding.commandId !== commandId));

/** The text of a layout file. */
export const serializeKeyboardLayout = (layout: KeyboardLayout): string => JSON.stringify(layout, null, 2);

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Reads a layout file, with members that other versions may have added. */
export function parseKeyboardLayout(text: string): KeyboardLayout {
  const layout = parsed(text);
  if (!isKeyboardLayout(layout)) throw new Error(t('Not a Movri Video Editor keyboard layout'));
  return { ...layout, builtIn: false };
}
