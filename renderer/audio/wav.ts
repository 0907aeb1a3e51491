/** Bits of a sample. 32 are a floating-point number, which is never too loud. */
export type SampleSize = 16 | 24 | 32;

/** What stands for a size that the header can't tell: such files are read to their end. */
const ENDLESS = 2 ** 32 - 1;

/** The 44 bytes before the samples of a WAV file. `length` counts the samples of one channel. */
export function wavHeader(length: number, sampleRate: number, channels = 2, bits: SampleSize = 16): Uint8Array {
  const blockAlign = bits / 8 * channels;
  const view = new DataView(new ArrayBuffer(44));
  const text = (at: number, letters: string) => {
    for (const [i, letter] of [...letters].entries()) view.setUint8(at + i, letter.charCodeAt(0));
  };
  text(0, 'RIFF');
  view.setUint32(4, Math.min(ENDLESS, 36 + length * blockAlign), true);
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, bits === 32 ? 3 : 1, true);
  view.setUint16(22, channels, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * blockAlign, true);
  view.setUint16(32, blockAlign, true);
  view.setUint16(34, bits, true);
  text(36, 'data');
  view.setUint32(40, Math.min(ENDLESS, length * blockAlign), true);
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
