/** Bits of a sample. 32 are a floating-point number, which is never too loud. */
export type SampleSize = 16 | 24 | 32;

const PLAIN_BYTES = 44;
/** What a larger file has after its first twelve bytes: a chunk with its sizes. */
const SIZES_BYTES = 36;
/** A size of 32 bits that says: look there. */
const ELSEWHERE = 0xffff_ffff;

/**
 * The bytes before the samples of a WAV file. `length` counts the samples of one channel. Files of 4 GB and more have a
 * longer one, by which other programs know them too (RF64).
 */
export function wavHeader(length: number, sampleRate: number, channels = 2, bits: SampleSize = 16): Uint8Array {
  const blockAlign = bits / 8 * channels;
  const data = length * blockAlign;
  const isLarge = PLAIN_BYTES - 8 + data >= ELSEWHERE;
  const sizes = isLarge ? SIZES_BYTES : 0;
  const view = new DataView(new ArrayBuffer(PLAIN_BYTES + sizes));
  const text = (at: number, letters: string) => {
    for (const [i, letter] of [...letters].entries()) view.setUint8(at + i, letter.charCodeAt(0));
  };
  text(0, isLarge ? 'RF64' : 'RIFF');
  view.setUint32(4, isLarge ? ELSEWHERE : PLAIN_BYTES - 8 + data, true);
  text(8, 'WAVE');
  if (isLarge) {
    text(12, 'ds64');
    view.setUint32(16, SIZES_BYTES - 8, true);
    view.setBigUint64(20, BigInt(PLAIN_BYTES + SIZES_BYTES - 8 + data), true);
    view.setBigUint64(28, BigInt(data), true);
    view.setBigUint64(36, BigInt(length), true);
  }
  text(12 + sizes, 'fmt ');
  view.setUint32(16 + sizes, 16, true);
  view.setUint16(20 + sizes, bits === 32 ? 3 : 1, true);
  view.setUint16(22 + sizes, channels, true);
  view.setUint32(24 + sizes, sampleRate, true);
  view.setUint32(28 + sizes, sampleRate * blockAlign, true);
  view.setUint16(32 + sizes, blockAlign, true);
  view.setUint16(34 + sizes, bits, true);
  text(36 + sizes, 'data');
  view.setUint32(40 + sizes, isLarge ? ELSEWHERE : data, true);
  return new Uint8Array(view.buffer);
}

/** The next samples of the file, multiplied by a linear gain. */
export function wavSamples(channels: readonly Float32Array[], gain = 1, bits: SampleSize = 16): Uint8Array {
  const length = channels[0]?.length ?? 0;
  const size = bits / 8;
  const loudest = 2 ** (bits - 1) - 1;
  const bytes = new Uint8Array(length * channels.length * size);
  if (bits === 32) {
    const numbers = new Float32Array(bytes.buffer);
    channels.forEach((samples, channel) => {
      for (let i = 0; i < length; i++) numbers[i * channels.length + channel] = samples[i]! * gain;
    });
    return bytes;
  }
  channels.forEach((samples, channel) => {
    for (let i = 0; i < length; i++) {
      const value = Math.min(loudest, Math.max(-loudest - 1, Math.round(samples[i]! * gain * loudest)));
      const at = (i * channels.length + channel) * size;
      // Each byte takes its eight bits of the number, the lowest first.
      bytes[at] = value;
      bytes[at + 1] = value >> 8;
      if (size === 3) bytes[at + 2] = value >> 16;
    }
  });
  return bytes;
}
