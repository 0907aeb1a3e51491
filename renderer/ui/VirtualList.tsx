import { useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import type { ComponentProps, FocusEvent, ReactNode, Ref } from 'react';
import { flushSync } from 'react-dom';
import { classes } from './classes';
import { isTextEntry } from './controlKeys';

export interface VirtualListHandle {
  /** Scrolls as little as it takes to show the entry. */
  reveal(index: number): void;
}

export interface VirtualListProps extends Omit<ComponentProps<'div'>, 'children' | 'ref'> {
  count: number;
  columns?: number;
  handle?: Ref<VirtualListHandle>;
  /** Stays above the entries while they scroll, and moves sideways with them. */
  head?: ReactNode;
  /** Pixels at which each entry begins, and the last one ends, where they aren't equally high. Of lists with one column. */
  tops?: readonly number[];
  /** Draws one entry. */
  children(index: number): ReactNode;
}

/** First guess of a row's height in pixels, until one has been measured. */
const ROW_GUESS = 32;
/** Rows drawn beyond each edge of what is visible. */
const SPARE = 3;

interface Visible {
  /** Height of a row with the gap below it, in pixels. */
  row: number;
  first: number;
  /** One past the last row. */
  end: number;
}

/** A scrolling list that draws only the rows in sight, so that a list of ten thousand is as quick as one of ten. */
export function VirtualList({ count, columns = 1, handle, head, tops, children, className, ...rest }: VirtualListProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const drawn = useRef<HTMLDivElement>(null);
  const headBox = useRef<HTMLDivElement>(null);
  const [{ row, first, end }, setVisible] = useState<Visible>({ row: ROW_GUESS, first: 0, end: 24 });
  /** The row in which somebody types. It stays when they look elsewhere: the rest of their words would be commands. */
  const [typed, setTyped] = useState<number>();
  const rows = Math.ceil(count / columns);
  const topOf = (at: number) => tops?.[Math.min(at, count)] ?? at * row;

  const look = () => {
    const next = visibleRows(scroller.current, drawn.current, tops);
    if (next) setVisible((last) => (last.row === next.row && last.first === next.first && last.end === next.end ? last : next));
  };
  // In this frame: the rows that come into sight would be missing in it.
  const lookNow = () => flushSync(look);
  const lookAgain = useEffectEvent(lookNow);
  useEffect(() => {
    const watcher = new ResizeObserver(() => lookAgain());
    if (scroller.current) watcher.observe(scroller.current);
    return () => watcher.disconnect();
  }, []);
  // Other entries may be higher or lower than what was measured before. To measure at every drawing would cost a layout each.
  useLayoutEffect(look, [count, columns, tops]);

  useImperativeHandle(handle, () => ({
    reveal(index) {
      const box = scroller.current;
      if (!box) return;
      const at = Math.floor(index / columns);
      const [top, bottom] = [topOf(at), topOf(at + 1)];
      const room = box.clientHeight - (headBox.current?.offsetHeight ?? 0);
      if (top < box.scrollTop) box.scrollTop = top;
      else if (bottom > box.scrollTop + room) box.scrollTop = bottom - room;
      lookNow();
    },
  }));

  const from = Math.min(first, Math.max(0, rows - 1));
  const shownRows = Array.from({ length: Math.max(0, Math.min(rows, end) - from) }, (_, index) => from + index);
  const isTypedAbove = typed !== undefined && typed < from;
  const isTypedBelow = typed !== undefined && typed >= end && typed < rows;
  // Beside the spare rows, out of sight as where it belongs.
  if (isTypedAbove) shownRows.unshift(typed);
  else if (isTypedBelow) shownRows.push(typed);
  const shown = shownRows.flatMap((at) => Array.from({ length: Math.min(columns, count - at * columns) }, (_, index) => at * columns + index));

  const followTyping = ({ target }: FocusEvent) => {
    const at = [...drawn.current!.children].findIndex((entry) => entry.contains(target));
    if (isTextEntry(target)) setTyped(Math.floor(shown[at]! / columns));
  };
  const returnToTyped = () => {
    if (!isTypedAbove && !isTypedBelow) return;
    scroller.current!.scrollTop = topOf(typed);
    lookNow();
  };
  return (
    <div ref={scroller} className={classes('mv-virtual', className)} onScroll={lookNow} {...rest}>
      {head && <div ref={headBox} className="mv-virtual__head">{head}</div>}
      <div style={{ height: topOf(rows) }}>
        <div
          ref={drawn} className="mv-virtual__rows"
          onFocus={followTyping} onBlur={() => setTyped(undefined)} onInput={returnToTyped}
          style={{ transform: `translateY(${topOf(from) - (isTypedAbove ? topOf(typed + 1) - topOf(typed) : 0)}px)`, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
        >
          {shown.map(children)}
        </div>
      </div>
    </div>
  );
}

function visibleRows(scroller: HTMLElement | null, drawn: HTMLElement | null, tops?: readonly number[]): Visible | null {
  const entry = drawn?.firstElementChild;
  if (!scroller || !drawn || !entry) return null;
  const row = entry.getBoundingClientRect().height + (Number.parseFloat(getComputedStyle(drawn).rowGap) || 0);
  if (!row) return null;
  const { scrollTop, clientHeight } = scroller;
  const rowsAbove = (y: number) => {
    const next = tops?.findIndex((top) => top >= y) ?? y / row;
    return next < 0 ? tops!.length : next;
  };
  return { row, first: Math.max(0, Math.floor(rowsAbove(scrollTop)) - SPARE), end: Math.ceil(rowsAbove(scrollTop + clientHeight)) + SPARE };
}
