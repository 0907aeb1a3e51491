/** Fraction bits of a 32-bit number that remain below a node: 64 nodes to the octave. */
const FINE_BITS = 17;
const float = new Float32Array(1);
const bits = new Int32Array(float.buffer);

function nodeOf(level: number): number {
  float[0] = level;
  return bits[0]! >> FINE_BITS;
}

function levelOf(node: number): number {
  bits[0] = node << FINE_BITS;
  return float[0]!;
}

/** +60 dB. */
const HIGHEST = nodeOf(1024);

/**
 * A gain that depends on a level, read from a table: a logarithm and a power for every sample would take most of a
 * mix's time. A 32-bit number's own bits grow almost with its logarithm, so they serve as the place in the table.
 */
export class LevelCurve {
  private readonly lowest: number;
  /** Up to each node the gain is a straight line, offset + slope × level. The first and the last entry are level. */
  private readonly offsets: Float64Array;
  private readonly slopes: Float64Array;

  /** `gainAt` takes a linear level. Below `lowestLevel` and above +60 dB the gain stays the same. */
  constructor(gainAt: (level: number) => number, lowestLevel = 1e-9) {
    this.lowest = nodeOf(lowestLevel);
    const nodes = HIGHEST - this.lowest + 1;
    this.offsets = new Float64Array(nodes + 1);
    this.slopes = new Float64Array(nodes + 1);
    let level = levelOf(this.lowest);
    let gain = gainAt(level);
    this.offsets[0] = gain;
    for (let i = 1; i < nodes; i++) {
      const nextLevel = levelOf(this.lowest + i);
      const nextGain = gainAt(nextLevel);
      const slope = (nextGain - gain) / (nextLevel - level);
      this.slopes[i] = slope;
      this.offsets[i] = gain - slope * level;
      level = nextLevel;
      gain = nextGain;
    }
    this.offsets[nodes] = gain;
  }

  /** Replaces each level with its gain. */
  apply(levels: Float32Array): void {
    const { offsets, slopes } = this;
    const below = this.lowest - 1;
    const last = offsets.length - 1;
    const patterns = new Int32Array(levels.buffer, levels.byteOffset, levels.length);
    for (let i = 0; i < levels.length; i++) {
      const entry = Math.min(last, Math.max(0, (patterns[i]! >> FINE_BITS) - below));
      levels[i] = offsets[entry]! + slopes[entry]! * levels[i]!;
    }
  }
}
