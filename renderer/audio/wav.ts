/** The 44 bytes before the samples of a WAV file with 16-bit samples. `length` counts the samples of one channel. */
export function wavHeader(length: number, sampleRate: number, channels = 2): Uint8Array {
  const blockAlign = 2 * channels;
  const view = new DataView(new ArrayBuffer(44));
  const text = (at: number, letters: string) => {
    for (const [i, letter] of [...letters].entries()) view.setUint8(at + i, letter.charCodeAt(0));
  };
  text(0, 'RIFF');
  view.setUint32(4, 36 + length * blockAlign, true);
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, channels, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * blockAlign, true);
  view.setUint16(32, blockAlign, true);
  view.setUint16(34, 16, true);
  text(36, 'data');
  view.setUint32(40, length * blockAlign, true);
  return new Uint8Array(view.buffer);
}

/** The next samples of the file, multiplied by a linear gain. */
export function wavSamples(channels: readonly Float32Array[], gain = 1): Uint8Array {
  const length = channels[0]?.length ?? 0;
  const view = new DataView(new ArrayBuffer(length * channels.length * 2));
  channels.forEach((samples, channel) => {
    for (let i = 0; i < length; i++) {
      const value = Math.round(samples[i]! * gain * 32_767);
      view.setInt16((i * channels.length + channel) * 2, Math.min(32_767, Math.max(-32_768, value)), true);
    }
  });
  return new Uint8Array(view.buffer);
}
