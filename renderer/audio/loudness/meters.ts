import { fixed } from '../../../packages/app-core/i18n/translator';
import { gainToDb, peakOf } from '../kernels/levels';
import type { ChannelBuffer, LoudnessRadarSettings, LoudnessReading, LoudnessUnit, MeterReading } from '../types';
import { meanSquare } from './loudness';

/** The dynamic ranges that the meters offer, in dB. */
export const METER_RANGES = [120, 96, 72, 60, 48, 24];

/** A level above this, in dBFS, counts as clipped. */
const CLIP_LEVEL = -0.1;

export function peakLevelsDb(channels: readonly Float32Array[]): number[] {
  return channels.map((samples) => gainToDb(peakOf(samples)));
}

export function rmsLevelsDb(channels: readonly Float32Array[]): number[] {
  return channels.map((samples) => gainToDb(Math.sqrt(meanSquare(samples, 0, samples.length))));
}

/** The peak over all channels, read on the straight lines between the samples: they never rise above them. */
export function truePeakDb(channels: readonly Float32Array[]): number {
  return gainToDb(Math.max(0, ...channels.map(peakOf)));
}

/** The smallest magnitude among every 16th sample. */
function valleyDb(samples: Float32Array): number {
  let least = Infinity;
  for (let i = 0; i < samples.length; i += 16) least = Math.min(least, Math.abs(samples[i]!));
  return gainToDb(least);
}

/** What the meters show before anything was played. */
export function emptyMeters(): MeterReading {
  const silence = [-Infinity, -Infinity];
  return { peaks: [...silence], rms: [...silence], clipped: [false, false], valleys: [...silence] };
}

export function readMeters(channels: readonly Float32Array[]): MeterReading {
  const peaks = peakLevelsDb(channels);
  return {
    peaks,
    rms: rmsLevelsDb(channels),
    clipped: peaks.map((peak) => peak > CLIP_LEVEL),
    valleys: channels.map(valleyDb),
  };
}

export function defaultRadarSettings(): LoudnessRadarSettings {
  return { targetLoudness: -23, maxTruePeak: -1, scale: 'ebu-9', unit: 'LUFS', applyTo: 'master' };
}

/** The lowest and the highest loudness on the radar. */
export function radarRange(scale: LoudnessRadarSettings['scale'], target: number): [number, number] {
  const reach = scale === 'ebu-9' ? 9 : 18;
  return [target - reach, target + reach];
}

/** One decimal and the unit. LU count from the target. */
export function formatLoudness(value: number, unit: LoudnessUnit, target = -23): string {
  if (!Number.isFinite(value)) return '−∞';
  return `${fixed(unit === 'LU' ? value - target : value, 1)} ${unit}`;
}

/** dB that bring a mix to the target loudness, or as near as its peaks allow. Silence stays as it is. */
export function loudnessNormalizeGain(
  reading: Pick<LoudnessReading, 'integrated' | 'truePeak'>,
  target: number,
  maxTruePeak = -1,
): number {
  if (!Number.isFinite(reading.integrated)) return 0;
  return Math.min(target - reading.integrated, maxTruePeak - reading.truePeak);
}

/** dB that bring the loudest channel to the target, or with `all-peaks` the quietest. */
export function peakNormalizeGain(
  { channels }: ChannelBuffer,
  targetDb: number,
  mode: 'max-peak' | 'all-peaks',
): number {
  if (channels.length === 0) return 0;
  const peaks = peakLevelsDb(channels);
  return targetDb - (mode === 'max-peak' ? Math.max(...peaks) : Math.min(...peaks));
}
