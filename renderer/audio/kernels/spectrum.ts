import { fft, fftSizeFor, hannWindow } from './fft';

/** Reads the magnitudes of one frame, from 0 Hz to half the sample rate in steps of `binWidth` Hz. May change them. */
export type SpectrumCallback = (magnitudes: Float64Array, frame: number, binWidth: number) => void;

/**
 * The spectra of the overlapping frames of a sound, four to a frame's length. Two frames are transformed at once, one
 * as the real, one as the imaginary part.
 */
class FrameWalk {
  private readonly real: Float64Array;
  private readonly imaginary: Float64Array;
  private readonly window: Float64Array;
  readonly hop: number;

  constructor(private readonly samples: Float32Array, readonly size: number) {
    this.real = new Float64Array(size);
    this.imaginary = new Float64Array(size);
    this.window = hannWindow(size);
    this.hop = size / 4;
  }

  get frames(): number {
    return Math.ceil(this.samples.length / this.hop);
  }

  /** Transforms a frame and the next one and writes the magnitudes of both. */
  analyse(frame: number, magnitudes: Float64Array, nextMagnitudes: Float64Array): void {
    const { real, imaginary, size } = this;
    this.read(frame, real);
    this.read(frame + 1, imaginary);
    fft(real, imaginary);
    for (let k = 0; k <= size / 2; k++) {
      const mirrored = k === 0 ? 0 : size - k;
      const ar = real[k]!;
      const ai = imaginary[k]!;
      const br = real[mirrored]!;
      const bi = imaginary[mirrored]!;
      magnitudes[k] = Math.sqrt((ar + br) ** 2 + (ai - bi) ** 2) / 2;
      nextMagnitudes[k] = Math.sqrt((ai + bi) ** 2 + (ar - br) ** 2) / 2;
    }
  }

  /** Turns the pair just analysed back into sound, each bin scaled, and adds both frames to `output`. */
  resynthesise(frame: number, gains: Float64Array, nextGains: Float64Array, output: Float64Array): void {
    const { real, imaginary, size } = this;
    for (let k = 0; k <= size / 2; k++) {
      const mirrored = k === 0 ? 0 : size - k;
      const ar = real[k]!;
      const ai = imaginary[k]!;
      const br = real[mirrored]!;
      const bi = imaginary[mirrored]!;
      const gain = gains[k]! / 2;
      const nextGain = nextGains[k]! / 2;
      const pr = (ar + br) * gain;
      const pi = (ai - bi) * gain;
      const qr = (ai + bi) * nextGain;
      const qi = (br - ar) * nextGain;
      real[k] = pr - qi;
      imaginary[k] = pi + qr;
      real[mirrored] = pr + qi;
      imaginary[mirrored] = qr - pi;
    }
    fft(real, imaginary, true);
    this.add(frame, real, output);
    this.add(frame + 1, imaginary, output);
  }

  /** For each sample the squared windows that lie over it. */
  weights(): Float64Array {
    const weights = new Float64Array(this.samples.length);
    for (let frame = 0; frame < this.frames; frame++) this.add(frame, this.window, weights);
    return weights;
  }

  private read(frame: number, target: Float64Array): void {
    const start = frame * this.hop;
    const inside = Math.max(0, Math.min(this.size, this.samples.length - start));
    for (let i = 0; i < inside; i++) target[i] = this.samples[start + i]! * this.window[i]!;
    target.fill(0, inside);
  }

  private add(frame: number, values: Float64Array, output: Float64Array): void {
    const start = frame * this.hop;
    const inside = Math.min(this.size, output.length - start);
    for (let i = 0; i < inside; i++) output[start + i]! += values[i]! * this.window[i]!;
  }
}

/** Shows the spectrum of every frame and changes nothing. */
export function readSpectrum(
  samples: Float32Array,
  sampleRate: number,
  fftSize: number,
  callback: SpectrumCallback,
): void {
  const walk = new FrameWalk(samples, fftSizeFor(fftSize));
  const pair = [new Float64Array(walk.size / 2 + 1), new Float64Array(walk.size / 2 + 1)] as const;
  for (let frame = 0; frame < walk.frames; frame += 2) {
    walk.analyse(frame, ...pair);
    callback(pair[0], frame, sampleRate / walk.size);
    if (frame + 1 < walk.frames) callback(pair[1], frame + 1, sampleRate / walk.size);
  }
}

/**
 * Lets the callback change the loudness of every frequency over time and returns the new sound; phases stay as they
 * are. The first half of a frame comes out weakened, since fewer frames lie over it.
 */
export function processSpectrum(
  samples: Float32Array,
  sampleRate: number,
  fftSize: number,
  callback: SpectrumCallback,
): Float32Array {
  const walk = new FrameWalk(samples, fftSizeFor(fftSize));
  const bins = walk.size / 2 + 1;
  const output = new Float64Array(samples.length);
  const before = new Float64Array(bins);
  const nextBefore = new Float64Array(bins);
  const changed = new Float64Array(bins);
  const nextChanged = new Float64Array(bins);
  for (let frame = 0; frame < walk.frames; frame += 2) {
    walk.analyse(frame, before, nextBefore);
    changed.set(before);
    callback(changed, frame, sampleRate / walk.size);
    nextChanged.set(nextBefore);
    if (frame + 1 < walk.frames) callback(nextChanged, frame + 1, sampleRate / walk.size);
    toGains(changed, before);
    toGains(nextChanged, nextBefore);
    walk.resynthesise(frame, changed, nextChanged, output);
  }
  const weights = walk.weights();
  let largest = 0;
  for (const weight of weights) largest = Math.max(largest, weight);
  const least = Math.max(1e-6, largest / 2);
  const result = new Float32Array(samples.length);
  for (let i = 0; i < result.length; i++) result[i] = output[i]! / Math.max(weights[i]!, least);
  return result;
}

function toGains(changed: Float64Array, before: Float64Array): void {
  for (let k = 0; k < changed.length; k++) changed[k] = before[k]! > 1e-9 ? changed[k]! / before[k]! : 0;
}
