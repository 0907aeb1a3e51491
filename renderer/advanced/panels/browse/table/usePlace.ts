import { useEffect, useRef } from 'react';

const BACKWARDS: ReadonlySet<string> = new Set(['ArrowUp', 'ArrowLeft', 'PageUp']);

/**
 * From which entry of a list a key leads on: from the one at `at`, or from between its neighbours once that was deleted. -1 while
 * the keyboard is on none.
 */
export function usePlace<Row>(rows: readonly Row[], keyOf: (row: Row) => string, at: number): (key: string) => number {
  const beside = useRef<readonly [before?: Row, after?: Row]>([]);
  useEffect(() => { if (at >= 0) beside.current = [rows[at - 1], rows[at + 1]]; }, [rows, at]);
  return (key) => {
    if (at >= 0) return at;
    const [before, after] = beside.current;
    const placeOf = (row?: Row) => (row === undefined ? -1 : rows.findIndex((other) => keyOf(other) === keyOf(row)));
    const gap = placeOf(after) >= 0 ? placeOf(after) : placeOf(before) + 1;
    return BACKWARDS.has(key) ? gap : gap - 1;
  };
}
