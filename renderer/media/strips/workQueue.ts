interface Job {
  run: () => Promise<void>;
  /** How many still want its result. */
  wanted: number;
}

export interface Queued<Result> {
  value: Promise<Result>;
  /** The result is no longer wanted: work that nobody else wants and that hasn't begun is left out. */
  drop: () => void;
}

/**
 * Does slow work once for each key, a few at a time, the newest wish first: that is what a person looks at now. Results
 * are kept; a failure counts as null, and is tried anew when somebody asks again.
 */
export class WorkQueue<Result> {
  private readonly results = new Map<string, Promise<Result | null>>();
  /** Work that waits, oldest first. */
  private readonly waiting = new Map<string, Job>();
  private running = 0;

  constructor(private readonly atOnce: number) {}

  ask(key: string, work: () => Promise<Result | null>): Queued<Result | null> {
    const known = this.waiting.get(key);
    const value = this.results.get(key) ?? this.enqueue(key, work);
    if (known) {
      known.wanted += 1;
      this.waiting.delete(key);
      this.waiting.set(key, known);
    }
    let isWanted = true;
    const drop = () => {
      const job = isWanted ? this.waiting.get(key) : undefined;
      isWanted = false;
      if (!job || --job.wanted > 0) return;
      this.waiting.delete(key);
      this.results.delete(key);
    };
    return { value, drop };
  }

  private enqueue(key: string, work: () => Promise<Result | null>): Promise<Result | null> {
    const result = new Promise<Result | null>((resolve) => {
      const fail = () => {
        this.results.delete(key);
        resolve(null);
      };
      this.waiting.set(key, { wanted: 1, run: () => work().then(resolve, fail) });
    });
    this.results.set(key, result);
    // Wishes of the same moment are sorted before the first is granted.
    queueMicrotask(() => this.next());
    return result;
  }

  private next(): void {
    if (this.running >= this.atOnce) return;
    const [key, job] = [...this.waiting].at(-1) ?? [];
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
