import { host } from '../../core/host/hostAdapter';

/** Milliseconds between looks for files that are gone or damaged. */
const LOOK_MS = 3000;

/** Watches the files that a picture lacks: a disk may come back, and another program finish what it writes. */
export class LostFiles {
  private paths: readonly string[] = [];
  /** What each was like when it was last looked at; empty for those that were gone. */
  private readonly stamps = new Map<string, string>();
  private isLooking = false;

  /** `onBack` is called when one of them is there again, or another. */
  constructor(private readonly onBack: () => void) {}

  /** Watches these from now on, in place of those before. */
  watch(paths: readonly string[]): void {
    this.paths = paths;
    if (!this.isLooking) void this.look();
  }

  private async look(): Promise<void> {
    this.isLooking = true;
    while (this.paths.length > 0) {
      const now = await Promise.all(this.paths.map(async (path) => [path, await host.media.stamp(path).catch(() => '')] as const));
      const isBack = now.some(([path, stamp]) => stamp !== '' && (this.stamps.get(path) ?? stamp) !== stamp);
      for (const [path, stamp] of now) this.stamps.set(path, stamp);
      if (isBack) this.onBack();
      await new Promise((resolve) => { setTimeout(resolve, LOOK_MS); });
    }
    this.stamps.clear();
    this.isLooking = false;
  }
}
