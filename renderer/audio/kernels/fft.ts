/** What every transform of one length shares. */
interface Plan {
  /** Where each element goes when its index is read backwards in binary. */
  reversed: Uint32Array;
  /** cos and -sin of πk/half for k below half, from index half on: every pass reads its own in one run. */
  cos: Float64Array;
  sin: Float64Array;
}

const plans = new Map<number, Plan>();

function planFor(length: number): Plan {
  const known = plans.get(length);
  if (known) return known;
  const plan = { reversed: new Uint32Array(length), cos: new Float64Array(length), sin: new Float64Array(length) };
  for (let i = 1; i < length; i++) {
    plan.reversed[i] = (plan.reversed[i >> 1]! >> 1) + (i & 1 ? length / 2 : 0);
    const half = 2 ** Math.floor(Math.log2(i));
    plan.cos[i] = Math.cos(Math.PI * (i - half) / half);
    plan.sin[i] = -Math.sin(Math.PI * (i - half) / half);
  }
  plans.set(length, plan);
  return plan;
}

/** Transforms complex values in place. The length must be a power of two. Only the inverse divides by it. */
export function fft(real: Float64Array, imaginary: Float64Array, inverse = false): void {
  const length = real.length;
  if (length & (length - 1)) throw new RangeError('fft: length must be a power of two');
  if (!inverse) {
    transform(real, imaginary);
    return;
  }
  // The forward transform with both parts exchanged.
  transform(imaginary, real);
  const share = 1 / length;
  for (let i = 0; i < length; i++) {
    real[i]! *= share;
    imaginary[i]! *= share;
  }
}

function transform(re: Float64Array, im: Float64Array): void {
  const length = re.length;
  if (length < 2) return;
  const plan = planFor(length);
  reorder(re, plan.reversed);
  reorder(im, plan.reversed);
  let half = 1;
  if (Math.log2(length) % 2) {
    joinNeighbours(re);
    joinNeighbours(im);
    half = 2;
  }
  for (; half < length; half *= 4) joinFour(re, im, half, plan);
}

function reorder(values: Float64Array, reversed: Uint32Array): void {
  for (let i = 0; i < values.length; i++) {
    const j = reversed[i]!;
    if (j <= i) continue;
    const kept = values[i]!;
    values[i] = values[j]!;
    values[j] = kept;
  }
}

/** The first pass, whose factors are all 1. */
function joinNeighbours(values: Float64Array): void {
  for (let i = 0; i < values.length; i += 2) {
    const a = values[i]!;
    const b = values[i + 1]!;
    values[i] = a + b;
    values[i + 1] = a - b;
  }
}

/** Two passes in one, from transforms of length `half` to four times that: memory is what takes the time here. */
function joinFour(re: Float64Array, im: Float64Array, half: number, { cos, sin }: Plan): void {
  for (let start = 0; start < re.length; start += 4 * half) {
    for (let k = 0; k < half; k++) {
      const a = start + k;
      const b = a + half;
      const c = b + half;
      const d = c + half;
      const ur = cos[half + k]!;
      const ui = sin[half + k]!;
      const vr = cos[2 * half + k]!;
      const vi = sin[2 * half + k]!;
      const br = re[b]! * ur - im[b]! * ui;
      const bi = re[b]! * ui + im[b]! * ur;
      const dr = re[d]! * ur - im[d]! * ui;
      const di = re[d]! * ui + im[d]! * ur;
      const sumR = re[c]! + dr;
      const sumI = im[c]! + di;
      const differenceR = re[c]! - dr;
      const differenceI = im[c]! - di;
      const cr = sumR * vr - sumI * vi;
      const ci = sumR * vi + sumI * vr;
      // The second half of the pass's factors is the first turned by -90°.
      const er = differenceR * vi + differenceI * vr;
      const ei = differenceI * vi - differenceR * vr;
      const ar = re[a]!;
      const ai = im[a]!;
      re[a] = ar + br + cr;
      im[a] = ai + bi + ci;
      re[b] = ar - br + er;
      im[b] = ai - bi + ei;
      re[c] = ar + br - cr;
      im[c] = ai + bi - ci;
      re[d] = ar - br - er;
      im[d] = ai - bi - ei;
    }
  }
}

/** A bell that starts at 0; shifted copies of it add up evenly. */
export function hannWindow(length: number): Float64Array {
  return Float64Array.from({ length }, (_, i) => 0.5 - 0.5 * Math.cos(2 * Math.PI * i / length));
}

/** The nearest power of two from 64 to 8192. */
export function fftSizeFor(requested: number): number {
  if (!Number.isFinite(requested)) return 2048;
  return 2 ** Math.round(Math.log2(Math.min(8192, Math.max(64, requested))));
}
