/*
 * Turns the context menu in the store into a popup at the place it names, or into nothing where no
 * entry is left to show.
 */
import { useMemo } from 'react';
import { PopupMenu } from '../../ui';
import { shownEntries } from '../core/menus/menuEntries';
import { contextMenuItems } from '../core/menus/menuItems';
import { useApp } from '../core/store/useApp';
import { closeContextMenu } from '../core/store/windows';

/** The menu of what was clicked. */
export function ContextMenu() {
  const menu = useApp((state) => state.contextMenu);
  const items = useMemo(() => (menu ? contextMenuItems(shownEntries(menu), menu.target) : []), [menu]);
  if (!menu || items.length === 0) return null;
  // The key holds surface and place, so a menu opened elsewhere starts afresh.
  return <PopupMenu key={`${menu.surface} ${menu.x} ${menu.y}`} x={menu.x} y={menu.y} items={items} onClose={closeContextMenu} />;
}
