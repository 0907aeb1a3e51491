interface Entry<T> {
  value: Promise<T>;
  /** 0 until it has arrived. */
  bytes: number;
}

/** Keeps what was made within a budget of bytes; what was not used for longest goes first. */
export class ByteCache<T> {
  private readonly entries = new Map<string, Entry<T>>();
  private held = 0;

  constructor(public budget: number, private readonly bytesOf: (value: T) => number) {}

  /** What is known under the key, or being made, else what `make` makes. Failures are not kept. */
  get(key: string, make: () => Promise<T>): Promise<T> {
    const known = this.entries.get(key);
    if (known) {
      this.entries.delete(key);
      this.entries.set(key, known);
      return known.value;
    }
    const entry: Entry<T> = { value: make(), bytes: 0 };
    this.entries.set(key, entry);
    entry.value.then((value) => {
      entry.bytes = this.bytesOf(value);
      this.held += entry.bytes;
      this.makeRoom();
    }, () => this.entries.delete(key));
    return entry.value;
  }

  private makeRoom(): void {
    for (const [key, entry] of this.entries) {
      if (this.held <= this.budget) return;
      if (entry.bytes === 0) continue;
      this.entries.delete(key);
      this.held -= entry.bytes;
    }
  }
}

export const bytesOfChannels = (channels: Float32Array[]): number =>
  channels.reduce((sum, samples) => sum + samples.byteLength, 0);
