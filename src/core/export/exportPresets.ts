/*
 * Holds the table of built-in export presets and lays a chosen one over the current settings. Each
 * preset carries just the settings it decides, so what it leaves out comes from the settings as
 * applyFormat returns them for the preset's format. The order of the table is also the order in
 * which groups and their presets are listed. Nothing here changes the settings it is given: a
 * known id gives a new object, an unknown one the same object back.
 */
import { lazyTable } from '../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../packages/app-core/i18n/translator';
import { applyFormat } from './exportFormats';
import type { ExportSettings } from './exportSettings';

export interface ExportPreset {
  /**
   * Never translated, unlike the name: applyPreset finds the preset by it and stores it as
   * presetId. If it is renamed, settings that hold the old id no longer find their preset.
   */
  id: string;
  /**
   * Text as shown, already translated where it goes through t. It is also the key by which
   * presetGroups gathers, so presets belong together only if their strings are equal.
   */
  group: string;
  name: string;
  comment: string;
  settings: Partial<ExportSettings>;
  builtIn: true;
}

/**
 * The first four parameters are all strings, so swapping two of them still compiles.
 */
const makePreset = (id: string, group: string, name: string, comment: string, settings: Partial<ExportSettings>): ExportPreset =>
  ({ id, group, name, comment, settings, builtIn: true });

const size = (width: number, height: number) => ({ width, height });

/**
 * The calls of t stand inside the function, so words are looked up when lazyTable runs it.
 */
export const EXPORT_PRESETS = lazyTable((): ExportPreset[] => {
  const [proRes, dnxhr, images, sound] = [t('Apple ProRes'), t('Avid DNxHR'), t('Image Sequence'), t('Audio')];
  // A preset may name a target bitrate without a maximum. The 2160p HEVC one asks for 45: if the
  // maximum arrives as 24, workable later raises it to 45.
  return [
    makePreset('h264-match-source-high', 'H.264', t('Match Source – High bitrate'), t('Matches the sequence frame size and rate; VBR 1-pass, high quality'), {
      format: 'h264', bitrateMode: 'VBR, 1 pass', targetBitrateMbps: 16, maximumBitrateMbps: 24, profile: 'high', pixelFormat: 'yuv420p',
    }),
    makePreset('h264-match-source-medium', 'H.264', t('Match Source – Medium bitrate'), t('Smaller files for review copies'), {
      format: 'h264', targetBitrateMbps: 8, maximumBitrateMbps: 12,
    }),
    makePreset('h264-1080p', 'H.264', '1080p', t('1920 x 1080 H.264, 16 Mb/s'), { format: 'h264', ...size(1920, 1080), targetBitrateMbps: 16 }),
    makePreset('h264-720p', 'H.264', '720p', t('1280 x 720 H.264, 8 Mb/s'), { format: 'h264', ...size(1280, 720), targetBitrateMbps: 8 }),
    makePreset('h264-2160p', 'H.264', '2160p 4K', t('3840 x 2160 H.264, 50 Mb/s'), {
      format: 'h264', ...size(3840, 2160), targetBitrateMbps: 50, maximumBitrateMbps: 68,
    }),
    makePreset('h264-vertical-1080', 'H.264', t('Vertical 1080 x 1920'), t('Social vertical master'), {
      format: 'h264', ...size(1080, 1920), targetBitrateMbps: 14,
    }),
    makePreset('hevc-2160p-10bit', 'HEVC', t('2160p 10-bit'), t('HEVC Main 10, 45 Mb/s'), {
      format: 'hevc', ...size(3840, 2160), profile: 'main10', pixelFormat: 'yuv420p10le', targetBitrateMbps: 45,
    }),
    makePreset('hevc-1080p', 'HEVC', '1080p', t('HEVC Main, 10 Mb/s'), { format: 'hevc', ...size(1920, 1080), targetBitrateMbps: 10 }),
    makePreset('prores-422', proRes, t('ProRes 422'), t('Mastering codec, 10-bit 4:2:2'), { format: 'prores', profile: '2', pixelFormat: 'yuv422p10le' }),
    makePreset('prores-422-hq', proRes, t('ProRes 422 HQ'), t('Higher-bitrate mastering codec'), {
      format: 'prores', profile: '3', pixelFormat: 'yuv422p10le',
    }),
    makePreset('prores-4444', proRes, t('ProRes 4444 with alpha'), t('Keeps the alpha channel'), {
      format: 'prores', profile: '4', pixelFormat: 'yuva444p10le',
    }),
    makePreset('prores-proxy', proRes, t('ProRes 422 Proxy'), t('Light proxy/offline codec'), {
      format: 'prores', profile: '0', pixelFormat: 'yuv422p10le',
    }),
    makePreset('dnxhr-hq', dnxhr, t('DNxHR HQ'), t('8-bit 4:2:2 mastering'), { format: 'dnxhr', profile: 'dnxhr_hq', pixelFormat: 'yuv422p' }),
    makePreset('dnxhr-sq', dnxhr, t('DNxHR SQ'), t('Lighter 8-bit 4:2:2'), { format: 'dnxhr', profile: 'dnxhr_sq', pixelFormat: 'yuv422p' }),
    makePreset('mxf-op1a-sq', t('MXF OP1a'), t('MXF OP1a DNxHR SQ'), t('Broadcast hand-off container'), {
      format: 'mxf-op1a', profile: 'dnxhr_sq', pixelFormat: 'yuv422p', audioBitDepth: 24,
    }),
    makePreset('gif-720', 'GIF', t('Animated GIF 720 wide'), t('Palette-optimised GIF'), { format: 'gif', ...size(720, 405), exportAudio: false }),
    makePreset('png-sequence', images, t('PNG with alpha'), t('Numbered PNG frames'), {
      format: 'png-sequence', pixelFormat: 'rgba', exportAudio: false,
    }),
    makePreset('dpx-sequence-10bit', images, t('DPX 10-bit'), t('Film/VFX hand-off frames'), {
      format: 'dpx-sequence', pixelFormat: 'gbrp10le', exportAudio: false,
    }),
    makePreset('wav-48-24', sound, t('WAV 48 kHz 24-bit'), t('Audio master'), {
      format: 'wav', exportVideo: false, audioSampleRate: 48_000, audioBitDepth: 24,
    }),
    makePreset('aac-320', sound, t('AAC 320 kb/s'), t('Compressed audio'), { format: 'aac', exportVideo: false, audioBitrateKbps: 320 }),
    makePreset('mp3-320', sound, t('MP3 320 kb/s'), t('Compressed audio'), { format: 'mp3', exportVideo: false, audioBitrateKbps: 320 }),
    makePreset('webm-1080p', t('WebM'), t('WebM VP9 1080p'), t('Web delivery with Opus audio'), {
      format: 'webm', ...size(1920, 1080), targetBitrateMbps: 8,
    }),
    makePreset('proxy-h264-low', t('Proxy'), t('H.264 Low Resolution Proxy'), t('Half-size proxy for offline editing'), {
      format: 'h264', ...size(960, 540), targetBitrateMbps: 4, profile: 'main',
    }),
  ];
});

/** Groups in the order of their first preset. */
export function presetGroups(): { group: string; presets: ExportPreset[] }[] {
  const groups = new Map<string, ExportPreset[]>();
  // A Map keeps the order in which keys were first set, so a preset further down joins its group
  // without moving it. H.264 comes first, with six presets.
  for (const preset of EXPORT_PRESETS) groups.set(preset.group, [...groups.get(preset.group) ?? [], preset]);
  return [...groups].map(([group, presets]) => ({ group, presets }));
}

/** An unknown preset changes nothing. */
export function applyPreset(settings: ExportSettings, presetId: string): ExportSettings {
  const preset = EXPORT_PRESETS.find(({ id }) => id === presetId);
  // Later spreads win, so the preset must follow applyFormat, or the format's values could replace
  // its own. With "h264-720p", width, height and target bitrate end as 1280, 720 and 8, whatever
  // applyFormat returned.
  return preset ? { ...applyFormat(settings, preset.settings.format ?? settings.format), ...preset.settings, presetId } : settings;
}
