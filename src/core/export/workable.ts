import { drawnSpace } from '../color/workingSpace';
import { rational } from '../time/rational';
import { formatById, pcmOf } from './exportFormats';
import type { ExportSettings } from './exportSettings';
import { outputSize } from './pictures';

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
  // Uncompressed sound takes the place of what a file can't hold in the depth that was chosen, if the file holds that.
  const nearest = format.audioCodec?.startsWith('pcm') ? pcmOf(settings.audioBitDepth) : '';
  const audioCodec = [chosen, nearest].find((codec) => SOUND_IN[file]?.test(codec)) ?? format.audioCodec;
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
      if (pixelFormat === 'yuv420p10le') return { profile: 'high10' };
      return profile === 'high10' ? { profile: 'high' } : {};
    case 'hevc':
      if (pixelFormat === 'yuv422p10le') return { profile: 'main422-10' };
      return { profile: pixelFormat === 'yuv420p10le' ? 'main10' : 'main' };
    case 'dnxhr': case 'mxf-op1a':
      if (profile === 'dnxhr_444') return { pixelFormat: 'yuv444p10le' };
      return { pixelFormat: profile === 'dnxhr_hqx' ? 'yuv422p10le' : 'yuv422p' };
    // 4444 is a matter of the profile as well as of the pixels: other programs refuse the one without the other.
    case 'prores': {
      const isWhole = profile === '4' || profile === '5';
      if (pixelFormat.startsWith('yuva')) return isWhole ? {} : { profile: '4' };
      return isWhole ? { pixelFormat: 'yuv444p10le' } : {};
    }
    // Its pictures name no colours: whoever reads them takes those of photos.
    case 'avi': return { colorSpace: 'rec601' };
    default: return {};
  }
}

/** Pixels that levels allow: in a frame, and in a second. H.264 counts whole blocks of 16 × 16. */
const LEVELS: Readonly<Record<string, Readonly<Record<string, readonly [frame: number, second: number]>>>> = {
  h264: {
    '3.0': [414_720, 10_368_000], '3.1': [921_600, 27_648_000], '4.0': [2_097_152, 62_914_560], '4.1': [2_097_152, 62_914_560],
    '4.2': [2_228_224, 133_693_440], '5.0': [5_652_480, 150_994_944], '5.1': [9_437_184, 251_658_240], '5.2': [9_437_184, 530_841_600],
  },
  hevc: {
    '4.0': [2_228_224, 66_846_720], '4.1': [2_228_224, 133_693_440], '5.0': [8_912_896, 267_386_880], '5.1': [8_912_896, 534_773_760],
    '6.0': [35_651_584, 1_069_547_520],
  },
};

/** The level, if the film keeps within it. */
function levelOf(settings: ExportSettings): string | undefined {
  const { format, level = '', frameRate } = settings;
  const { width, height } = outputSize(settings);
  const pixels = format === 'h264' ? Math.ceil(width / 16) * Math.ceil(height / 16) * 256 : width * height;
  const [frame, second] = LEVELS[format]?.[level] ?? [0, 0];
  return pixels <= frame && pixels * frameRate.num / frameRate.den <= second ? level : undefined;
}

/**
 * Whether a film can have fields: H.264 stores colours for pairs of lines in each of them. Without, it shows the same, as both fields
 * of its pictures are of one moment.
 */
const canHaveFields = (settings: ExportSettings): boolean =>
  settings.format !== 'h264' || !settings.pixelFormat.startsWith('yuv420') || outputSize(settings).height % 4 === 0;

/** Frames a second of an animated GIF: players show pictures of less than 2/100 s for 10/100 s. */
const FASTEST_GIF = rational(50);

/** The settings as encoders take them: what they would refuse gives way to what is nearest to it. */
export function workable(given: ExportSettings): ExportSettings {
  const settings = withWorkableSound({ ...given, colorSpace: drawnSpace(given.colorSpace), ...encodable(given) });
  const { format, frameRate, quality, targetBitrateMbps, maximumBitrateMbps } = settings;
  return {
    ...settings, fieldOrder: canHaveFields(settings) ? settings.fieldOrder : 'progressive', level: levelOf(settings), maximumBitrateMbps: Math.max(maximumBitrateMbps, targetBitrateMbps),
    frameRate: format === 'gif' && frameRate.num / frameRate.den > FASTEST_GIF.num ? FASTEST_GIF : frameRate,
    // At 0, H.264 is lossless, which none of its profiles for people's players allows.
    quality: format === 'h264' ? Math.max(1, quality) : quality,
  };
}
