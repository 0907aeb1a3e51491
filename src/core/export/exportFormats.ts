/*
 * Holds the table of formats that an export can have, and the functions that fit settings to it.
 * Settings carry just a format's id; `formatById` turns it into the entry, whose kind, sound and
 * lists of choices decide the rest. Order matters in the table and in its lists of pixel formats
 * and profiles, because the first entry is what an unknown value falls back to. Nothing here
 * alters the settings it is given: `applyFormat` returns a copy.
 */
import { lazyTable } from '../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../packages/app-core/i18n/translator';
import type { ExportSettings } from './exportSettings';
import { stripExtension } from './mediaExtensions';

export interface Choice {
  /** As FFmpeg names it. */
  value: string;
  /**
   * Choices with different values may share a label, as yuv420p and yuvj420p do, so compare by
   * `value`.
   */
  label: string;
}

/** What an export of the advanced editor can be. An absent list: the format has no such choice. */
export interface ExportFormat {
  /** Stored in settings. */
  id: string;
  label: string;
  /** With its dot. */
  extension: string;
  /**
   * Decides more than the grouping: "audio" rules out a picture in `hasPicture` and `applyFormat`,
   * and "image-sequence" makes `firstFile` add a number to the name.
   */
  kind: 'video' | 'image-sequence' | 'audio';
  /** FFmpeg's encoders; absent where there is nothing to encode. */
  videoCodec?: string;
  audioCodec?: string;
  /**
   * Goes together with `audioCodec`: entries that have sound name an encoder, and the others leave
   * it out. `hasSound` asks this flag, not the encoder.
   */
  supportsAudio: boolean;
  /** Whether its films say which field of a picture comes first. Others are progressive. */
  hasFields?: true;
  /**
   * Where this is absent, `applyFormat` clears the profile, so that one of the former format
   * doesn't linger.
   */
  profiles?: readonly Choice[];
  levels?: readonly string[];
  /**
   * Always present but empty for sound, in which case `applyFormat` leaves the setting's pixel
   * format as it was.
   */
  pixelFormats: readonly Choice[];
  /**
   * Typed by the setting itself, so the type checker refuses a mode that settings can't hold.
   */
  bitrateModes?: readonly ExportSettings['bitrateMode'][];
  /**
   * Where this is absent, `applyFormat` gives films an undefined muxer, while sound and picture
   * sequences keep the former value.
   */
  muxers?: readonly Choice[];
}

const choice = (value: string, label: string): Choice => ({ value, label });

/** The first one stands in for unknown ids. */
export const EXPORT_FORMATS = lazyTable((): ExportFormat[] => {
  // The shared choices are made inside the function, so their calls of `t` run with it and not on
  // import.
  const yuv420 = choice('yuv420p', t('8-bit 4:2:0'));
  const yuv422 = choice('yuv422p', t('8-bit 4:2:2'));
  const yuv420In10 = choice('yuv420p10le', t('10-bit 4:2:0'));
  const yuv422In10 = choice('yuv422p10le', t('10-bit 4:2:2'));
  // The full-range variant that goes with the two MJPEG entries. Its value differs from yuv420p,
  // so a switch from H.264 doesn't find the old value there and takes this one as the first of the
  // list.
  const jpeg420 = choice('yuvj420p', t('8-bit 4:2:0'));
  const rgb = choice('rgb24', t('8-bit RGB'));
  // The Animation entry makes its own choice with this value and another label. Since values are
  // compared, RGBA survives a switch between it and the PNG or TIFF sequence.
  const rgba = choice('rgba', t('8-bit RGBA'));
  const dnxhrSq = choice('dnxhr_sq', t('DNxHR SQ'));
  const dnxhrHq = choice('dnxhr_hq', t('DNxHR HQ'));
  const mp4 = choice('mp4', 'MP4');
  const quickTime = choice('mov', t('QuickTime'));
  // `as const` keeps `kind` the literal "video". As a plain string it wouldn't fit `ExportFormat`
  // once spread into an entry.
  const video = { kind: 'video', supportsAudio: true } as const;
  const withFields = { ...video, hasFields: true } as const;
  const silentVideo = { kind: 'video', supportsAudio: false } as const;
  const images = { kind: 'image-sequence', supportsAudio: false } as const;
  // The empty list satisfies the required field, so the sound entries below needn't repeat it.
  const audio = { kind: 'audio', supportsAudio: true, pixelFormats: [] } as const;
  return [
    {
      ...withFields, id: 'h264', label: 'H.264', extension: '.mp4', videoCodec: 'h264_mf', audioCodec: 'aac',
      profiles: [choice('baseline', t('Baseline')), choice('main', t('Main')), choice('high', t('High{profile}', { profile: null })), choice('high10', t('High 10'))],
      levels: ['3.0', '3.1', '4.0', '4.1', '4.2', '5.0', '5.1', '5.2'],
      pixelFormats: [yuv420, yuv422, yuv420In10],
      bitrateModes: ['VBR, 1 pass', 'VBR, 2 pass', 'CBR', 'CQ'],
      muxers: [mp4, quickTime, choice('mpegts', 'MPEG-TS')],
    },
    {
      ...withFields, id: 'hevc', label: t('HEVC (H.265)'), extension: '.mp4', videoCodec: 'hevc_mf', audioCodec: 'aac',
      profiles: [choice('main', t('Main')), choice('main10', t('Main 10'))],
      levels: ['4.0', '4.1', '5.0', '5.1', '6.0'],
      pixelFormats: [yuv420, yuv420In10, yuv422In10],
      bitrateModes: ['VBR, 1 pass', 'VBR, 2 pass', 'CBR', 'CQ'],
      muxers: [mp4, quickTime],
    },
    {
      ...withFields, id: 'prores', label: t('QuickTime (Apple ProRes)'), extension: '.mov', videoCodec: 'prores_ks', audioCodec: 'pcm_s16le',
      profiles: [
        choice('0', t('ProRes 422 Proxy')), choice('1', t('ProRes 422 LT')), choice('2', t('ProRes 422')), choice('3', t('ProRes 422 HQ')),
        choice('4', t('ProRes 4444')), choice('5', t('ProRes 4444 XQ')),
      ],
      pixelFormats: [yuv422In10, choice('yuva444p10le', t('10-bit 4:4:4:4 with alpha'))],
    },
    {
      ...video, id: 'dnxhr', label: t('Avid DNxHR / DNxHD'), extension: '.mov', videoCodec: 'dnxhd', audioCodec: 'pcm_s16le',
      profiles: [
        choice('dnxhr_lb', t('DNxHR LB')), dnxhrSq, dnxhrHq, choice('dnxhr_hqx', t('DNxHR HQX')), choice('dnxhr_444', t('DNxHR 444')),
      ],
      pixelFormats: [yuv422, yuv422In10],
    },
    {
      ...video, id: 'mxf-op1a', label: t('MXF OP1a'), extension: '.mxf', videoCodec: 'dnxhd', audioCodec: 'pcm_s24le',
      profiles: [dnxhrSq, dnxhrHq], pixelFormats: [yuv422],
    },
    {
      ...withFields, id: 'quicktime-animation', label: t('QuickTime (Animation, alpha)'), extension: '.mov', videoCodec: 'qtrle', audioCodec: 'pcm_s16le',
      pixelFormats: [choice('rgba', t('8-bit RGBA with alpha'))],
    },
    { ...video, id: 'avi', label: 'AVI', extension: '.avi', videoCodec: 'mjpeg', audioCodec: 'pcm_s16le', pixelFormats: [jpeg420] },
    {
      ...video, id: 'webm', label: t('WebM (VP9)'), extension: '.webm', videoCodec: 'libvpx-vp9', audioCodec: 'libopus',
      pixelFormats: [yuv420, yuv420In10], bitrateModes: ['VBR, 1 pass', 'CQ'],
    },
    {
      ...silentVideo, id: 'gif', label: t('Animated GIF'), extension: '.gif', videoCodec: 'gif',
      pixelFormats: [choice('pal8', t('256 colours'))],
    },
    {
      ...images, id: 'png-sequence', label: t('PNG Sequence'), extension: '.png', videoCodec: 'png',
      pixelFormats: [rgb, rgba, choice('rgb48be', t('16-bit RGB'))],
    },
    { ...images, id: 'tiff-sequence', label: t('TIFF Sequence'), extension: '.tif', videoCodec: 'tiff', pixelFormats: [rgb, rgba] },
    { ...images, id: 'jpeg-sequence', label: t('JPEG Sequence'), extension: '.jpg', videoCodec: 'mjpeg', pixelFormats: [jpeg420] },
    {
      ...images, id: 'dpx-sequence', label: t('DPX Sequence'), extension: '.dpx', videoCodec: 'dpx',
      pixelFormats: [rgb, choice('gbrp10le', t('10-bit RGB'))],
    },
    { ...audio, id: 'wav', label: t('Waveform Audio (WAV)'), extension: '.wav', audioCodec: 'pcm_s24le' },
    { ...audio, id: 'aac', label: t('AAC Audio'), extension: '.m4a', audioCodec: 'aac' },
    { ...audio, id: 'mp3', label: t('MP3 Audio'), extension: '.mp3', audioCodec: 'libmp3lame' },
  ];
});

/**
 * The entry's id can differ from the one asked for: "unheard-of" gives the H.264 entry. Compare
 * the two where an unknown id matters.
 */
export const formatById = (id: string): ExportFormat => EXPORT_FORMATS.find((format) => format.id === id) ?? EXPORT_FORMATS[0]!;

/** The file of an export by which people find it: a film, or the first of numbered pictures. */
export function firstFile({ outputPath, format }: Pick<ExportSettings, 'outputPath' | 'format'>): string {
  // The stem is a beginning of the path, so its length marks where the ending starts.
  const stem = stripExtension(outputPath);
  // With the stem "shot", "shot.png" becomes "shot_00001.png". A path without a known ending is
  // all stem, and the number simply goes at its end.
  return formatById(format).kind === 'image-sequence' ? `${stem}_00001${outputPath.slice(stem.length)}` : outputPath;
}

/**
 * Both are asked because settings can name a sound format without having gone through
 * `applyFormat`, and `exportVideo` may then still be true.
 */
export const hasPicture = ({ format, exportVideo }: ExportSettings): boolean => exportVideo && formatById(format).kind !== 'audio';
/**
 * Likewise, a GIF or a picture sequence is silent whatever the switch says.
 */
export const hasSound = ({ format, exportAudio }: ExportSettings): boolean => exportAudio && formatById(format).supportsAudio;

/** Encoders of uncompressed sound, by bits a sample. */
export const pcmOf = (bits: number): string => (bits === 16 ? 'pcm_s16le' : bits === 32 ? 'pcm_f32le' : 'pcm_s24le');

/** Switches to another format and keeps every choice that it offers too. */
export function applyFormat(settings: ExportSettings, id: string): ExportSettings {
  // For an unknown id these are the choices of the first format, although the returned settings
  // store the id as given.
  const format = formatById(id);
  // Absent lists become empty ones, from which `kept` gives undefined.
  const { pixelFormats, profiles = [], muxers = [] } = format;
  // Gives the offered choice with this value, or else the first. Going to HEVC, the profile "high"
  // isn't offered and becomes "main", while yuv420p stays.
  const kept = (choices: readonly Choice[], value: string | undefined) => choices.find((offered) => offered.value === value) ?? choices[0];
  return {
    ...settings,
    format: id,
    pixelFormat: kept(pixelFormats, settings.pixelFormat)?.value ?? settings.pixelFormat,
    profile: kept(profiles, settings.profile)?.value,
    audioCodec: id === 'wav' ? pcmOf(settings.audioBitDepth) : format.audioCodec,
    muxer: muxers[0]?.value ?? (format.kind === 'video' ? undefined : settings.muxer),
    exportVideo: settings.exportVideo && format.kind !== 'audio',
    exportAudio: settings.exportAudio && format.supportsAudio,
  };
}
