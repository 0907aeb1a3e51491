import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { beginsWith } from './controlKeys';
import { runsLeftwards, sideStep } from './direction';
import { focusNeighbour, keepFocus } from './focus';
import { Icon } from './Icon';
import type { IconName } from './iconNames';
import { useKeys } from './keys';
import { Layer } from './Layer';
import { insideWindow, menuSize, roomBelow } from './menuPlace';
import type { Size } from './menuPlace';

export interface MenuItem {
  label: string;
  icon?: IconName;
  /** Shortcut text at the row's end. */
  keys?: string;
  /** Tooltip. */
  tip?: string;
  disabled?: boolean;
  /** Given, the row is a choice and shows a check mark in the icon's place while true. */
  checked?: boolean;
  run?(): void;
  /** Opens beside the row, in place of `run`. */
  items?: MenuEntries;
}

/** An absent item is a separator; `false` leaves nothing behind, for an item that stands there only at times. */
export type MenuEntries = readonly (MenuItem | null | undefined | false)[];

export interface PopupMenuProps {
  /** Where the menu's top left corner should be, in window pixels; the menu stays inside the window. */
  x: number;
  y: number;
  items: MenuEntries;
  onClose(): void;
  /** Name for screen readers. */
  label?: string;
  /** The button that shows and hides the menu: a press on it is not one beside the menu. */
  opener?: Element | null;
  /**
   * An arrow key led out of the menu: to its neighbour onwards or back, as in a menu bar. Where such a menu is too long for the
   * window it scrolls, and leaves the bar in sight.
   */
  onSide?(step: 1 | -1): void;
  /** An item was chosen: the menu has closed, and the item runs next. */
  onChoose?(): void;
}

/** A menu at a point of the window. It holds the keys, and gives the focus back when it closes. */
export function PopupMenu(props: PopupMenuProps) {
  return <Layer><OpenMenu {...props} /></Layer>;
}

/** How long the pointer may rest on a neighbouring row on its way into an open submenu, in ms. */
const CROSSING = 150;

function OpenMenu({ x, y, items, onClose, label, opener, onSide, onChoose }: PopupMenuProps) {
  const root = useRef<HTMLDivElement>(null);
  /** The row that is open in each list, from the menu itself inwards. */
  const [path, setPath] = useState<readonly number[]>([]);
  const crossing = useRef<number>(undefined);

  useLayoutEffect(() => {
    const giveBack = keepFocus();
    if (root.current) rowsOf(root.current.querySelector('[role="menu"]'))[0]?.focus({ preventScroll: true });
    return () => {
      clearTimeout(crossing.current);
      giveBack();
    };
  }, []);

  useEffect(() => {
    const press = (event: PointerEvent) => {
      const { target } = event;
      if (target instanceof Node && !root.current?.contains(target) && !opener?.contains(target)) onClose();
    };
    window.addEventListener('pointerdown', press, { capture: true });
    window.addEventListener('blur', onClose);
    return () => {
      window.removeEventListener('pointerdown', press, { capture: true });
      window.removeEventListener('blur', onClose);
    };
  }, [onClose, opener]);

  const actions: MenuActions = {
    path,
    run: (item) => {
      flushSync(onClose);
      onChoose?.();
      item.run?.();
    },
    open: (depth, index) => setPath([...path.slice(0, depth), index]),
    point: (depth, index, item, row) => {
      clearTimeout(crossing.current);
      const settle = () => {
        row.focus({ preventScroll: true });
        setPath(item.items ? [...path.slice(0, depth), index] : path.slice(0, depth));
      };
      if (path[depth] === undefined || path[depth] === index) settle();
      else crossing.current = window.setTimeout(settle, CROSSING);
    },
  };

  /** Moves between the rows of the list that has the focus, also by the letter that they begin with, into a submenu and out of it. */
  const walk = (box: HTMLElement, key: string) => {
    const at = box.contains(document.activeElement) ? document.activeElement : null;
    const list = at?.closest('[role="menu"]') ?? box.querySelector('[role="menu"]');
    const rows = rowsOf(list);
    const sideways = sideStep(key, box);
    if (key === 'ArrowDown') focusNeighbour(rows, at, 1);
    else if (key === 'ArrowUp') focusNeighbour(rows, at, -1);
    else if (key === 'Home') rows[0]?.focus();
    else if (key === 'End') rows.at(-1)?.focus();
    else if (key.length === 1) focusNeighbour(rows.filter((row) => row === at || beginsWith(row.querySelector('.mv-menu__label')?.textContent, key)), at, 1);
    else if (sideways > 0 && at instanceof HTMLElement && at.ariaHasPopup) {
      flushSync(() => at.click());
      rowsOf(at.nextElementSibling)[0]?.focus();
    } else if (sideways < 0 && list?.previousElementSibling instanceof HTMLElement) {
      list.previousElementSibling.focus();
      setPath(path.slice(0, -1));
    } else if (sideways) onSide?.(sideways > 0 ? 1 : -1);
  };

  useKeys('menu', (event) => {
    if (event.key === 'Enter' || event.key === ' ') return false;
    if (event.key === 'Escape' || event.key === 'Tab') onClose();
    else if (root.current) walk(root.current, event.key);
    return true;
  });

  return (
    <div ref={root} onContextMenu={(event) => event.preventDefault()}>
      <MenuList
        items={items} label={label} depth={0} actions={actions}
        place={(size) => ({ ...insideWindow(x, y, size, windowSize()), ...onSide && { top: y } })}
      />
    </div>
  );
}

interface MenuActions {
  path: readonly number[];
  run(item: MenuItem): void;
  open(depth: number, index: number): void;
  /** The pointer moves on a row. */
  point(depth: number, index: number, item: MenuItem, row: HTMLElement): void;
}

/** Keys that print next to nothing: a comma by itself looks like a speck. */
const SMALL_SIGN = /[.,;:'`´^-]$/;

interface MenuListProps {
  items: MenuEntries;
  label?: string;
  depth: number;
  actions: MenuActions;
  place(size: Size): { left: number; top: number };
}

function MenuList({ items, label, depth, actions, place }: MenuListProps) {
  const box = useRef<HTMLDivElement>(null);
  const entries = items.filter((item) => item !== false);
  const hasMarks = entries.some((item) => item?.icon || item?.checked !== undefined);

  useLayoutEffect(() => {
    if (!box.current) return;
    const { width, height } = box.current.getBoundingClientRect();
    const isRoomy = depth === 0 && box.current.closest('[data-density="compact"]') === null;
    const least = isRoomy ? menuSize(entries.length) : { width, height };
    // Long labels make a menu wider than most.
    const { left, top } = place({ width: Math.max(width, least.width), height: Math.max(height, least.height) });
    box.current.style.left = `${left}px`;
    box.current.style.top = `${top}px`;
    box.current.style.maxHeight = `${roomBelow(top, windowSize())}px`;
  });

  return (
    <div ref={box} className="mv-menu" role="menu" aria-label={label}>
      {entries.map((item, index) => {
        if (!item) return <hr key={index} />;
        const open = item.items && actions.path[depth] === index;
        const mark = item.checked ? 'check' : item.icon;
        return (
          <div key={index} role="none">
            <button
              type="button" tabIndex={-1} disabled={item.disabled} data-tip={item.tip}
              role={item.checked === undefined ? 'menuitem' : 'menuitemcheckbox'} aria-checked={item.checked}
              aria-haspopup={item.items && 'menu'} aria-expanded={item.items && Boolean(open)}
              // Not as it enters: a menu that opens by keys may appear under a pointer that rests.
              onPointerMove={(event) => actions.point(depth, index, item, event.currentTarget)}
              onClick={() => (item.items ? actions.open(depth, index) : actions.run(item))}
            >
              {hasMarks && <span className="mv-menu__mark">{mark && <Icon name={mark} size={16} />}</span>}
              <span className="mv-menu__label">{item.label}</span>
              {item.keys && <kbd aria-hidden>{item.keys.slice(0, -1)}{SMALL_SIGN.test(item.keys) ? <b>{item.keys.at(-1)}</b> : item.keys.at(-1)}</kbd>}
              {item.items && <Icon name="chevron-right" size={14} className="mv-menu__more" />}
            </button>
            {open && item.items && (
              <MenuList
                items={item.items} label={item.label} depth={depth + 1} actions={actions}
                place={(size) => besideRow(box.current?.children[index], size)}
              />
            )}
          </div>
        );
      })}
    </div>
  );
}

const windowSize = (): Size => ({ width: window.innerWidth, height: window.innerHeight });

/**
 * Where a submenu opens: it overlaps its parent by 4 px. Where the window ends, it opens on the other side: it would cover the rows
 * below, which somebody is on the way to.
 */
function besideRow(row: Element | undefined, size: Size) {
  if (!row) return { left: 0, top: 0 };
  const { left, right, top } = row.getBoundingClientRect();
  const sides = [right - 4, left + 4 - size.width];
  if (runsLeftwards(row)) sides.reverse();
  const placed = sides.map((x) => insideWindow(x, top - 4, size, windowSize()));
  return placed.find((place, index) => place.left === sides[index]) ?? placed[0]!;
}

/** The rows of one list that can be chosen. */
function rowsOf(list: Element | null): HTMLElement[] {
  return list ? [...list.querySelectorAll<HTMLElement>(':scope > div > button:enabled')] : [];
}
