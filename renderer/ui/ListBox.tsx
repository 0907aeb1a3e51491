import { useEffect, useId, useRef, useState } from 'react';
import type { DragEvent, KeyboardEvent, MouseEvent, ReactNode } from 'react';
import { classes } from './classes';
import { sideStep } from './direction';
import { isMenuKey } from './controlKeys';
import { VirtualList } from './VirtualList';
import type { VirtualListHandle } from './VirtualList';

export interface ListBoxProps<Item> {
  /** Name for screen readers. */
  label: string;
  items: readonly Item[];
  keyOf(item: Item): string;
  isSelected?(item: Item): boolean;
  /** Key of the first of the entries that have come to the end: they scroll into sight. */
  firstNew?: string;
  columns?: number;
  /** A press, or the Space key. */
  onPress?(item: Item, event: MouseEvent | KeyboardEvent): void;
  /** A double press, or Enter; without it Enter presses. */
  onOpen?(item: Item): void;
  /** A right press at the pointer; the menu key or Shift+F10 at the entry's lower left corner, in window pixels. */
  onMenu?(item: Item, x: number, y: number): void;
  /** Makes the entries draggable and fills the drag. */
  onDrag?(item: Item, event: DragEvent): void;
  tipOf?(item: Item): string;
  className?: string;
  /** Draws an entry; `at` is true while the pointer or the keyboard is on it. */
  children(item: Item, state: { selected: boolean; at: boolean }): ReactNode;
}

/** A list of things to choose, in one column or several. It draws only what is in sight. */
export function ListBox<Item>({
  label, items, keyOf, isSelected, firstNew, columns = 1, onPress, onOpen, onMenu, onDrag, tipOf, className, children,
}: ListBoxProps<Item>) {
  const id = useId();
  const list = useRef<VirtualListHandle>(null);
  const [place, setPlace] = useState(0);
  const [focused, setFocused] = useState(false);
  const [pointed, setPointed] = useState(-1);
  const at = Math.min(place, items.length - 1);
  const idOf = (index: number) => `${id}-${index}`;
  const newPlace = firstNew === undefined ? -1 : items.findIndex((item) => keyOf(item) === firstNew);
  const revealed = useRef<string>(undefined);
  useEffect(() => {
    if (newPlace < 0 || revealed.current === firstNew) return undefined;
    // Once the entries have been measured.
    const next = requestAnimationFrame(() => {
      revealed.current = firstNew;
      setPlace(newPlace);
      // From below, so that as many as possible are seen.
      list.current?.reveal(items.length - 1);
      list.current?.reveal(newPlace);
    });
    return () => cancelAnimationFrame(next);
  }, [firstNew, newPlace, items.length]);

  const key = (event: KeyboardEvent<HTMLElement>) => {
    const item = items[at];
    if (item === undefined) return;
    const target = entryAfter(event.key, at, items.length, columns, event.currentTarget);
    if (target !== null) {
      setPlace(target);
      list.current?.reveal(target);
    } else if (event.key === 'Enter' && onOpen) onOpen(item);
    else if (event.key === 'Enter' || event.key === ' ') onPress?.(item, event);
    else if (onMenu && isMenuKey(event)) {
      const entry = document.getElementById(idOf(at))?.getBoundingClientRect();
      onMenu(item, entry?.left ?? 0, entry?.bottom ?? 0);
    } else return;
    event.preventDefault();
  };

  return (
    <VirtualList
      handle={list} count={items.length} columns={columns} className={classes('mv-list', className)}
      role="listbox" aria-label={label} tabIndex={0} aria-activedescendant={focused && items.length ? idOf(at) : undefined}
      onKeyDown={key} onFocus={() => setFocused(true)} onBlur={() => setFocused(false)}
    >
      {(index) => {
        const item = items[index];
        if (item === undefined) return null;
        const selected = isSelected?.(item) ?? false;
        return (
          <div
            key={keyOf(item)} id={idOf(index)} role="option" aria-selected={selected} aria-posinset={index + 1} aria-setsize={items.length}
            className={classes('mv-option', index === at && 'is-at')} data-tip={tipOf?.(item)} draggable={onDrag !== undefined}
            onPointerEnter={() => setPointed(index)} onPointerLeave={() => setPointed(-1)}
            onClick={(event) => { setPlace(index); onPress?.(item, event); }} onDoubleClick={() => onOpen?.(item)}
            onContextMenu={(event) => {
              event.preventDefault();
              if (!onMenu) return;
              event.stopPropagation();
              onMenu(item, event.clientX, event.clientY);
            }}
            onDragStart={(event) => onDrag?.(item, event)}
          >
            {children(item, { selected, at: index === pointed || (focused && index === at) })}
          </div>
        );
      }}
    </VirtualList>
  );
}

/**
 * Index of the entry that a key leads to, or null for a key that does not move. `at` is -1 while the keyboard is on none. The short
 * last row of several columns keeps its gap: the key leads nowhere.
 */
export function entryAfter(key: string, at: number, count: number, columns = 1, list: Element = document.documentElement): number | null {
  const page = columns * 5;
  const steps: Record<string, number> = {
    ArrowDown: at < 0 ? 1 : columns, ArrowUp: -columns, PageDown: page, PageUp: -page, Home: -at, End: count - 1 - at,
  };
  const step = steps[key] ?? (columns > 1 ? sideStep(key, list) : 0);
  if (!step && !(key in steps)) return null;
  const target = at + step;
  if (key === 'PageDown') return Math.min(count - 1, target);
  if (key === 'PageUp') return Math.max(0, target);
  return target < 0 || target >= count ? at : target;
}
