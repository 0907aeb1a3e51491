/** How a long sound is rendered: in equal stretches, each running on into the next for `seam` samples. */
export interface StretchLayout {
  length: number;
  seam: number;
}

/** Samples in which one stretch passes into the next, somewhere in the seam. */
const FADE = 1024;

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
    const joined = i > 0 && seam > 0 ? join(stretches[i - 1]!, channels, length) : [];
    result.forEach((target, channel) => {
      place(target, start, channels[channel]?.subarray(0, length));
      place(target, start, joined[channel]);
    });
  });
  return result;
}

/** Copies as much of the samples as lies inside the target. */
function place(target: Float32Array, start: number, samples?: Float32Array): void {
  const inside = samples?.subarray(Math.max(0, -start), Math.max(0, target.length - start));
  if (inside?.length) target.set(inside, Math.max(0, start));
}

/** The samples of a seam: one stretch passes into the next where both are most alike. */
function join(ending: Float32Array[], beginning: Float32Array[], length: number): Float32Array[] {
  const tails = ending.map((samples) => samples.subarray(length));
  const seam = Math.min(tails[0]?.length ?? 0, beginning[0]?.length ?? 0);
  if (seam < FADE) return tails;
  let at = 0;
  let likeness = -Infinity;
  for (let start = 0; start + FADE <= seam; start += FADE / 4) {
    const found = likenessOf(tails, beginning, start);
    if (found > likeness) [at, likeness] = [start, found];
  }
  return tails.map((tail, channel) => {
    const next = beginning[channel]!;
    const joined = next.slice(0, seam);
    joined.set(tail.subarray(0, at));
    for (let i = 0; i < FADE; i++) {
      const share = i / FADE;
      // Two different sounds are together quieter than two equal ones.
      const power = (1 - share) ** 2 + share ** 2 + 2 * share * (1 - share) * likeness;
      joined[at + i] = (tail[at + i]! * (1 - share) + next[at + i]! * share) / Math.sqrt(Math.max(0.25, power));
    }
    return joined;
  });
}

/** 1 for equal sounds, 0 for strangers, -1 for opposites. */
function likenessOf(a: Float32Array[], b: Float32Array[], start: number): number {
  let [both, aAlone, bAlone] = [0, 0, 0];
  a.forEach((samples, channel) => {
    const others = b[channel]!;
    for (let i = start; i < start + FADE; i++) {
      both += samples[i]! * others[i]!;
      aAlone += samples[i]! ** 2;
      bAlone += others[i]! ** 2;
    }
  });
  return aAlone * bAlone > 1e-12 ? both / Math.sqrt(aAlone * bAlone) : 1;
}
