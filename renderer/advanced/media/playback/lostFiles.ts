import { host } from '../../core/host/hostAdapter';

/** Milliseconds between looks for files that are gone. */
const LOOK_MS = 3000;

/** Watches for files that a picture lacks. */
export class LostFiles {
  private paths: readonly string[] = [];
  /** Those that were really gone: a damaged file is there all the time. */
  private readonly gone = new Set<string>();
  private isLooking = false;

  /** `onBack` is called when one of them is there again. */
  constructor(private readonly onBack: () => void) {}

  /** Watches these from now on, in place of those before. */
  watch(paths: readonly string[]): void {
    this.paths = paths;
    if (!this.isLooking) void this.look();
  }

  private async look(): Promise<void> {
    this.isLooking = true;
    while (this.paths.length > 0) {
      const isThere = await Promise.all(this.paths.map((path) => host.media.exists(path).catch(() => false)));
      const back = this.paths.filter((path, at) => isThere[at] && this.gone.has(path));
      this.paths.forEach((path, at) => { if (!isThere[at]) this.gone.add(path); });
      for (const path of back) this.gone.delete(path);
      if (back.length > 0) this.onBack();
      await new Promise((resolve) => { setTimeout(resolve, LOOK_MS); });
    }
    this.isLooking = false;
  }
}
