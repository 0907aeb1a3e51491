/*
 * Turns the tree of commands into rows that a menu can show. builtMenus keeps the commands that
 * exist and drops top menus left without children; menuBarItems then walks the nodes, with null as
 * a separator, and asks itemOf for each command's row. Labels, checks and recent files are read
 * from the current state during that walk, so rows have to be built anew to show a change.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { baseName } from '../../bridge/files';
import type { MenuEntries, MenuItem } from '../../ui';
import type { Command } from '../core/commands/catalogue/command';
import { commandKeys } from '../core/keys/commandKeys';
import type { MenuNode } from '../core/menus/menuTree';
import { buildMenuTree } from '../core/menus/menuTree';
import { openProjectChecked } from '../core/project/projectFiles';
import { recentImports } from '../core/project/recents';
import { commandChecked, commandEnabled, commandExists, commandLabel, dispatch } from '../core/registry/commands';
import { getState } from '../core/store/store';
import { bringIn } from '../media/ingest/importFiles';

const MOST_PROJECTS = 12;

function recentProjects(): MenuItem[] {
  // The file name stands where other rows have their keys, which tells projects of the same name
  // apart.
  const items = getState().recents.slice(0, MOST_PROJECTS).map(({ name, path }) => (
    { label: name, keys: baseName(path), tip: path, run: () => void openProjectChecked(path) }
  ));
  // A disabled row stands in for an empty list, so the submenu still opens and says why.
  return items.length > 0 ? items : [{ label: t('No recent projects'), disabled: true }];
}

function importedMedia(): MenuItem[] {
  const items = recentImports(getState().prefs).map((path) => ({ label: baseName(path), tip: path, run: () => bringIn([path]) }));
  return items.length > 0 ? items : [{ label: t('No recent imports'), disabled: true }];
}

function itemOf({ id, label, kind, description }: Command): MenuItem {
  // These two commands become submenus filled from the state, and have no run of their own.
  if (id === 'file.openRecent') return { label, items: recentProjects() };
  if (id === 'file.importRecentFile') return { label, items: importedMedia() };
  return {
    label: commandLabel(id, label), keys: commandKeys(id), tip: description, disabled: !commandEnabled(id),
    checked: kind === 'item' ? undefined : commandChecked(id), run: () => void dispatch(id),
  };
}

/** The rows of a menu, as things stand when it opens. */
export const menuBarItems = (nodes: readonly MenuNode[]): MenuEntries => nodes.flatMap(({ label, children, command, separatorBefore }) => [
  ...separatorBefore ? [null] : [],
  command ? itemOf(command) : { label, items: menuBarItems(children ?? []) },
]);

/** The menus with everything that has been built. */
export const builtMenus = (): MenuNode[] =>
  buildMenuTree(({ id, kind }) => kind === 'submenu' || commandExists(id)).filter(({ children }) => children?.length);
