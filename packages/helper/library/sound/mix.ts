/** Samples a second of everything in the library. */
export const RATE = 48_000;

/** A mono sound, about −1 to 1. */
export type Voice = Float32Array;

/** A stereo sound that is put together from voices. The tails of a loop run on into its start. */
export class Mix {
  readonly left: Float32Array;
  readonly right: Float32Array;

  constructor(readonly seconds: number, readonly loops: boolean) {
    const length = Math.round(seconds * RATE);
    this.left = new Float32Array(length);
    this.right = new Float32Array(length);
  }

  get length(): number {
    return this.left.length;
  }

  /** Adds a voice at a time in seconds; `pan` goes from −1 (left) to 1. */
  add(voice: Voice, at: number, gain = 1, pan = 0): void {
    const toLeft = gain * Math.cos((pan + 1) * Math.PI / 4);
    const toRight = gain * Math.sin((pan + 1) * Math.PI / 4);
    let place = Math.round(at * RATE);
    for (const sample of voice) {
      if (place >= this.length) {
        if (!this.loops) return;
        place -= this.length;
      }
      this.left[place]! += sample * toLeft;
      this.right[place]! += sample * toRight;
      place++;
    }
  }

  /** Adds another mix of the same length. */
  addMix(other: Mix, gain = 1): void {
    for (let i = 0; i < this.length; i++) {
      this.left[i]! += other.left[i]! * gain;
      this.right[i]! += other.right[i]! * gain;
    }
  }
}

/** Makes a voice sample by sample; `sound` takes the time in seconds. */
export function voice(seconds: number, sound: (time: number) => number): Voice {
  return Float32Array.from({ length: Math.round(seconds * RATE) }, (_, index) => sound(index / RATE));
}

/** Even noise that is the same at every run. */
export function noise(seed = 1): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) | 0;
    return state / 0x8000_0000;
  };
}

/** A filter that lets through what lies below a frequency. The higher `resonance`, the more it rings there. */
export function lowpass(resonance = 0.7): (input: number, frequency: number) => number {
  let low = 0;
  let band = 0;
  return (input, frequency) => {
    const step = 2 * Math.sin(Math.PI * Math.min(0.16, frequency / RATE));
    low += step * band;
    band += step * (input - low - band / resonance);
    return low;
  };
}

/** What a lowpass filter takes away. */
export function highpass(frequency: number): (input: number) => number {
  const pass = lowpass();
  return (input) => input - pass(input, frequency);
}
