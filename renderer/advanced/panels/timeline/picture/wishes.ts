import type { Queued } from '../../../../media/strips/workQueue';

type Ask = () => Queued<unknown>;

/** What rows lack to be drawn whole. Whoever isn't in sight any more wishes for nothing. */
export class Wishes {
  /** By row: how to take back what it waits for, by name. */
  private readonly rows = new Map<string, Map<string, () => void>>();

  /** `arrived`: a row got something. */
  constructor(private readonly arrived: (row: string) => void) {}

  /** Says what a row lacks now, by name, in place of what it lacked before. */
  renew(row: string, lacks: ReadonlyMap<string, Ask>): void {
    const before = this.rows.get(row);
    const now = new Map<string, () => void>();
    this.rows.set(row, now);
    for (const [name, ask] of lacks) {
      const waiting = before?.get(name);
      if (waiting) {
        now.set(name, waiting);
        continue;
      }
      const { value, drop } = ask();
      now.set(name, drop);
      // A file that can't be read is tried anew once its row comes into sight again.
      void value.then((found) => { if (found !== null && this.rows.get(row)?.get(name) === drop) this.arrived(row); });
    }
    for (const [name, drop] of before ?? []) if (!now.has(name)) drop();
  }

  /** Leaves the wishes of these rows alone. */
  keepOnly(rows: ReadonlySet<string>): void {
    for (const row of this.rows.keys()) {
      if (rows.has(row)) continue;
      this.renew(row, new Map());
      this.rows.delete(row);
    }
  }
}
