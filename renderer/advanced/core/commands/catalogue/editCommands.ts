/*
 * Supplies the words, menu place and default keys of the Edit family as one list, built once when
 * the module loads. Each row goes through `makeCommand`, which gives all of them the kind 'item',
 * since none passes another. No row carries out anything itself; it only holds the id under which
 * a command is known.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

const MENU = [t('Edit')];

/**
 * The order of rows counts, since a row without a `group` takes that of the rows before it. Cut
 * opens group 1, so Copy down to Remove Attributes… belong to 1 too, and Clear with its 2 gets a
 * line above it.
 */
export const EDIT_COMMANDS: readonly Command[] = [
  makeCommand('edit.undo', t('Undo'), MENU, { shortcut: 'Ctrl+Z', group: 0 }),
  makeCommand('edit.redo', t('Redo'), MENU, { shortcut: 'Ctrl+Shift+Z' }),
  makeCommand('edit.cut', t('Cut'), MENU, { shortcut: 'Ctrl+X', group: 1 }),
  makeCommand('edit.copy', t('Copy'), MENU, { shortcut: 'Ctrl+C' }),
  makeCommand('edit.paste', t('Paste'), MENU, { shortcut: 'Ctrl+V' }),
  makeCommand('edit.pasteInsert', t('Paste Insert'), MENU, { shortcut: 'Ctrl+Shift+V' }),
  makeCommand('edit.pasteAttributes', t('Paste Attributes…'), MENU, { shortcut: 'Ctrl+Alt+V' }),
  makeCommand('edit.removeAttributes', t('Remove Attributes…'), MENU),
  makeCommand('edit.clear', t('Clear'), MENU, { shortcut: 'Delete', group: 2 }),
  makeCommand('edit.rippleDelete', t('Ripple Delete'), MENU, { shortcut: 'Shift+Delete' }),
  makeCommand('edit.duplicate', t('Duplicate'), MENU, { shortcut: 'Ctrl+Shift+/' }),
  makeCommand('edit.selectAll', t('Select All'), MENU, { shortcut: 'Ctrl+A', group: 3 }),
  makeCommand('edit.deselectAll', t('Deselect All'), MENU, { shortcut: 'Ctrl+Shift+A' }),
  makeCommand('edit.find', t('Find…'), MENU, { shortcut: 'Ctrl+F', group: 4 }),
  makeCommand('edit.findFaces', t('Find Next'), MENU, { shortcut: 'F3' }),
  makeCommand('edit.label', t('Label'), MENU, { group: 5 }),
  makeCommand('edit.removeUnused', t('Remove Unused'), MENU),
  makeCommand('edit.editOriginal', t('Edit Original'), MENU, { shortcut: 'Ctrl+E', group: 6 }),
  makeCommand('edit.keyboardShortcuts', t('Keyboard Shortcuts…'), MENU, { shortcut: 'Ctrl+Alt+K', group: 7 }),
  makeCommand('edit.preferences', t('Preferences'), MENU),
];
