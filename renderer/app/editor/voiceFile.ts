import { invokeMain } from '../../bridge/invoke';

/** So many parts of a recording are written at once: some seconds of speech, which is what a crash can take. */
const AT_ONCE = 10;

/** The file of a recording. It grows while somebody speaks. */
export class VoiceFile {
  private readonly parts: Blob[] = [];
  private written = 0;
  private path: string | undefined;
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly projectName: string) {}

  add(part: Blob): void {
    this.parts.push(part);
    // Who stops is told of what still fails then.
    if (this.parts.length % AT_ONCE === 0) this.finish().catch(() => undefined);
  }

  /** Writes what isn't in the file yet, and answers its path. */
  finish(): Promise<string> {
    const path = this.last.then(() => this.writeRest());
    this.last = path.catch(() => undefined);
    return path;
  }

  private async writeRest(): Promise<string> {
    const { path, parts: { length } } = this;
    if (path !== undefined && this.written === length) return path;
    const data = new Uint8Array(await new Blob(this.parts.slice(this.written, length)).arrayBuffer());
    try {
      this.path = await invokeMain<string>('voice:save', { data, name: this.projectName, path });
      this.written = length;
      return this.path;
    } catch (error) {
      if (path === undefined) throw error;
      // The file has gone, or holds half of this part: all that was said goes into another one.
      [this.path, this.written] = [undefined, 0];
      return this.writeRest();
    }
  }
}
