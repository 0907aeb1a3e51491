import type { ExportFormat } from '../../../core/export/exportFormats';
import { pcmOf } from '../../../core/export/exportFormats';
import type { ExportSettings } from '../../../core/export/exportSettings';
import { hasAlpha } from '../../../core/export/pictures';
import type { Rational } from '../../../core/time/rational';
import { buildColorArgs } from './colorTags';

/** A rate as FFmpeg reads it. */
export const fps = ({ num, den }: Rational): string => `${num}/${den}`;

const kilobits = (megabits: number): string => `${Math.round(megabits * 1000)}k`;

function rateArgs({ bitrateMode, quality, targetBitrateMbps: target, maximumBitrateMbps: peak }: ExportSettings): string[] {
  switch (bitrateMode) {
    case 'CQ': return ['-crf', String(quality), '-b:v', '0'];
    case 'CBR': {
      const rate = kilobits(target);
      return ['-b:v', rate, '-minrate', rate, '-maxrate', rate, '-bufsize', kilobits(2 * target)];
    }
    default: return ['-b:v', kilobits(target), '-maxrate', kilobits(peak), '-bufsize', kilobits(2 * peak)];
  }
}

/** How encoders are told of fields and of groups of pictures that stand alone. */
function flagsOf({ fieldOrder }: ExportSettings, closedGop = false): string[] {
  const flags = [...fieldOrder === 'progressive' ? [] : ['+ildct+ilme'], ...closedGop ? ['+cgop'] : []];
  return flags.length > 0 ? ['-flags', flags.join('')] : [];
}

function filmArgs(settings: ExportSettings): string[] {
  const { format, profile, level, keyframeDistance, closedGop, useMaximumRenderQuality } = settings;
  const slowest = format === 'hevc' ? 'slow' : 'slower';
  return [
    ...profile && format !== 'webm' ? ['-profile:v', profile] : [],
    ...level && format !== 'webm' ? ['-level:v', level] : [],
    ...rateArgs(settings),
    '-g', String(Math.max(1, keyframeDistance)), ...flagsOf(settings, closedGop),
    '-preset', useMaximumRenderQuality ? slowest : 'medium',
    // VP9 knows no presets, and uses one core unless it is told to share out its rows.
    ...format === 'webm' ? ['-row-mt', '1', '-cpu-used', useMaximumRenderQuality ? '1' : '4'] : ['-movflags', '+faststart'],
    // Only previews have it, which have to be there soon. Players are told that there is a second picture for it.
    ...format === 'webm' && hasAlpha(settings) ? ['-deadline', 'realtime', '-cpu-used', '8', '-auto-alt-ref', '0', '-metadata:s:v', 'alpha_mode=1'] : [],
    // The usual mark of HEVC is one that Apple's players refuse.
    ...format === 'hevc' ? ['-tag:v', 'hvc1'] : [],
    ...format === 'h264' && settings.fieldOrder === 'lower-first' ? ['-field_order', 'bb'] : [],
  ];
}

function ownArgs(settings: ExportSettings): string[] {
  const { format, profile, quality } = settings;
  switch (format) {
    case 'h264': case 'hevc': case 'webm': return filmArgs(settings);
    case 'prores': return [
      '-profile:v', profile ?? '2', '-vendor', 'apl0', ...profile === '4' || profile === '5' ? ['-alpha_bits', '16'] : [], ...flagsOf(settings),
    ];
    // MXF has rates such as 15 frames a second only where that is asked for.
    case 'dnxhr': case 'mxf-op1a': return ['-profile:v', profile ?? 'dnxhr_hq', '-strict', 'unofficial'];
    case 'gif': return ['-loop', '0'];
    // Without it, films of JPEG pictures get 200 kb/s whatever their size.
    case 'avi': case 'jpeg-sequence': return ['-q:v', String(Math.max(1, Math.round(quality / 4)))];
    default: return [];
  }
}

/** How the picture is encoded. */
export function buildPictureArgs(settings: ExportSettings, { id, kind, videoCodec = 'h264_mf' }: ExportFormat): string[] {
  return [
    '-c:v', videoCodec, '-pix_fmt', settings.pixelFormat, '-r', fps(settings.frameRate),
    ...kind === 'image-sequence' || id === 'gif' ? [] : buildColorArgs(settings.colorSpace),
    ...ownArgs(settings),
    ...kind === 'image-sequence' ? ['-start_number', '1'] : [],
  ];
}

/** How the sound is encoded. */
export function buildSoundArgs(settings: ExportSettings, format: ExportFormat): string[] {
  const { audioCodec = format.audioCodec, audioSampleRate, audioChannels, audioBitrateKbps } = settings;
  const codec = format.id === 'wav' && !audioCodec?.startsWith('pcm') ? pcmOf(settings.audioBitDepth) : audioCodec;
  return [
    '-c:a', codec ?? 'aac', '-ar', String(audioSampleRate), '-ac', String(audioChannels),
    ...codec && !codec.startsWith('pcm') ? ['-b:a', `${audioBitrateKbps}k`] : [],
    // Sizes beyond 4 GB need a longer header.
    ...format.id === 'wav' ? ['-rf64', 'auto'] : [],
  ];
}
