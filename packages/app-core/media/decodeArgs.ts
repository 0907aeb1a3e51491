import type { VideoStreamInfo } from '../../../src/core/model/media';
import type { Rational } from '../../../src/core/time/rational';
import { framesToSeconds } from '../../../src/core/time/rational';
import { inputArgs } from './inputArgs';
import { colorFilters, lineFilters } from './pictureFilters';
import type { FilmClock, PictureSource } from './pictureSource';

/** How pictures lie in memory, by FFmpeg's names: four bytes a pixel, or brightness and colours in planes of their own. */
export type PixelLayout = 'rgba' | 'yuv420p';

export interface PictureRequest {
  source: PictureSource;
  /** Pixels. */
  width: number;
  height: number;
  /** By which frames count, from the file's beginning. */
  frameRate: Rational;
  /** Absent: "rgba". */
  pixels?: PixelLayout;
  /** Whether the last frame stays after the film's end. */
  holdsLast?: boolean;
}

/** The bytes of one picture. */
export function pictureBytes({ width, height, pixels = 'rgba' }: Pick<PictureRequest, 'width' | 'height' | 'pixels'>): number {
  return pixels === 'rgba' ? width * height * 4 : width * height + 2 * Math.ceil(width / 2) * Math.ceil(height / 2);
}

/** Seconds from a file's start up to which it is quicker to begin there. */
const NEAR_START = 0.5;

/**
 * The arguments that open a film from a key frame before a time on, in seconds from its beginning, and how long after that
 * the time comes. `late`: see {@link PictureSource}.
 */
export function openAt({ path, beginning, leadIn }: FilmClock, seconds: number, late = 0): { input: string[]; start: string } {
  const start = beginning + seconds;
  const seek = start - leadIn < NEAR_START ? 0 : start - leadIn;
  return { input: ['-noaccurate_seek', ...seek > 0 ? ['-ss', seek.toFixed(6)] : [], ...inputArgs(path)], start: (start - Math.max(seek, late)).toFixed(6) };
}

/**
 * The arguments that open a film for its picture from a key frame before a time on, in seconds from its beginning, and the second at
 * which filters then meet that time. `late`: 0 when its sound is read along. Some films keep their clock, see
 * {@link PictureSource.keepsClock}: output must begin its times anew.
 */
export function openPictureAt(source: PictureSource, seconds: number, late = source.late): { input: string[]; start: string } {
  const opened = openAt(source, seconds, late);
  if (!source.keepsClock || !opened.input.includes('-ss')) return opened;
  return { input: ['-copyts', '-start_at_zero', ...opened.input], start: (source.beginning + seconds - late).toFixed(6) };
}

/** Counts a film out evenly from a time on: that shows the right frame also where some are missing or times are rounded. */
export const evenFrames = ({ num, den }: Rational, start: string): string => `fps=${num}/${den}:start_time=${start}`;

/** Seconds by which a copy's sound may be ahead. Moved on to the next frame, a picture that began later would count as a late one. */
const COPIED_AHEAD = 0.083;

/**
 * Counts out all frames of a film that is encoded anew, evenly. A phone leaves frames out where it is dark: encoders would take the mean
 * rate for that of all frames, lose some and move the others.
 */
export function allFrames({ video: { frameRate }, beginning }: PictureSource): string {
  const start = Math.min(beginning, COPIED_AHEAD);
  return `setpts=PTS-${(beginning - start).toFixed(6)}/TB,${evenFrames(frameRate, start.toFixed(6))}`;
}

/** Decoders that show what is transparent where the usual ones don't, by codec. */
const ALPHA_DECODERS: Readonly<Record<string, string>> = { vp8: 'libvpx', vp9: 'libvpx-vp9' };

/**
 * Codecs whose pictures consist of many parts. All threads work at one picture: else each takes its own, and the first comes
 * when the last has begun.
 */
const IN_PARTS: readonly string[] = ['prores', 'dnxhd'];
/** Frames ahead from which on a new FFmpeg has a picture of theirs sooner than one that runs: each stands alone, and takes long. */
const FAR_IN_PARTS = 24;
export const isSoonerAnew = ({ codec }: VideoStreamInfo, ahead: number): boolean => IN_PARTS.includes(codec) && ahead > FAR_IN_PARTS;

/** The options before an input by which its picture is decoded with all that it holds. */
export function decoderArgs({ codec, hasAlpha }: VideoStreamInfo): string[] {
  const decoder = hasAlpha ? ALPHA_DECODERS[codec] : undefined;
  return [...decoder ? ['-c:v', decoder] : [], ...IN_PARTS.includes(codec) ? ['-thread_type', 'slice'] : []];
}

/** Gives so many pictures from `startFrame` on. */
export function buildDecodeArgs(request: PictureRequest, startFrame: number, frames: number): string[] {
  const { source, width, height, frameRate, pixels = 'rgba', holdsLast } = request;
  const { input, start } = openPictureAt(source, framesToSeconds(startFrame, frameRate));
  const { changesSize, video } = source;
  const filters = [
    ...changesSize ? [`scale=${video.width}:${video.height}`] : [],
    ...lineFilters(video),
    ...holdsLast ? ['tpad=stop=-1:stop_mode=clone'] : [],
    evenFrames(frameRate, start),
    ...colorFilters(source, `${width}:${height}`, pixels === 'rgba' ? 'rgb' : 'film', 'bilinear'),
  ];
  return [
    '-hide_banner', '-loglevel', 'error', ...decoderArgs(video), ...changesSize ? ['-reinit_filter', '0'] : [], ...input,
    '-map', `0:${video.index}`, '-frames:v', String(Math.max(1, frames)),
    '-vf', filters.join(), '-fps_mode', 'passthrough', '-f', 'rawvideo', '-pix_fmt', pixels, 'pipe:1',
  ];
}
