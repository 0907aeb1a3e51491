/** How a long sound is rendered: in equal stretches, each running `seam` samples into the next. */
export interface StretchLayout {
  length: number;
  /** There both are heard, the one fading into the other. 0 where stretches fit exactly. */
  seam: number;
}

/**
 * Cuts the samples from `from` up to `to` out of a sound that is rendered in stretches. Whatever is asked for, each
 * sample comes from the same rendering, so that pieces join and equal the whole. The result may share its memory with
 * a stretch.
 */
export async function cutFromStretches(
  from: number,
  to: number,
  { length, seam }: StretchLayout,
  stretch: (index: number) => Promise<Float32Array[]>,
): Promise<Float32Array[]> {
  const first = Math.floor(Math.max(0, from - seam) / length);
  const last = Math.floor((to - 1) / length);
  const stretches = await Promise.all(Array.from({ length: last - first + 1 }, (_, i) => stretch(first + i)));
  if (stretches.length === 1) {
    return stretches[0]!.map((samples) => samples.subarray(from - first * length, to - first * length));
  }
  const count = Math.max(...stretches.map((channels) => channels.length));
  const result = Array.from({ length: count }, () => new Float32Array(to - from));
  stretches.forEach((channels, i) => {
    const start = (first + i) * length - from;
    const rise = first + i > 0 ? seam : 0;
    channels.forEach((samples, channel) => {
      const target = result[channel]!;
      const add = (begin: number, end: number, gainAt: (sample: number) => number) => {
        for (let k = Math.max(begin, -start); k < Math.min(end, target.length - start); k++) {
          target[start + k]! += samples[k]! * gainAt(k);
        }
      };
      add(0, rise, (k) => k / rise);
      const [body, bodyEnd] = [Math.max(rise, -start), Math.min(length, target.length - start)];
      if (bodyEnd > body) target.set(samples.subarray(body, bodyEnd), start + body);
      add(length, samples.length, (k) => 1 - (k - length) / seam);
    });
  });
  return result;
}
