import type { Rational } from '../../../src/core/time/rational';
import { framesToSeconds } from '../../../src/core/time/rational';
import { isHdr } from './hdr';
import { inputArgs } from './inputArgs';
import type { PictureSource } from './pictureSource';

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

/** Lines from which on a picture counts as HD, whose colours are stored in another way. */
const HD_LINES = 720;

/** The filters that bring a picture to a size and into the colours of all others. Run FFmpeg in {@link sdrTableFolder}. */
function colorFilters({ source: { video, isUntagged }, width, height, pixels }: PictureRequest): string[] {
  const size = `scale=${width}:${height}:flags=bilinear`;
  const film = pixels === 'yuv420p' ? ':out_color_matrix=bt709:out_range=tv' : '';
  const { colorTransfer } = video;
  if (isHdr(colorTransfer)) {
    return [`${size}:in_color_matrix=bt2020`, 'format=gbrp10le', `lut3d=${colorTransfer}.cube`, ...film ? [`scale=${film.slice(1)}`] : []];
  }
  return [`${size}${isUntagged && video.height >= HD_LINES ? ':in_color_matrix=bt709' : ''}${film}`];
}

/** Seconds from a file's start up to which it is quicker to begin there. */
const NEAR_START = 0.5;

/**
 * Gives so many pictures from `startFrame` on. Decoding begins at a key frame before it; the film is then counted out
 * evenly, which shows the right frame also where some are missing or their times are rounded.
 */
export function buildDecodeArgs(request: PictureRequest, startFrame: number, frames: number): string[] {
  const { source: { path, video, beginning, leadIn }, frameRate, pixels = 'rgba', holdsLast } = request;
  const start = beginning + framesToSeconds(startFrame, frameRate);
  const seek = start - leadIn < NEAR_START ? 0 : start - leadIn;
  const filters = [
    // Camcorders film odd and even lines at different moments, which shows as combs where something moves.
    ...video.fieldOrder === 'progressive' ? [] : ['bwdif=mode=send_frame:deint=interlaced'],
    ...holdsLast ? ['tpad=stop=-1:stop_mode=clone'] : [],
    `fps=${frameRate.num}/${frameRate.den}:start_time=${(start - seek).toFixed(6)}`,
    ...colorFilters(request),
  ];
  return [
    '-hide_banner', '-loglevel', 'error', '-noaccurate_seek', ...seek > 0 ? ['-ss', seek.toFixed(6)] : [], ...inputArgs(path),
    '-map', `0:${video.index}`, '-frames:v', String(Math.max(1, frames)), '-vf', filters.join(), '-fps_mode', 'passthrough',
    '-f', 'rawvideo', '-pix_fmt', pixels, 'pipe:1',
  ];
}
