import { host } from '../../core/host/hostAdapter';

/** Milliseconds between looks. */
const LOOK_MS = 3000;

/** Watches files: a disk may go and come back, and another program finish what it writes. */
export class FileWatch {
  private paths: readonly string[] = [];
  /** What each was like when it was last looked at; empty for those that were gone. */
  private readonly stamps = new Map<string, string>();
  private isLooking = false;

  /** `onChange` is called when one of them is gone, there again, or another. */
  constructor(private readonly onChange: () => void) {}

  /** Watches these from now on, in place of those before. */
  watch(paths: readonly string[]): void {
    this.paths = paths;
    if (!this.isLooking) void this.look();
  }

  private async look(): Promise<void> {
    this.isLooking = true;
    while (this.paths.length > 0) {
      const now = await Promise.all(this.paths.map(async (path) => [path, await host.media.stamp(path).catch(() => '')] as const));
      const hasChanged = now.some(([path, stamp]) => (this.stamps.has(path) ? this.stamps.get(path) !== stamp : stamp === ''));
      for (const [path, stamp] of now) this.stamps.set(path, stamp);
      if (hasChanged) this.onChange();
      await new Promise((resolve) => { setTimeout(resolve, LOOK_MS); });
    }
    this.stamps.clear();
    this.isLooking = false;
  }
}
