import { biquadCoefficients, FLAT_Q, runBiquad } from './biquad';

/** Drives a sound into a curve that adds harmonics. `soft` is the curve of every unknown name. */
export function saturate(samples: Float32Array, drive: number, curve: string, mix: number): void {
  const strength = 1 + 24 * drive;
  const shape = shapeOf(curve);
  const level = mix / Math.tanh(Math.min(strength, 1));
  for (let i = 0; i < samples.length; i++) {
    samples[i] = samples[i]! * (1 - mix) + shape(samples[i]! * strength) * level;
  }
}

function shapeOf(curve: string): (value: number) => number {
  switch (curve) {
    case 'hard': return (value) => Math.min(1, Math.max(-1, value));
    case 'tube': return (value) => value >= 0 ? Math.tanh(value) : 0.85 * Math.tanh(0.7 * value);
    case 'fuzz': return (value) => Math.sign(value) * (1 - Math.exp(-Math.abs(value)));
    default: return Math.tanh;
  }
}

/** Adds harmonics of the treble above the cutoff. */
export function excite(samples: Float32Array, sampleRate: number, mode: string, amount: number, cutoffHz = 3000): void {
  if (amount <= 0) return;
  const treble = samples.slice();
  runBiquad(treble, biquadCoefficients('highpass', cutoffHz, FLAT_Q, sampleRate));
  const harmonics = harmonicsOf(mode);
  for (let i = 0; i < samples.length; i++) samples[i]! += harmonics(treble[i]!) * amount;
}

function harmonicsOf(mode: string): (value: number) => number {
  switch (mode) {
    case 'retro': return (value) => 1.5 * value * Math.abs(value);
    case 'tape': return (value) => Math.tanh(3 * value) - value;
    default: return (value) => Math.tanh(2 * value) - value + 0.5 * value * Math.abs(value);
  }
}

/** Changes how far left and right stand apart: -1 makes them one, 1 doubles their difference. */
export function widen(channels: Float32Array[], amount: number): void {
  const [left, right] = channels;
  if (!left || !right || amount === 0) return;
  for (let i = 0; i < left.length; i++) {
    const middle = (left[i]! + right[i]!) / 2;
    const side = (left[i]! - right[i]!) / 2 * (1 + amount);
    left[i] = middle + side;
    right[i] = middle - side;
  }
}
