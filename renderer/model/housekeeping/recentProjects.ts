export interface RecentEntry {
  path: string;
  name: string;
  /** Milliseconds since the epoch. */
  openedAt: number;
  sequenceCount: number;
}

/** The list with the entry in front, each path once. Paths are compared as they are written. */
export function prependRecent(list: readonly RecentEntry[], entry: RecentEntry, max = 20): RecentEntry[] {
  return [entry, ...list.filter((old) => old.path !== entry.path)].slice(0, max);
}
