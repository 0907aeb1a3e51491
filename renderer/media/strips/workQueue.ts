interface Job {
  run: () => Promise<void>;
  /** How many still want its result. */
  wanted: number;
  /** When it was asked for last. */
  moment: number;
}

interface Entry<Result> {
  promise: Promise<Result | null>;
  /** Absent until the work is done. */
  result?: Result | null;
  bytes: number;
}

export interface Queued<Result> {
  value: Promise<Result>;
  /** The result is no longer wanted: work that nobody else wants and that hasn't begun is left out. */
  drop: () => void;
}

/** What a queue keeps. */
export interface Room<Result> {
  /** Bytes; beyond them the results go that were asked for longest ago. */
  bytes: number;
  sizeOf(result: Result): number;
  /** Hears of each result once it is there. */
  kept?(): void;
}

/**
 * Does slow work once for each key, a few at a time, the newest wishes first: that is what a person looks at now. Those of one
 * moment, such as a screen that opens, are granted in their order. Results are kept while there is room; a failure counts as
 * null, and is tried anew when somebody asks again.
 */
export class WorkQueue<Result> {
  /** The one asked for last comes last. */
  private readonly entries = new Map<string, Entry<Result>>();
  /** Work that waits, oldest first. */
  private readonly waiting = new Map<string, Job>();
  /** Counts on whenever all have asked who do so at once. */
  private moment = 0;
  private running = 0;
  private bytes = 0;
  private resting?: ReturnType<typeof setTimeout>;

  constructor(private readonly atOnce: number, private readonly room: Room<Result>) {}

  /** A result that is there already, without a wait; undefined when it has to be asked for. */
  known(key: string): Result | null | undefined {
    return this.touch(key)?.result;
  }

  ask(key: string, work: () => Promise<Result | null>): Queued<Result | null> {
    const known = this.waiting.get(key);
    const value = (this.touch(key) ?? this.enqueue(key, work)).promise;
    if (known) {
      known.wanted += 1;
      known.moment = this.moment;
      this.waiting.delete(key);
      this.waiting.set(key, known);
    }
    let job = this.waiting.get(key);
    const drop = () => {
      // After `clear`, others may wait for the same thing anew.
      const dropped = job === this.waiting.get(key) ? job : undefined;
      job = undefined;
      if (!dropped || --dropped.wanted > 0) return;
      this.waiting.delete(key);
      this.entries.delete(key);
    };
    return { value, drop };
  }

  /** Begins nothing for so many milliseconds from now: the page has something more urgent to do. */
  rest(milliseconds: number): void {
    clearTimeout(this.resting);
    this.resting = setTimeout(() => {
      this.resting = undefined;
      this.next();
    }, milliseconds);
  }

  /** Forgets what is done or has begun, so that it is done anew for whoever asks next. */
  clear(): void {
    for (const key of this.entries.keys()) if (!this.waiting.has(key)) this.entries.delete(key);
    this.bytes = 0;
  }

  private touch(key: string): Entry<Result> | undefined {
    const entry = this.entries.get(key);
    if (!entry) return undefined;
    this.entries.delete(key);
    this.entries.set(key, entry);
    return entry;
  }

  private enqueue(key: string, work: () => Promise<Result | null>): Entry<Result> {
    const entry: Entry<Result> = { bytes: 0, promise: new Promise((resolve) => {
      const keep = (result: Result | null) => {
        if (this.entries.get(key) !== entry) {
          resolve(result);
          return;
        }
        entry.result = result;
        entry.bytes = result === null ? 0 : this.room.sizeOf(result);
        this.bytes += entry.bytes;
        this.makeRoom();
        this.room.kept?.();
        resolve(result);
      };
      const fail = () => {
        if (this.entries.get(key) === entry) this.entries.delete(key);
        resolve(null);
      };
      this.waiting.set(key, { wanted: 1, moment: this.moment, run: () => work().then(keep, fail) });
    }) };
    this.entries.set(key, entry);
    queueMicrotask(() => {
      this.moment += 1;
      this.next();
    });
    return entry;
  }

  private makeRoom(): void {
    for (const [key, { bytes }] of this.entries) {
      if (this.bytes <= this.room.bytes) return;
      if (bytes === 0) continue;
      this.entries.delete(key);
      this.bytes -= bytes;
    }
  }

  private next(): void {
    if (this.resting !== undefined || this.running >= this.atOnce) return;
    const waiting = [...this.waiting];
    const newest = waiting.at(-1)?.[1].moment;
    const [key, job] = waiting.find(([, { moment }]) => moment === newest) ?? [];
    if (key === undefined || !job) return;
    this.waiting.delete(key);
    this.running += 1;
    void job.run().finally(() => {
      this.running -= 1;
      this.next();
    });
    this.next();
  }
}
