import { t } from '../../../../packages/app-core/i18n/translator';
import { COMMANDS, commandById } from '../../core/commands/catalogue/catalogue';
import type { Command } from '../../core/commands/catalogue/command';
import { keyName, parseChord } from '../../core/keys/chords';
import type { KeyboardLayout } from '../../core/keys/keyboardLayout';

export interface ShortcutRow {
  command: Command;
  /** Every chord bound to it, in every scope. */
  keys: string[];
}

export interface ShortcutGroup {
  group: string;
  rows: ShortcutRow[];
}

/** Where commands without a menu stand. */
const FAMILIES: Readonly<Record<string, string>> = { tool: t('Tools'), playback: t('Playback'), timeline: t('Timeline') };

const groupOf = ({ id, menu }: Command): string => menu[0] ?? FAMILIES[id.split('.')[0]!] ?? t('Other');

/** The commands with their keys, by menu. */
export function shortcutGroups(layout: KeyboardLayout, commands: readonly Command[] = COMMANDS): ShortcutGroup[] {
  const groups = new Map<string, ShortcutRow[]>();
  for (const command of commands) {
    const keys = layout.bindings.filter(({ commandId }) => commandId === command.id).map((binding) => binding.keys);
    const group = groupOf(command);
    groups.set(group, [...groups.get(group) ?? [], { command, keys }]);
  }
  return [...groups].map(([group, rows]) => ({ group, rows }));
}

/** The groups with the rows that a text is found in: in the label, the menus, the id or a chord, as it is shown or stored. */
export function searchShortcuts(groups: readonly ShortcutGroup[], query: string, assignedOnly: boolean): ShortcutGroup[] {
  const text = query.trim().toLowerCase();
  const fits = ({ command: { id, label, menu }, keys }: ShortcutRow) =>
    (keys.length > 0 || !assignedOnly) && [label, menu.join(' '), id, ...keys, ...keys.map(formatKeys)].some((part) => part.toLowerCase().includes(text));
  return groups.map(({ group, rows }) => ({ group, rows: rows.filter(fits) })).filter(({ rows }) => rows.length > 0);
}

/** "ctrl+k" as "Ctrl+K", in the person's language. */
export const formatKeys = (chord: string): string => chord.split('+').map((part) => keyName(part.charAt(0).toUpperCase() + part.slice(1))).join('+');

/** "Sequence › Trim Edit" */
export function commandPath(id: string): string {
  const command = commandById(id);
  return command ? [...command.menu, command.label].join(' › ') : id;
}

/** What each key does together with these modifiers. Keys are in small letters. */
export function bindingsAfterModifiers({ bindings }: KeyboardLayout, modifiers: readonly string[]): ReadonlyMap<string, string[]> {
  const commands = new Map<string, string[]>();
  for (const { commandId, keys } of bindings) {
    const chord = parseChord(keys);
    const isSame = chord.modifiers.length === modifiers.length && chord.modifiers.every((held) => modifiers.includes(held));
    const key = chord.key.toLowerCase();
    if (isSame && key) commands.set(key, [...commands.get(key) ?? [], commandId]);
  }
  return commands;
}
