import { faultIn } from '../bridge/faults';
import { invokeMain } from '../bridge/invoke';

declare global {
  interface AudioContext {
    /** Empty: the system's device. */
    readonly sinkId: string | object;
    setSinkId(id: string | { type: 'none' }): Promise<void>;
  }
}

/** Milliseconds without sound after which the speakers rest. Waking them takes a moment. */
const PATIENCE_MS = 10_000;
/** Milliseconds after which a device that failed is tried again, or the one that took its place. */
const RETRY_MS = 500;
/** Milliseconds between looks at the devices, while a hand moves through the film. */
const LOOK_MS = 1000;

let hadDevices = false;

/**
 * Whether the browser has lost the system's sound server, which starts anew after updates. It plays into nothing then, until its own
 * program for sound starts anew, too.
 */
async function hasLostDevices(): Promise<boolean> {
  const areThere = (await navigator.mediaDevices.enumerateDevices()).some(({ kind }) => kind === 'audiooutput');
  hadDevices ||= areThere;
  return hadDevices && !areThere;
}

/** The way out of the program for sound: one audio context, at the sample rate of what was played last. */
export class Speakers {
  /** Samples that go to the device at once: more are safer, fewer are heard sooner. Absent: enough for a busy computer. */
  bufferSize: number | undefined;
  private open: { context: AudioContext; output: AudioNode; bufferSize?: number } | undefined;
  private users = 0;
  private resting: ReturnType<typeof setTimeout> | undefined;
  private lastLook = -Infinity;
  private isTrying = false;

  /** `wire` puts something between the sounds and the speakers, such as meters, and answers where sounds go in. */
  constructor(private readonly wire: (context: AudioContext) => AudioNode = ({ destination }) => destination) {}

  /** Makes them ready for sound. Call `rest` when it has ended. */
  wake(sampleRate: number): { context: AudioContext; output: AudioNode; rest: () => void } {
    clearTimeout(this.resting);
    const { bufferSize, open: { context: before } = {} } = this;
    const isMute = before?.sinkId !== '' && this.users === 0;
    if (before && (before.sampleRate !== sampleRate || isMute || this.open!.bufferSize !== bufferSize)) {
      void before.close().catch(faultIn('Closing the sound'));
      this.open = undefined;
    }
    if (!this.open) {
      const latencyHint = bufferSize === undefined ? 'playback' : bufferSize / sampleRate;
      const context = new AudioContext({ sampleRate, latencyHint });
      this.open = { context, output: this.wire(context), bufferSize };
      context.addEventListener('error', () => void this.tryAgain(context).catch(() => undefined));
    }
    const { context, output } = this.open;
    // Who plays something else meanwhile closes the context.
    void this.look(context).catch(() => undefined);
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

  private async look(context: AudioContext): Promise<void> {
    if (performance.now() - this.lastLook < LOOK_MS) return;
    this.lastLook = performance.now();
    if (await hasLostDevices()) await this.tryAgain(context);
  }

  /** A device that fails stops the context, its clock, and the film that follows it: that goes on in silence until there is one again. */
  private async tryAgain(context: AudioContext): Promise<void> {
    if (this.isTrying || this.open?.context !== context) return;
    if (this.users === 0) return this.dispose();
    this.isTrying = true;
    try {
      await context.setSinkId({ type: 'none' });
      await context.resume();
      const isWanted = () => this.users > 0 && this.open?.context === context;
      while (context.sinkId !== '' && isWanted()) {
        if (await hasLostDevices() && isWanted()) await invokeMain('app:restartSound');
        await new Promise((wait) => { setTimeout(wait, RETRY_MS); });
        await context.setSinkId('').catch(() => undefined);
      }
      await context.resume();
    } finally {
      this.isTrying = false;
    }
  }

  dispose(): void {
    clearTimeout(this.resting);
    void this.open?.context.close().catch(faultIn('Closing the sound'));
    this.open = undefined;
  }
}
