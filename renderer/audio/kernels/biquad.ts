/** A second-order filter, divided by a0. */
export interface BiquadCoefficients {
  b0: number;
  b1: number;
  b2: number;
  a1: number;
  a2: number;
}

/** The last two inputs and outputs. */
export interface BiquadState {
  x1: number;
  x2: number;
  y1: number;
  y2: number;
}

export type BiquadType =
  | 'lowpass' | 'highpass' | 'bandpass' | 'bandstop' | 'notch' | 'peaking' | 'lowshelf' | 'highshelf' | 'allpass';

/** The Q of a filter without a resonance. */
export const FLAT_Q = 0.707;

/**
 * Designs a filter after the audio EQ cookbook. `frequency` is kept below half the sample rate, `gainDb` serves the
 * shelves and the peak. An unknown type lets everything pass.
 */
export function biquadCoefficients(
  type: string,
  frequency: number,
  q: number,
  sampleRate: number,
  gainDb = 0,
): BiquadCoefficients {
  const w0 = 2 * Math.PI * Math.min(sampleRate / 2 - 1, Math.max(1, frequency)) / sampleRate;
  const cos = Math.cos(w0);
  const alpha = Math.sin(w0) / (2 * Math.max(0.05, q));
  const a = 10 ** (gainDb / 40);
  switch (type as BiquadType) {
    case 'lowpass': return normalised([(1 - cos) / 2, 1 - cos, (1 - cos) / 2], [1 + alpha, -2 * cos, 1 - alpha]);
    case 'highpass': return normalised([(1 + cos) / 2, -1 - cos, (1 + cos) / 2], [1 + alpha, -2 * cos, 1 - alpha]);
    case 'bandpass': return normalised([alpha, 0, -alpha], [1 + alpha, -2 * cos, 1 - alpha]);
    case 'bandstop':
    case 'notch': return normalised([1, -2 * cos, 1], [1 + alpha, -2 * cos, 1 - alpha]);
    case 'allpass': return normalised([1 - alpha, -2 * cos, 1 + alpha], [1 + alpha, -2 * cos, 1 - alpha]);
    case 'peaking':
      return normalised([1 + alpha * a, -2 * cos, 1 - alpha * a], [1 + alpha / a, -2 * cos, 1 - alpha / a]);
    case 'lowshelf': return shelf(a, cos, alpha);
    case 'highshelf': {
      // A low shelf mirrored at a quarter of the sample rate.
      const { b0, b1, b2, a1, a2 } = shelf(a, -cos, alpha);
      return { b0, b1: -b1, b2, a1: -a1, a2 };
    }
    default: return { b0: 1, b1: 0, b2: 0, a1: 0, a2: 0 };
  }
}

function shelf(a: number, cos: number, alpha: number): BiquadCoefficients {
  const slope = 2 * Math.sqrt(a) * alpha;
  return normalised(
    [a * (a + 1 - (a - 1) * cos + slope), 2 * a * (a - 1 - (a + 1) * cos), a * (a + 1 - (a - 1) * cos - slope)],
    [a + 1 + (a - 1) * cos + slope, -2 * (a - 1 + (a + 1) * cos), a + 1 + (a - 1) * cos - slope],
  );
}

type Three = [number, number, number];

function normalised([b0, b1, b2]: Three, [a0, a1, a2]: Three): BiquadCoefficients {
  return { b0: b0 / a0, b1: b1 / a0, b2: b2 / a0, a1: a1 / a0, a2: a2 / a0 };
}

/** Seconds until a filter that hears nothing more has fallen by 60 dB. Narrow ones and strong boosts of low tones take long. */
export function ringSeconds(type: string, frequency: number, q: number, gainDb = 0): number {
  const sampleRate = 48_000;
  const { a1, a2 } = biquadCoefficients(type, frequency, q, sampleRate, gainDb);
  const bend = a1 * a1 - 4 * a2;
  // What is left of it from one sample to the next.
  const kept = bend < 0 ? Math.sqrt(a2) : (Math.abs(a1) + Math.sqrt(bend)) / 2;
  return kept > 0 ? Math.log(0.001) / Math.log(kept) / sampleRate : 0;
}

/** What rings on below this is dropped after some samples: numbers next to nothing are many times slower. */
const INAUDIBLE = 1e-20;
const PIECE = 1024;

/** Filters in place and leaves where it ended in `state`. */
export function runBiquad(
  samples: Float32Array,
  { b0, b1, b2, a1, a2 }: BiquadCoefficients,
  state: BiquadState = { x1: 0, x2: 0, y1: 0, y2: 0 },
): void {
  let { x1, x2, y1, y2 } = state;
  for (let start = 0; start < samples.length; start += PIECE) {
    const end = Math.min(samples.length, start + PIECE);
    for (let i = start; i < end; i++) {
      const x = samples[i]!;
      const y = b0 * x + b1 * x1 + b2 * x2 - a2 * y2 - a1 * y1;
      x2 = x1;
      x1 = x;
      y2 = y1;
      y1 = y;
      samples[i] = y;
    }
    if (Math.abs(y1) + Math.abs(y2) < INAUDIBLE) y1 = y2 = 0;
  }
  Object.assign(state, { x1, x2, y1, y2 });
}

const BESSEL_QS: Record<number, number[]> = {
  2: [0.5774],
  4: [0.5219, 0.8055],
  6: [0.5103, 0.6112, 1.0234],
  8: [0.506, 0.5596, 0.7109, 1.2258],
  10: [0.5039, 0.5376, 0.6205, 0.8101, 1.4152],
  12: [0.5027, 0.5252, 0.5776, 0.6708, 0.9047, 1.5947],
};

/**
 * The Q of each section of a filter of a higher order, 1 to 12. An odd order ends with a section for its single pole.
 * Elliptic filters are designed as Butterworth's.
 */
export function filterSectionQs(type: string, order: number, rippleDb = 1): number[] {
  const poles = Math.min(12, Math.max(1, Math.round(order)));
  const count = Math.ceil(poles / 2);
  if (type === 'bessel') return BESSEL_QS[count * 2]!;
  const mu = Math.asinh(1 / Math.sqrt(10 ** (Math.max(0.01, rippleDb) / 10) - 1)) / poles;
  return Array.from({ length: count }, (_, k) => {
    const angle = Math.PI * (2 * k + 1) / (2 * poles);
    if (type !== 'chebyshev1') return Math.max(0.5, 1 / (2 * Math.sin(angle)));
    const [real, imaginary] = [Math.sinh(mu) * Math.sin(angle), Math.cosh(mu) * Math.cos(angle)];
    return Math.max(0.5, Math.hypot(real, imaginary) / (2 * real));
  });
}
