import { writeFile } from 'node:fs/promises';
import { run } from '../../../app-core/media/run';
import { DEFAULT_TOOLS } from '../../../app-core/media/tools';
import type { Mix } from './mix';
import { RATE } from './mix';

const TARGET_LUFS = -16;
/** About −1 dB. */
const CEILING = 0.89;
/** How far above the ceiling peaks may be raised before they are bent: strokes with silence between stay softer. */
const HIGHEST = 1.3;
const ROUNDS = 4;

/** Bends peaks softly below the ceiling; everything below two thirds of it stays as it is. */
function limited(sample: number): number {
  const knee = CEILING * 0.66;
  const size = Math.abs(sample);
  if (size <= knee) return sample;
  return Math.sign(sample) * (knee + (CEILING - knee) * Math.tanh((size - knee) / (CEILING - knee)));
}

const HEADER_BYTES = 44;
/** Of one moment: two channels of 16 bits. */
const FRAME_BYTES = 4;

/** Length of a WAV file of ours by its size. */
export const secondsOfWav = (bytes: number): number => (bytes - HEADER_BYTES) / FRAME_BYTES / RATE;

function wavOf({ left, right, length }: Mix, gain: number): Buffer {
  const bytes = Buffer.alloc(HEADER_BYTES + length * FRAME_BYTES);
  bytes.write('RIFF', 0);
  bytes.writeUInt32LE(bytes.length - 8, 4);
  bytes.write('WAVEfmt ', 8);
  bytes.writeUInt32LE(16, 16);
  bytes.writeUInt16LE(1, 20);
  bytes.writeUInt16LE(2, 22);
  bytes.writeUInt32LE(RATE, 24);
  bytes.writeUInt32LE(RATE * FRAME_BYTES, 28);
  bytes.writeUInt16LE(FRAME_BYTES, 32);
  bytes.writeUInt16LE(16, 34);
  bytes.write('data', 36);
  bytes.writeUInt32LE(length * FRAME_BYTES, 40);
  for (let i = 0; i < length; i++) {
    bytes.writeInt16LE(Math.round(limited(left[i]! * gain) * 32_767), HEADER_BYTES + i * FRAME_BYTES);
    bytes.writeInt16LE(Math.round(limited(right[i]! * gain) * 32_767), HEADER_BYTES + i * FRAME_BYTES + 2);
  }
  return bytes;
}

/** Loudness of a file in LUFS; NaN when it is too short to tell. */
async function loudnessOf(file: string): Promise<number> {
  const { stderr } = await run(DEFAULT_TOOLS.ffmpeg, ['-hide_banner', '-nostats', '-i', file, '-af', 'ebur128', '-f', 'null', '-']);
  const [, loudness] = /Summary:[\s\S]*?I:\s+(-?[\d.]+) LUFS/.exec(stderr) ?? [];
  return Number(loudness) <= -69 ? NaN : Number(loudness);
}

/** Writes a sound at −16 LUFS, or as loud as its peaks allow when it is too short or has much silence. */
export async function writeLevelled(mix: Mix, file: string): Promise<void> {
  let peak = 0;
  for (const channel of [mix.left, mix.right]) for (const sample of channel) peak = Math.max(peak, Math.abs(sample));
  let gain = 0.7 / peak;
  for (let round = 0; round < ROUNDS; round++) {
    await writeFile(file, wavOf(mix, gain));
    const missing = TARGET_LUFS - await loudnessOf(file);
    if (Number.isNaN(missing) || Math.abs(missing) < 0.15) return;
    gain = Math.min(HIGHEST / peak, gain * 10 ** (missing / 20));
  }
  await writeFile(file, wavOf(mix, gain));
}
