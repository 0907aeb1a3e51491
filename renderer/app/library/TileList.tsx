import { useLayoutEffect, useRef, useState } from 'react';
import type { ListBoxProps } from '../../ui';
import { ListBox } from '../../ui';

interface TileListProps<Item> extends Omit<ListBoxProps<Item>, 'columns' | 'className'> {
  /** For pictures that speak for themselves. */
  small?: boolean;
}

/** Columns that there are at least, and the width in pixels from which a tile may have a neighbour more. */
const LARGE = { fewest: 2, width: 128 };
const SMALL = { fewest: 3, width: 96 };

/** A list of tiles in as many columns as the panel has room for. */
export function TileList<Item>({ small, ...list }: TileListProps<Item>) {
  const { fewest, width } = small ? SMALL : LARGE;
  const box = useRef<HTMLDivElement>(null);
  const [columns, setColumns] = useState(fewest);
  useLayoutEffect(() => {
    const place = box.current;
    if (!place) return undefined;
    const fit = () => setColumns(Math.max(fewest, Math.floor(place.clientWidth / width)));
    fit();
    const watcher = new ResizeObserver(fit);
    watcher.observe(place);
    return () => watcher.disconnect();
  }, [fewest, width]);
  // A list that is as long as it is scrolls with what stands above it, and can't do that by itself.
  const reveal = () => box.current?.querySelector('.is-at')?.scrollIntoView({ block: 'nearest' });
  return (
    <div ref={box} className="library-list" onKeyUp={reveal}>
      <ListBox columns={columns} className="mv-list--tiles" {...list} />
    </div>
  );
}
