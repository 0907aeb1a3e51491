import { formatById } from '../../../core/export/exportFormats';
import type { ExportSettings } from '../../../core/export/exportSettings';
import { outputSize } from '../../../core/export/pictures';
import { rational } from '../../../core/time/rational';

/** Encoders of sound, by FFmpeg's names, that a kind of file holds. */
const SOUND_IN: Readonly<Record<string, RegExp>> = {
  mp4: /^(aac|libmp3lame|libopus)$/,
  mov: /^(aac|libmp3lame|pcm_.*)$/,
  mpegts: /^(aac|libmp3lame|libopus)$/,
  mxf: /^pcm_s(16|24)le$/,
  avi: /^(aac|libmp3lame|flac|pcm_.*)$/,
  webm: /^libopus$/,
  wav: /^pcm_/,
  m4a: /^aac$/,
  mp3: /^libmp3lame$/,
};

const OPUS_RATES: readonly number[] = [48_000, 24_000, 16_000, 12_000, 8000];
/** Kilobits a second for each channel. */
const MOST_OPUS = 256;
const TELEVISION_RATE = 48_000;

/** The kind of file, as {@link SOUND_IN} names it. DNxHR lies in QuickTime or in MXF, as its name says. */
function fileKind({ format: id, muxer, outputPath }: ExportSettings): string {
  const { kind, extension } = formatById(id);
  if (outputPath.endsWith('.mxf')) return 'mxf';
  return muxer && kind === 'video' ? muxer : extension.slice(1);
}

function withWorkableSound(settings: ExportSettings): ExportSettings {
  const format = formatById(settings.format);
  const file = fileKind(settings);
  const { audioCodec: chosen = format.audioCodec ?? '', audioSampleRate: rate, audioChannels: channels } = settings;
  const audioCodec = SOUND_IN[file]?.test(chosen) ? chosen : format.audioCodec;
  const [isMp3, isOpus] = [audioCodec === 'libmp3lame', audioCodec === 'libopus'];
  const isWrongRate = isOpus ? !OPUS_RATES.includes(rate) : isMp3 ? rate > TELEVISION_RATE : file === 'mxf' && rate !== TELEVISION_RATE;
  return {
    ...settings, audioCodec,
    audioSampleRate: isWrongRate ? TELEVISION_RATE : rate,
    audioChannels: isMp3 ? Math.min(2, channels) : channels,
    audioBitrateKbps: isOpus ? Math.min(MOST_OPUS * channels, settings.audioBitrateKbps) : settings.audioBitrateKbps,
  };
}

/** The profile and the pixels that go together, where encoders refuse what was chosen or players show it wrong. */
function encodable({ format, profile, pixelFormat }: ExportSettings): Partial<ExportSettings> {
  switch (format) {
    case 'h264':
      if (pixelFormat === 'yuv422p') return { profile: 'high422' };
      return pixelFormat === 'yuv420p10le' ? { profile: 'high10' } : {};
    case 'hevc':
      if (pixelFormat === 'yuv422p10le') return { profile: 'main422-10' };
      return pixelFormat === 'yuv420p10le' ? { profile: 'main10' } : {};
    case 'dnxhr': case 'mxf-op1a':
      if (profile === 'dnxhr_444') return { pixelFormat: 'yuv444p10le' };
      return { pixelFormat: profile === 'dnxhr_hqx' ? 'yuv422p10le' : 'yuv422p' };
    // Its pictures name no colours: whoever reads them takes those of photos.
    case 'avi': return { colorSpace: 'rec601' };
    default: return {};
  }
}

/** Macroblocks of 16 × 16 pixels that H.264 levels allow: in a frame, and in a second. */
const LEVELS: Readonly<Record<string, readonly [frame: number, second: number]>> = {
  '3.0': [1620, 40_500], '3.1': [3600, 108_000], '4.0': [8192, 245_760], '4.1': [8192, 245_760], '4.2': [8704, 522_240],
  '5.0': [22_080, 589_824], '5.1': [36_864, 983_040], '5.2': [36_864, 2_073_600],
};

/** The level, if the film keeps within it. */
function levelOf(settings: ExportSettings): string | undefined {
  const { width, height } = outputSize(settings);
  const blocks = Math.ceil(width / 16) * Math.ceil(height / 16);
  const [frame, second] = LEVELS[settings.level ?? ''] ?? [0, 0];
  return blocks <= frame && blocks * settings.frameRate.num / settings.frameRate.den <= second ? settings.level : undefined;
}

/** Frames a second of an animated GIF: players show pictures of less than 2/100 s for 10/100 s. */
const FASTEST_GIF = rational(50);

/** The settings as encoders take them: what they would refuse gives way to what is nearest to it. */
export function workable(given: ExportSettings): ExportSettings {
  const settings = withWorkableSound({ ...given, ...encodable(given) });
  const { format, frameRate, quality, targetBitrateMbps, maximumBitrateMbps } = settings;
  return {
    ...settings, level: levelOf(settings), maximumBitrateMbps: Math.max(maximumBitrateMbps, targetBitrateMbps),
    frameRate: format === 'gif' && frameRate.num / frameRate.den > FASTEST_GIF.num ? FASTEST_GIF : frameRate,
    // At 0, H.264 is lossless, which none of its profiles for people's players allows.
    quality: format === 'h264' ? Math.max(1, quality) : quality,
  };
}
