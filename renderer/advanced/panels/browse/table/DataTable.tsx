import { memo, useEffect, useEffectEvent, useId, useRef } from 'react';
import type { CSSProperties, DragEvent, MouseEvent, ReactNode, SyntheticEvent } from 'react';
import type { VirtualListHandle } from '../../../../ui';
import { around, classes, EditorIcon, entryAfter, isMenuKey, isWalking, useKeys, VirtualList, walkAlong } from '../../../../ui';
import { useApp } from '../../../core/store/useApp';
import type { PanelId } from '../../../core/workspace/panels';
import type { PressedKeys } from './picking';
import { isWithMore, pick } from './picking';
import './table.css';
import { useDropTarget } from './useDropTarget';
import { usePlace } from './usePlace';
import type { ColumnsInSight } from './useColumnsInSight';
import { useColumnsInSight } from './useColumnsInSight';

export interface TableColumn<Row> {
  id: string;
  heading: string;
  /** A length, as stylesheets write it. */
  width: string;
  /** For figures, which are compared by their ends. */
  isAtEnd?: boolean;
  /** `isAt`: the keyboard is on the row, so its controls can be reached with Tab. */
  cell(row: Row, isAt: boolean): ReactNode;
}

export interface TableSort {
  column: string;
  ascending: boolean;
}

export interface DataTableProps<Row> {
  /** Name for screen readers. */
  label: string;
  /** Whose keys move through the rows. */
  panel: PanelId;
  /** One list for all drawings, so that rows in sight aren't drawn again as others come. */
  columns: readonly TableColumn<Row>[];
  rows: readonly Row[];
  keyOf(row: Row): string;
  /** Keys; that of the last one has the keyboard. */
  selected: readonly string[];
  onSelect(keys: string[]): void;
  /** A double press, or Enter. */
  onOpen(row: Row): void;
  /** The place is the pointer's, or the row's lower left corner. */
  onMenu?(row: Row, place: Pick<MouseEvent, 'clientX' | 'clientY' | 'preventDefault'>): void;
  onDrag?(row: Row, event: DragEvent): void;
  /** What a row does with what is dragged onto it, if it takes it. */
  dropOn?(row: Row, event: DragEvent): (() => void) | undefined;
  /** With `onSort`, the headings are buttons. */
  sort?: TableSort;
  onSort?(sort: TableSort): void;
}

interface TableRowProps<Row> extends Pick<DataTableProps<Row>, 'columns'>, ColumnsInSight {
  id: string;
  row: Row;
  /** Counted from 1, the headings among them. */
  place: number;
  isSelected: boolean;
  isAt: boolean;
  isDraggable: boolean;
  isTaking: boolean;
}

const TableRow = memo(<Row,>({ id, row, columns, first, end, place, isSelected, isAt, isDraggable, isTaking }: TableRowProps<Row>) => (
  <div
    id={id} role="row" aria-rowindex={place} aria-selected={isSelected} draggable={isDraggable}
    className={classes('data-table__row', isAt && 'is-at', isTaking && 'is-taking')}
  >
    {columns.map((column, index) => (index === 0 || (index >= first && index < end)) && (
      <div
        key={column.id} role="gridcell" aria-colindex={index + 1} className={classes('mv-cut', column.isAtEnd && 'is-end')} style={{ gridColumn: index + 1 }}
      >
        {column.cell(row, isAt)}
      </div>
    ))}
  </div>
)) as <Row>(props: TableRowProps<Row>) => ReactNode;

interface HeadingProps<Row> extends Pick<DataTableProps<Row>, 'sort' | 'onSort'> {
  column: TableColumn<Row>;
  /** Tab leads here; arrows lead on to the others. */
  isStop: boolean;
}

function Heading<Row>({ column: { id, heading, isAtEnd }, isStop, sort, onSort }: HeadingProps<Row>) {
  const sorted = id === sort?.column ? sort : undefined;
  return (
    <div role="columnheader" className={classes(isAtEnd && 'is-end')} aria-sort={sorted && (sorted.ascending ? 'ascending' : 'descending')}>
      {onSort ? (
        <button type="button" tabIndex={isStop ? 0 : -1} onClick={() => onSort({ column: id, ascending: !sorted?.ascending })}>
          <span className="mv-cut">{heading}</span>
          {sorted && <EditorIcon name={sorted.ascending ? 'caret-up' : 'caret-down'} size={10} />}
        </button>
      ) : heading}
    </div>
  );
}

const isOnControl = (event: SyntheticEvent): boolean => around(event, 'button') !== null;

/** Facts in columns, thousands of rows of them. It draws only what is in sight. */
export function DataTable<Row>({
  label, panel, columns, rows, keyOf, selected, onSelect, onOpen, onMenu, onDrag, dropOn, sort, onSort,
}: DataTableProps<Row>) {
  const id = useId();
  const list = useRef<VirtualListHandle>(null);
  const [headings, inSight] = useColumnsInSight(columns.length);
  const hasKeys = useApp((state) => state.focusedPanel === panel);
  const chosen = new Set(selected);
  const last = selected.at(-1);
  const at = last === undefined ? -1 : rows.findIndex((row) => keyOf(row) === last);
  const placeFor = usePlace(rows, keyOf, at);

  // What was selected elsewhere comes into sight, and stays where it is when it was pressed here. Of everything, nothing is sought.
  const reveal = useEffectEvent(() => { if (at >= 0 && selected.length < rows.length) list.current?.reveal(at); });
  // React is still busy with this drawing, and the list draws at once.
  useEffect(() => queueMicrotask(reveal), [last]);

  const rowUnder = (event: SyntheticEvent): Row | undefined => {
    const place = around(event, '.data-table__row')?.ariaRowIndex;
    return place ? rows[Number(place) - 2] : undefined;
  };
  const [taking, dropHandlers] = useDropTarget((event) => {
    const row = rowUnder(event);
    const drop = row === undefined ? undefined : dropOn?.(row, event);
    return drop && { key: keyOf(row!), drop };
  });
  /** Hears of what happens on rows alone. */
  const onRow = <E extends SyntheticEvent>(act: (row: Row, event: E) => void) => (event: E): void => {
    const row = rowUnder(event);
    if (row !== undefined) act(row, event);
  };
  const select = (row: Row, event: PressedKeys) => onSelect(pick(selected, keyOf(row), event, rows.map(keyOf)));

  useKeys('panel', (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return false;
    const row = rows[at];
    const target = rows[entryAfter(event.key, placeFor(event.key), rows.length) ?? -1];
    if (target) select(target, event);
    else if (row && event.key === 'Enter') onOpen(row);
    else if (row && isMenuKey(event)) {
      const { left = 0, bottom = 0 } = document.getElementById(`${id}-${at}`)?.getBoundingClientRect() ?? {};
      onMenu?.(row, { clientX: left, clientY: bottom, preventDefault: () => undefined });
    } else return false;
    return true;
  }, hasKeys);

  return (
    <VirtualList
      handle={list} count={rows.length} className="data-table" role="grid" aria-label={label} aria-rowcount={rows.length + 1}
      aria-colcount={columns.length} aria-multiselectable
      tabIndex={0} aria-activedescendant={at < 0 ? undefined : `${id}-${at}`}
      style={{ '--columns': columns.map(({ width }) => width).join(' ') } as CSSProperties}
      head={(
        <div ref={headings} role="row" aria-rowindex={1} className="data-table__head" onKeyDown={onSort && walkAlong}>
          {columns.map((column) => <Heading key={column.id} column={column} isStop={column.id === (sort?.column ?? columns[0]?.id)} sort={sort} onSort={onSort} />)}
        </div>
      )}
      onPointerDown={onRow((row, event) => {
        if (event.button === 0 && isWithMore(event)) select(row, event);
        else if (!chosen.has(keyOf(row))) onSelect([keyOf(row)]);
      })}
      // A press on something selected may begin to drag it all. Only one that doesn't selects the row alone.
      onClick={onRow((row, event) => { if (selected.length > 1 && !isWithMore(event) && !isOnControl(event)) onSelect([keyOf(row)]); })}
      onDoubleClick={onRow((row, event) => { if (!isOnControl(event)) onOpen(row); })}
      // Tab through a row's cells scrolls to the last ones. Whoever has walked on finds the names again.
      onBlur={({ currentTarget, relatedTarget }) => { if (isWalking() && !currentTarget.contains(relatedTarget)) currentTarget.scrollLeft = 0; }}
      onContextMenu={onMenu && onRow((row, event) => {
        event.stopPropagation();
        onMenu(row, event);
      })}
      {...dropHandlers}
      onDragStart={onDrag && onRow(onDrag)}
    >
      {(index) => {
        const row = rows[index];
        return row !== undefined && (
          <TableRow
            key={keyOf(row)} id={`${id}-${index}`} row={row} columns={columns} place={index + 2} isSelected={chosen.has(keyOf(row))} isAt={index === at}
            isDraggable={onDrag !== undefined} isTaking={keyOf(row) === taking}
            // Tab leads into all cells of the row that has the keyboard.
            {...index === at ? { first: 0, end: columns.length } : inSight}
          />
        );
      }}
    </VirtualList>
  );
}
