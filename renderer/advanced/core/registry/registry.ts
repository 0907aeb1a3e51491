/** What the files of one kind bring, each entry under its id. */
export class Registry<Entry> {
  private readonly entries = new Map<string, Entry>();

  constructor(private readonly what: string) {}

  /** Takes what `import.meta.glob` found: entries by id, by file. */
  add(files: Readonly<Record<string, Readonly<Record<string, Entry | undefined>>>>): void {
    for (const [file, entries] of Object.entries(files)) {
      for (const [id, entry] of Object.entries(entries)) {
        if (this.entries.has(id)) throw new Error(`${file}: another file has a ${this.what} "${id}".`);
        if (entry) this.entries.set(id, entry);
      }
    }
  }

  get(id: string): Entry | undefined {
    return this.entries.get(id);
  }

  get ids(): string[] {
    return [...this.entries.keys()];
  }
}
