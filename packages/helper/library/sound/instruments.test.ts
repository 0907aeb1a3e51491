/*
 * Checks the guitar's tuning by measuring how strongly its sound holds frequencies close to the
 * wanted one.
 */
import { expect, test } from 'vitest';
import { INSTRUMENTS } from './instruments';
import { RATE } from './mix';

/** How much of a frequency a second of sound holds, from 0.3 s on. */
function loudnessAt(sound: Float32Array, frequency: number): number {
  const length = 16_384;
  let [across, along] = [0, 0];
  for (let i = 0; i < length; i++) {
    // The window fades both ends of the stretch so that its edges don't blur the result. `0.3 *
    // RATE` must be a whole number, or the index finds no sample.
    const sample = sound[i + 0.3 * RATE]! * (1 - Math.cos(2 * Math.PI * i / length));
    across += sample * Math.cos(2 * Math.PI * frequency * i / RATE);
    along += sample * Math.sin(2 * Math.PI * frequency * i / RATE);
  }
  return Math.hypot(across, along);
}

test('a plucked string is in tune from low to high notes', () => {
  for (const frequency of [98, 196, 392, 784]) {
    const sound = INSTRUMENTS.guitar(frequency, 1, 0.8);
    // Tries −60 to +60 cents in steps of 3; the loudest may lie two steps off, about 0.34 Hz at 98
    // Hz.
    const cents = Array.from({ length: 41 }, (_, index) => 3 * (index - 20));
    const loudness = cents.map((cent) => loudnessAt(sound, frequency * 2 ** (cent / 1200)));
    expect(Math.abs(cents[loudness.indexOf(Math.max(...loudness))]!)).toBeLessThanOrEqual(6);
  }
});
