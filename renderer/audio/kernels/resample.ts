/** Zero crossings on each side of the kernel's middle. */
const CROSSINGS = 16;
const STEPS_PER_CROSSING = 256;

/** Half of a windowed sinc, from its middle outwards, with a zero behind its end. */
const KERNEL = Float64Array.from({ length: CROSSINGS * STEPS_PER_CROSSING + 2 }, (_, i) => {
  const x = i / STEPS_PER_CROSSING;
  if (x >= CROSSINGS) return 0;
  const window = 0.42 + 0.5 * Math.cos(Math.PI * x / CROSSINGS) + 0.08 * Math.cos(2 * Math.PI * x / CROSSINGS);
  return x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x) * window;
});

/** Samples that must lie around a position for {@link resample} to read it truly, at a step of 1 or less. */
export const RESAMPLE_REACH = CROSSINGS;

/**
 * Reads `target.length` samples from `position` on, `step` apart, which changes speed and pitch. What a larger step
 * can't carry is filtered out. Positions count samples; outside the source is silence.
 */
export function resample(source: Float32Array, target: Float32Array, position: number, step: number): void {
  const scale = Math.min(1, 1 / step);
  const reach = CROSSINGS / scale;
  for (let i = 0; i < target.length; i++) {
    const center = position + i * step;
    const from = Math.max(0, Math.ceil(center - reach));
    const to = Math.min(source.length - 1, Math.floor(center + reach));
    let sum = 0;
    for (let k = from; k <= to; k++) {
      const place = Math.abs(k - center) * scale * STEPS_PER_CROSSING;
      const before = Math.floor(place);
      const weight = KERNEL[before]!;
      sum += source[k]! * (weight + (KERNEL[before + 1]! - weight) * (place - before));
    }
    target[i] = sum * scale;
  }
}
