/** Remembers at which seconds of a file pictures were made, so that the nearest stands in for one that isn't there yet. */
export class Moments<Picture> {
  private readonly seconds = new Map<string, Set<number>>();

  /** `known`: the picture of that name at that time, unless it was let go meanwhile. */
  constructor(private readonly known: (name: string, seconds: number) => Picture | null | undefined) {}

  add(name: string, seconds: number): void {
    this.seconds.set(name, (this.seconds.get(name) ?? new Set()).add(seconds));
  }

  nearest(name: string, seconds: number): Picture | null {
    const times = this.seconds.get(name) ?? new Set();
    while (times.size > 0) {
      let nearest = Infinity;
      for (const at of times) if (Math.abs(at - seconds) < Math.abs(nearest - seconds)) nearest = at;
      const picture = this.known(name, nearest);
      if (picture) return picture;
      times.delete(nearest);
    }
    return null;
  }

  clear(): void {
    this.seconds.clear();
  }
}
