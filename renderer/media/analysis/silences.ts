/** Seconds over which loudness is measured. */
const WINDOW = 0.02;
/** Share of a recording that is no louder than its loud parts are taken to be. */
const LOUD = 0.9;

/** From and to, in seconds. */
export type SecondsRange = [from: number, to: number];

export interface SilenceOptions {
  /** How much quieter than the loud parts silence is, in dB. */
  belowDb: number;
  /** The shortest pause. */
  minSeconds: number;
  /** What is left of a pause on each side where sound is. */
  padSeconds: number;
}

const DEFAULTS: SilenceOptions = { belowDb: 30, minSeconds: 0.6, padSeconds: 0.12 };

/** Finds the pauses of a recording while it is read, so that a long one never lies in memory. */
export class PauseFinder {
  private readonly size: number;
  private readonly levels: number[] = [];
  private sum = 0;
  private count = 0;

  constructor(sampleRate: number) {
    this.size = Math.max(1, Math.round(sampleRate * WINDOW));
  }

  /** Takes the samples that follow, one array for each channel. */
  add(channels: readonly Float32Array[]): void {
    const length = channels[0]?.length ?? 0;
    for (let i = 0; i < length; i++) {
      for (const samples of channels) this.sum += samples[i]! * samples[i]!;
      if (++this.count < this.size) continue;
      this.levels.push(10 * Math.log10(this.sum / (this.size * channels.length) + 1e-12));
      this.sum = this.count = 0;
    }
  }

  /** The pauses of what was heard so far, in order. */
  silences(options: Partial<SilenceOptions> = {}): SecondsRange[] {
    const { belowDb, minSeconds, padSeconds } = { ...DEFAULTS, ...options };
    const { levels } = this;
    const loud = Float64Array.from(levels).sort()[Math.floor(levels.length * LOUD)] ?? -100;
    const least = Math.round(minSeconds / WINDOW);
    // What is left over after the last window belongs to that.
    const end = (levels.length + this.count / this.size) * WINDOW;
    const ranges: SecondsRange[] = [];
    let start = 0;
    for (let at = 0; at <= levels.length; at++) {
      if (at < levels.length && levels[at]! < loud - belowDb) continue;
      if (at - start >= least && at > start) {
        const from = start * WINDOW + (start === 0 ? 0 : padSeconds);
        const to = at === levels.length ? end : at * WINDOW - padSeconds;
        if (to - from > 0.05) ranges.push([from, to]);
      }
      start = at + 1;
    }
    return ranges;
  }
}

/** The pauses of a recording in one channel. */
export function findSilences(
  samples: Float32Array, sampleRate: number, options: Partial<SilenceOptions> = {},
): SecondsRange[] {
  const finder = new PauseFinder(sampleRate);
  finder.add([samples]);
  return finder.silences(options);
}
