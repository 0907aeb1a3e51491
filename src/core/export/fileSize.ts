import { formatById } from './exportFormats';
import type { ExportSettings } from './exportSettings';

/** Megabits per second by profile, at 1920 × 1080 and 30 frames a second. */
const PRORES_RATES: Readonly<Record<string, number>> = { 0: 45, 1: 102, 2: 147, 3: 220, 4: 330, 5: 500 };
const DNXHR_RATES: Readonly<Record<string, number>> = { dnxhr_lb: 45, dnxhr_sq: 145, dnxhr_hq: 220, dnxhr_hqx: 220, dnxhr_444: 440 };

const MEASURED_PIXEL_RATE = 1920 * 1080 * 30;

const fpsOf = ({ frameRate }: ExportSettings): number => frameRate.num / frameRate.den;
const pixelRateOf = (settings: ExportSettings): number => settings.width * settings.height * fpsOf(settings);

export function proresBitrateMbps(settings: ExportSettings): number {
  return (PRORES_RATES[settings.profile ?? '2'] ?? PRORES_RATES[2]!) * (pixelRateOf(settings) / MEASURED_PIXEL_RATE);
}

export function dnxBitrateMbps(settings: ExportSettings): number {
  return (DNXHR_RATES[settings.profile ?? 'dnxhr_hq'] ?? DNXHR_RATES.dnxhr_hq!) * (pixelRateOf(settings) / MEASURED_PIXEL_RATE);
}

/** How much of the raw pixels is left where each picture is stored by itself. */
const COMPRESSED: Readonly<Record<string, number>> = { 'jpeg-sequence': 0.12, 'png-sequence': 0.6 };
/** Bits for each pixel of films that know no bitrate. Filmed scenes were measured: drawn ones take less. */
const BITS_PER_PIXEL: Readonly<Record<string, number>> = { 'quicktime-animation': 12.8, gif: 5.6 };

function videoBitsPerSecond(settings: ExportSettings): number {
  if (settings.format === 'prores') return proresBitrateMbps(settings) * 1e6;
  if (settings.format === 'dnxhr' || settings.format === 'mxf-op1a') return dnxBitrateMbps(settings) * 1e6;
  const bitsPerPixel = BITS_PER_PIXEL[settings.format];
  if (bitsPerPixel !== undefined) return pixelRateOf(settings) * bitsPerPixel;
  if (settings.bitrateMode === 'CQ') return pixelRateOf(settings) * 0.08 * (1 - settings.quality / 60);
  return settings.targetBitrateMbps * 1e6;
}

/** Bytes that an export is likely to have. */
export function estimateFileSize(settings: ExportSettings, durationSeconds: number): number {
  const { format, pixelFormat, audioSampleRate, audioBitDepth, audioChannels, audioBitrateKbps, exportAudio } = settings;
  const compressedSound = audioBitrateKbps * 1000;
  switch (formatById(format).kind) {
    case 'audio':
      return durationSeconds * (format === 'wav' ? audioSampleRate * (audioBitDepth / 8) * audioChannels : compressedSound / 8);
    case 'image-sequence': {
      const bytesPerPixel = pixelFormat.includes('10') || pixelFormat === 'rgba' ? 4 : 3;
      return pixelRateOf(settings) * durationSeconds * bytesPerPixel * (COMPRESSED[format] ?? 1);
    }
    default:
      return (videoBitsPerSecond(settings) + (exportAudio ? compressedSound : 0)) * durationSeconds / 8;
  }
}
