import { faultIn } from '../bridge/faults';

/** Milliseconds without sound after which the speakers rest. Waking them takes a moment. */
const PATIENCE_MS = 10_000;
/** Milliseconds after which a device that failed is tried again, or the one that took its place. */
const RETRY_MS = 500;

/** The way out of the program for sound: one audio context, at the sample rate of what was played last. */
export class Speakers {
  /** Samples that go to the device at once: more are safer, fewer are heard sooner. Absent: enough for a busy computer. */
  bufferSize: number | undefined;
  private open: { context: AudioContext; output: AudioNode; bufferSize?: number } | undefined;
  private users = 0;
  private resting: ReturnType<typeof setTimeout> | undefined;

  /** `wire` puts something between the sounds and the speakers, such as meters, and answers where sounds go in. */
  constructor(private readonly wire: (context: AudioContext) => AudioNode = ({ destination }) => destination) {}

  /** Makes them ready for sound. Call `rest` when it has ended. */
  wake(sampleRate: number): { context: AudioContext; output: AudioNode; rest: () => void } {
    clearTimeout(this.resting);
    const { bufferSize } = this;
    if (this.open && (this.open.context.sampleRate !== sampleRate || this.open.bufferSize !== bufferSize)) {
      void this.open.context.close().catch(faultIn('Closing the sound'));
      this.open = undefined;
    }
    if (!this.open) {
      const latencyHint = bufferSize === undefined ? 'playback' : bufferSize / sampleRate;
      const context = new AudioContext({ sampleRate, latencyHint });
      this.open = { context, output: this.wire(context), bufferSize };
      context.addEventListener('error', () => setTimeout(() => this.tryAgain(context), RETRY_MS));
    }
    const { context, output } = this.open;
    // Refused until the person has touched the page. The context's clock then stands.
    void context.resume().catch(() => undefined);
    this.users += 1;
    let isUsed = true;
    const rest = () => {
      if (!isUsed) return;
      isUsed = false;
      this.users -= 1;
      if (this.users === 0) this.resting = setTimeout(() => void context.suspend().catch(() => undefined), PATIENCE_MS);
    };
    return { context, output, rest };
  }

  /** A device that fails stops the context, its clock, and the film that follows it. */
  private tryAgain(context: AudioContext): void {
    if (this.open?.context !== context) return;
    if (this.users === 0) this.dispose();
    // Only a context that was put to rest wakes again. If that fails too, it says so by another error.
    else void context.suspend().then(() => context.resume()).catch(() => undefined);
  }

  dispose(): void {
    clearTimeout(this.resting);
    void this.open?.context.close().catch(faultIn('Closing the sound'));
    this.open = undefined;
  }
}
