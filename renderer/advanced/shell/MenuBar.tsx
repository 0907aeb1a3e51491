/*
 * Draws the menu bar and keeps which menu is open and where its popup goes. Pointer, arrows and
 * letters all open menus through one function, which measures the button to place the popup below
 * it. Closing just clears that state, while choosing an entry or pressing Escape on a button
 * leaves the menus altogether.
 */
import { useState } from 'react';
import type { KeyboardEvent, PointerEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { beginsWith, belowStart, PopupMenu, sideStep } from '../../ui';
import { useWorkspaces } from '../core/workspace/useWorkspaces';
import { builtMenus, menuBarItems } from './menuBarItems';
import { leaveMenus } from './walkToMenus';

/**
 * Space is left out because it presses the focused button, and keys with a modifier because they
 * belong to shortcuts.
 */
const isLetter = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean => key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey;

/** The menus of the window, and the name of its workspace. */
export function MenuBar() {
  const [bar, setBar] = useState<HTMLElement | null>(null);
  const [menus] = useState(builtMenus);
  const [open, setOpen] = useState<{ index: number; x: number; y: number } | null>(null);
  const { current } = useWorkspaces();

  // Relies on the bar's children being just the buttons, in the order of the menus.
  const buttonAt = (index: number) => bar?.children[index] as HTMLElement | undefined;
  const openAt = (at: number) => {
    // Wraps at both ends: of 8 menus, -1 gives 7 and 8 gives 0.
    const index = (at + menus.length) % menus.length;
    const button = buttonAt(index);
    if (button) setOpen({ index, ...belowStart(button) });
  };
  // Acts as soon as the button goes down. The click that follows has a detail above 0 and is
  // ignored, else it would reopen the menu that this closed. A click from the keyboard has 0 and
  // opens.
  const press = (event: PointerEvent, index: number) => {
    if (event.button !== 0) return;
    if (open?.index === index) setOpen(null);
    else openAt(index);
  };
  // Sideways keys only move the focus, the one way to reach the other buttons by keyboard, as just
  // the first is in the tab order.
  const key = (event: KeyboardEvent<HTMLElement>, index: number) => {
    const step = sideStep(event.key, event.currentTarget);
    if (step) buttonAt((index + step + menus.length) % menus.length)?.focus();
    else if (event.key === 'ArrowDown') openAt(index);
    else if (isLetter(event)) {
      // One that begins no menu does nothing either: it would cut the film.
      const next = menus.map((_, at) => (index + 1 + at) % menus.length).find((at) => beginsWith(menus[at]!.label, event.key));
      // The search begins after the focused button and ends with it: from 1 of 3 menus it goes 2,
      // 0, 1. An index of 0 is a find too, hence the test for undefined.
      if (next !== undefined) openAt(next);
    }
    else if (event.key === 'Escape') leaveMenus();
    else return;
    // Keys that mean nothing here have returned before, so Tab and Enter keep their usual effect.
    event.preventDefault();
  };

  const opened = open && menus[open.index];
  return (
    <div className="advanced-menus">
      <div ref={setBar} role="menubar" aria-label={t('Menus')}>
        {menus.map(({ label }, index) => (
          <button
            key={label} type="button" role="menuitem" aria-haspopup="menu" aria-expanded={open?.index === index} tabIndex={index === 0 ? 0 : -1}
            onPointerDown={(event) => press(event, index)}
            onPointerEnter={() => { if (open && open.index !== index) openAt(index); }}
            onClick={(event) => { if (event.detail === 0) openAt(index); }} onKeyDown={(event) => key(event, index)}
          >
            {label}
          </button>
        ))}
      </div>
      <small>{t('Workspace')}</small>
      <b className="mv-cut">{current.name}</b>
      {open && opened && (
        <PopupMenu
          key={open.index} x={open.x} y={open.y} label={opened.label} items={menuBarItems(opened.children ?? [])} opener={bar}
          onClose={() => setOpen(null)} onSide={(step) => openAt(open.index + step)} onChoose={leaveMenus}
        />
      )}
    </div>
  );
}
