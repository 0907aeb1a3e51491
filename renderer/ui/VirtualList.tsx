import { useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import type { ComponentProps, ReactNode, Ref } from 'react';
import { flushSync } from 'react-dom';
import { classes } from './classes';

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
  /** Draws one entry; all entries are equally high. */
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
export function VirtualList({ count, columns = 1, handle, head, children, className, ...rest }: VirtualListProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const drawn = useRef<HTMLDivElement>(null);
  const headBox = useRef<HTMLDivElement>(null);
  const [{ row, first, end }, setVisible] = useState<Visible>({ row: ROW_GUESS, first: 0, end: 24 });
  const rows = Math.ceil(count / columns);

  const look = () => {
    const next = visibleRows(scroller.current, drawn.current);
    if (next) setVisible((last) => (last.row === next.row && last.first === next.first && last.end === next.end ? last : next));
  };
  // In this frame: the rows that come into sight would be missing in it.
  const lookNow = () => flushSync(look);
  useEffect(() => {
    const watcher = new ResizeObserver(lookNow);
    if (scroller.current) watcher.observe(scroller.current);
    return () => watcher.disconnect();
  }, []);
  // Other entries may be higher or lower than what was measured before. To measure at every drawing would cost a layout each.
  useLayoutEffect(look, [count, columns]);

  useImperativeHandle(handle, () => ({
    reveal(index) {
      const box = scroller.current;
      if (!box) return;
      const top = Math.floor(index / columns) * row;
      const room = box.clientHeight - (headBox.current?.offsetHeight ?? 0);
      if (top < box.scrollTop) box.scrollTop = top;
      else if (top + row > box.scrollTop + room) box.scrollTop = top + row - room;
      lookNow();
    },
  }), [columns, row]);

  const from = Math.min(first, Math.max(0, rows - 1)) * columns;
  const shown = Array.from({ length: Math.max(0, Math.min(count, end * columns) - from) }, (_, index) => from + index);
  return (
    <div ref={scroller} className={classes('mv-virtual', className)} onScroll={lookNow} {...rest}>
      {head && <div ref={headBox} className="mv-virtual__head">{head}</div>}
      <div style={{ height: rows * row }}>
        <div
          ref={drawn} className="mv-virtual__rows"
          style={{ transform: `translateY(${(from / columns) * row}px)`, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
        >
          {shown.map(children)}
        </div>
      </div>
    </div>
  );
}

function visibleRows(scroller: HTMLElement | null, drawn: HTMLElement | null): Visible | null {
  const entry = drawn?.firstElementChild;
  if (!scroller || !drawn || !entry) return null;
  const row = entry.getBoundingClientRect().height + (Number.parseFloat(getComputedStyle(drawn).rowGap) || 0);
  if (!row) return null;
  return {
    row,
    first: Math.max(0, Math.floor(scroller.scrollTop / row) - SPARE),
    end: Math.ceil((scroller.scrollTop + scroller.clientHeight) / row) + SPARE,
  };
}
