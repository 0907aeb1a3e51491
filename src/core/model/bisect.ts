/** How many items of an ascending list lie at or below the limit. */
export function countUpTo<T>(items: readonly T[], limit: number, valueOf: (item: T) => number): number {
  let [from, to] = [0, items.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (valueOf(items[middle]!) <= limit) from = middle + 1;
    else to = middle;
  }
  return from;
}
