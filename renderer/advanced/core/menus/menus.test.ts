/*
 * Checks the menu bar that is built from the catalogue, the ids that context menus name, and the
 * tidying of lines. Trees are compared as short texts made by `written`, so one list shows order,
 * submenus and lines together.
 */
import { expect, test } from 'vitest';
import { COMMANDS, commandById } from '../commands/catalogue/catalogue';
import { contextActionChecked, parseContextActionId, performContextAction } from './contextActions';
import type { ContextMenuEntry } from './contextMenu';
import { CONTEXT_MENUS } from './contextMenus';
import { contextMenuEntries, menuEntryLabel } from './menuEntries';
import { tidied } from './menuItems';
import type { MenuNode } from './menuTree';
import { buildMenuTree } from './menuTree';

/**
 * "— " stands for a line above the item and " ›" for a submenu: "— Save" is an item that begins a
 * new group.
 */
const written = ({ label, children, separatorBefore }: MenuNode): string => `${separatorBefore ? '— ' : ''}${label}${children ? ' ›' : ''}`;
const menu = (tree: MenuNode[], name: string) => tree.find(({ label }) => label === name)!.children!.map(written);

test('the menu bar stands as the catalogue groups it', () => {
  const tree = buildMenuTree();
  expect(menu(tree, 'File')).toEqual([
    'New ›', 'Open Project…', 'Open Recent', '— Close Project', 'Close', 'Close All Projects', 'Close All Other Projects', 'Refresh All Projects', '— Save',
    'Save As…', 'Save a Copy…', 'Save All', 'Revert', '— Link Media…', 'Make Offline…', '— Import from Media Browser', 'Import…', 'Import Recent File',
    'Import OpenTimelineIO…', 'Import AAF…', 'Export ›', 'Get Properties for ›', 'Project Settings ›', 'Project Manager…', '— Exit',
  ]);
  expect(menu(tree, 'Graphics and Titles').filter((item) => item.startsWith('—'))).toEqual([]);
});

test('what is left out takes no line with it', () => {
  // Both commands are the first of their groups. The group is noted even for a hidden command, so
  // the line moves on to the next item shown.
  const tree = buildMenuTree(({ id }) => id !== 'file.save' && id !== 'file.linkMedia');
  expect(menu(tree, 'File')).toEqual(expect.arrayContaining(['— Save As…', '— Make Offline…']));
});

test('every id names a command once, and context menus name nothing else', () => {
  // The number of different ids is exact and changes with each command that is added or removed.
  expect(new Set(COMMANDS.map(({ id }) => id)).size).toBe(312);
  const all = (entries: readonly ContextMenuEntry[]): ContextMenuEntry[] => entries.flatMap((entry) => [entry, ...all(entry.items ?? [])]);
  const strange = all(Object.values(CONTEXT_MENUS).flat()).filter(({ id }) => id !== 'separator' && !id.startsWith('@') && !commandById(id));
  expect(strange).toEqual([]);
  // An unknown surface has no entries of its own, so only those of the panel tab remain, without a
  // line before them. A separator has no label and shows its id.
  expect(contextMenuEntries('nothing').map(menuEntryLabel)).toEqual(['Close Panel', 'Maximize Frame', 'separator', 'Float Panel', 'Reset to Saved Layout']);
});

test('lines stand between things alone', () => {
  const item = { label: 'a' };
  // The empty submenu goes first, which leaves three lines in a row between the items. Only the
  // first of them stays, as it follows an item and has another after it; those at both ends go.
  expect(tidied([null, item, null, null, { label: 'empty', items: [] }, null, item, null])).toEqual([item, null, item]);
});

test('an action begins with "@"; its choice is everything after the first colon', () => {
  expect(parseContextActionId('@track-keyframes:track:volume')).toEqual(['track-keyframes', 'track:volume']);
  // No action is registered under this name here, so nothing runs and there is no check mark.
  expect([performContextAction('@display-settings', {}), contextActionChecked('@display-settings', {})]).toEqual([false, undefined]);
});
