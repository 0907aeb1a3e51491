import { translateValue } from '../../../../packages/app-core/i18n/translator';
import { COMMANDS, MENU_ORDER } from '../commands/catalogue/catalogue';
import type { Command } from '../commands/catalogue/command';

export interface MenuNode {
  label: string;
  /** Of a menu or submenu. */
  children?: MenuNode[];
  /** Of an item. */
  command?: Command;
  /** A line stands above the item. */
  separatorBefore?: boolean;
}

/** The menu called `label`; a new one stands where its first command does. */
function submenu(menus: MenuNode[], label: string): MenuNode {
  let menu = menus.find((node) => node.children && node.label === label);
  if (!menu) menus.push(menu = { label, children: [] });
  return menu;
}

/** The menu bar, from the catalogue. `isShown` leaves commands out. */
export function buildMenuTree(isShown: (command: Command) => boolean = () => true, commands = COMMANDS): MenuNode[] {
  const tops: MenuNode[] = MENU_ORDER.map((name) => ({ label: translateValue(name), children: [] }));
  /** By menu: the group that was declared last, and that of the last item shown. */
  const groups = new Map<string, { declared: number; shown?: number }>();
  for (const command of commands) {
    if (!tops.some(({ label }) => label === command.menu[0])) continue;
    const path = command.menu.join('\n');
    const group = groups.get(path) ?? { declared: 0 };
    groups.set(path, group);
    group.declared = command.group ?? group.declared;
    if (!isShown(command)) continue;
    const menu = command.menu.reduce((menus, label) => submenu(menus, label).children!, tops);
    menu.push({ label: command.label, command, separatorBefore: group.shown !== undefined && group.shown !== group.declared });
    group.shown = group.declared;
  }
  return tops;
}
