/*
 * Turns the entries of a context menu into items that can be drawn and run. Each entry goes
 * through `itemOf`, which calls `contextMenuItems` again for a submenu, and `tidied` then cleans
 * each level. Inner levels are finished first, so a submenu whose entries all fell away is empty
 * by the time its parent is tidied. The same target is handed down to every action and command.
 */
import type { MenuEntries, MenuItem } from '../../../ui';
import { commandById } from '../commands/catalogue/catalogue';
import { commandKeys } from '../keys/commandKeys';
import { commandEnabled, commandExists, commandLabel, dispatch } from '../registry/commands';
import { tellFailure } from '../store/notices';
import type { ContextMenuEntry } from './contextMenu';
import { contextActionChecked, contextActionEnabled, contextActionExists, isContextActionId, performContextAction } from './contextActions';
import { menuEntryLabel } from './menuEntries';

type Drawn = MenuItem | null;

/** Without lines that part nothing, and without empty submenus. */
export const tidied = (items: readonly Drawn[]): Drawn[] => items.filter((item) => !item?.items || item.items.length > 0)
  .filter((item, at, rest) => item !== null || (at > 0 && rest[at - 1] !== null && rest.slice(at).some((later) => later !== null)));

/**
 * Null is a line and undefined an entry that can't be offered. The caller's `??` catches both, so
 * it looks at the id again to keep the line.
 */
function itemOf(entry: ContextMenuEntry, target: Readonly<Record<string, unknown>>): Drawn | undefined {
  const { id, items } = entry;
  if (id === 'separator') return null;
  const label = menuEntryLabel(entry);
  if (items) return { label, items: contextMenuItems(items, target) };
  if (isContextActionId(id)) {
    return contextActionExists(id) ? {
      label, disabled: !contextActionEnabled(id, target), checked: contextActionChecked(id, target),
      run() {
        try {
          performContextAction(id, target);
        } catch (error) {
          // An action that throws ends as a notice that carries its id, not as an error in the
          // menu.
          tellFailure(id, error);
        }
      },
    } : undefined;
  }
  return commandExists(id) ? {
    label: commandLabel(id, label), keys: commandKeys(id), tip: commandById(id)?.description, disabled: !commandEnabled(id),
    run: () => void dispatch(id, target),
  } : undefined;
}

/** A context menu as it is drawn, on what was clicked. */
export const contextMenuItems = (entries: readonly ContextMenuEntry[], target: Readonly<Record<string, unknown>>): MenuEntries =>
  tidied(entries.flatMap((entry) => itemOf(entry, target) ?? (entry.id === 'separator' ? [null] : [])));
