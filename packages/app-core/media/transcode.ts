import { t } from '../i18n/translator';
import type { ExportFormat } from '../../../src/core/export/exportFormats';
import { formatById } from '../../../src/core/export/exportFormats';
import type { ExportSettings } from '../../../src/core/export/exportSettings';
import type { AudioStreamInfo } from '../../../src/core/model/media';
import { secondsToFrames } from '../../../src/core/time/rational';
import { parseTimecode, timecodeOfDay } from '../../../src/core/time/timecode';
import { sdrTableFolder } from './colorTables';
import { allFrames, decoderArgs, evenFrames, openPictureAt } from './decodeArgs';
import { withLocalEncoders } from './encoders';
import { inputArgs } from './inputArgs';
import { colorFilters, FILM_COLOR_ARGS, FILM_COLORS, lineFilters } from './pictureFilters';
import type { PictureSource } from './pictureSource';
import { runFfmpeg } from './programs';
import { soundFrom } from './sound';
import type { SoundStream } from './soundDecoder';
import type { SteadySound } from './steadySound';
import { steadySound } from './steadySound';

/** The part of a file that becomes the new one. */
export interface Trim {
  startSeconds: number;
  durationSeconds: number;
  /** Where the timecode of the file begins, if it has one. */
  startTimecode?: string;
}

/** The part begins later than its file, whose timecode FFmpeg would give it. */
function timecodeArgs({ startSeconds, startTimecode = '' }: Trim, { video: { frameRate } }: PictureSource): string[] {
  // Sound recorders write thousandths of a second. Films have none of these.
  if (!/[:;]\d\d$/.test(startTimecode)) return [];
  const start = parseTimecode(startTimecode, frameRate) + secondsToFrames(startSeconds, frameRate);
  return ['-timecode', timecodeOfDay(start, frameRate, startTimecode.includes(';'))];
}

function pictureArgs(source: PictureSource, settings: Partial<ExportSettings>, start?: string): string[] {
  const { videoCodec = 'h264_mf', pixelFormats } = formatById(settings.format ?? '');
  const { width, height, profile, pixelFormat = pixelFormats[0]?.value ?? '', targetBitrateMbps } = settings;
  const storage = /^yuva?\d/.test(pixelFormat) ? 'film' : pixelFormat.startsWith('yuvj') ? 'photo' : 'rgb';
  // A box that the picture fits into. Small ones stay small.
  const size = width && height
    ? `'min(${width},iw)':'min(${height},ih)':force_original_aspect_ratio=decrease:force_divisible_by=2`
    : 'iw:ih';
  const filters = [
    ...lineFilters(source.video),
    ...start === undefined ? [allFrames(source)] : [evenFrames(source.video.frameRate, start), 'setpts=PTS-STARTPTS'],
    ...colorFilters(source, size, storage, 'lanczos'),
    ...storage === 'film' ? [FILM_COLORS] : [],
  ];
  return [
    // The picture of some films begins a little after the sound. By itself, FFmpeg would repeat the first frame until then.
    '-map', `0:${source.video.index}`, '-c:v', videoCodec, '-vf', filters.join(), '-fps_mode', 'passthrough', ...storage === 'film' ? FILM_COLOR_ARGS : [],
    ...profile ? ['-profile:v', profile] : [], '-pix_fmt', pixelFormat,
    ...targetBitrateMbps ? ['-b:v', `${Math.round(targetBitrateMbps * 1000)}k`] : [],
  ];
}

/** Some of the channels that a sound has, in this order. */
const chosen = (channels: readonly number[]): string =>
  `pan=${['mono', 'stereo'][channels.length - 1] ?? `${channels.length}c`}|${channels.map((channel, n) => `c${n}=c${channel}`).join('|')}`;

/** What of a file's sound comes into a file of sound alone. Channels are counted through all streams; absent: all of them. */
export interface SoundChoice {
  streams?: readonly (AudioStreamInfo & Partial<SoundStream>)[];
  channels?: readonly number[];
}

/**
 * The input and the filters for a file of sound alone. That has no times, so it begins with the film's first picture, in silence where the
 * sound comes in later. The channels of several streams lie side by side, as long as the longest. `seconds`: where in the input it begins.
 */
function soundAlone(inputPath: string, seconds: number, { streams = [], channels = [] }: SoundChoice): Pick<SteadySound, 'input' | 'start'> & { filters: string } {
  const { input, names, start } = steadySound([...seconds > 0 ? ['-ss', seconds.toFixed(6)] : [], ...inputArgs(inputPath)], streams);
  // Read together, all go by the clock of the one that begins first.
  const late = Math.min(...streams.map((stream) => stream.late ?? 0));
  const longest = Math.max(...streams.map(({ durationSeconds }) => durationSeconds));
  // What is made even on its way no longer tells where its channels belong.
  const named = (layout: string) => (start ? `,aformat=channel_layouts=${layout}` : '');
  const placed = streams.map(({ sampleRate, layout }, n) => `[${names[n]}]${soundFrom(seconds, late, sampleRate)}${named(layout)}`);
  const even = placed.map((sound, n) => `${sound},apad=whole_dur=${longest.toFixed(6)}[${n}];`).join('');
  const joined = placed.length > 1 ? `${even}${placed.map((_, n) => `[${n}]`).join('')}amerge=inputs=${placed.length}` : placed.join();
  return { input, start, filters: [joined, ...channels.length > 0 ? [chosen(channels)] : []].join() };
}

/** A film keeps its streams of sound. `start`: seconds of the input that go. */
const soundArgs = ({ id, audioCodec = 'aac' }: ExportFormat, { streams = [] }: SoundChoice, start?: string): string[] => [
  ...streams.flatMap(({ index }) => ['-map', `0:${index}`]),
  ...start === undefined ? [] : ['-af', `atrim=start=${start},asetpts=PTS-${start}/TB`],
  '-c:a', audioCodec,
  // The container takes no other rate.
  ...id === 'mxf-op1a' ? ['-ar', '48000'] : [],
];

/**
 * `source`: the picture, where the file has one. Name all its streams of sound: clips may play any of them.
 */
export function buildTranscodeArgs(
  inputPath: string, outputPath: string, settings: Partial<ExportSettings>, trim?: Trim, source?: PictureSource, sound: SoundChoice = {},
): string[] {
  const format = formatById(settings.format ?? '');
  const opened = trim && source && openPictureAt(source, trim.startSeconds, 0);
  const input = opened?.input ?? [...trim ? ['-ss', trim.startSeconds.toFixed(6)] : [], ...inputArgs(inputPath)];
  return [
    '-hide_banner', '-y', ...source ? decoderArgs(source.video) : [], ...input, ...trim ? ['-t', trim.durationSeconds.toFixed(6)] : [],
    ...source ? pictureArgs(source, settings, opened?.start) : [],
    ...format.supportsAudio ? soundArgs(format, sound, opened?.start) : [],
    ...trim && source ? timecodeArgs(trim, source) : [],
    outputPath,
  ];
}

/** Makes a file of another kind out of a media file, at `outputPath`, which is replaced. */
export async function transcode(
  inputPath: string, outputPath: string, settings: Partial<ExportSettings>, { trim, source, ...sound }: { trim?: Trim; source?: PictureSource } & SoundChoice = {},
): Promise<string> {
  const { kind, audioCodec = 'pcm_s24le' } = formatById(settings.format ?? '');
  const alone = kind === 'audio' ? soundAlone(inputPath, (source?.beginning ?? 0) + (trim?.startSeconds ?? 0), sound) : undefined;
  const args = alone
    ? [...alone.input, '-filter_complex', alone.filters, ...trim ? ['-t', trim.durationSeconds.toFixed(6)] : [], '-c:a', audioCodec, outputPath]
    : withLocalEncoders(buildTranscodeArgs(inputPath, outputPath, settings, trim, source, sound));
  await runFfmpeg(args, undefined, undefined, await sdrTableFolder(), alone?.start).catch(({ message }: Error) => {
    throw new Error(t('transcode failed: {reason}', { reason: message }));
  });
  return outputPath;
}
