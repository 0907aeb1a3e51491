import type { VideoStreamInfo } from '../../../src/core/model/media';
import { isHdr } from './hdr';
import type { PictureSource } from './pictureSource';

/** Camcorders film odd and even lines at different moments, which shows as combs where something moves. */
export const lineFilters = ({ fieldOrder }: VideoStreamInfo): string[] =>
  (fieldOrder === 'progressive' ? [] : ['bwdif=mode=send_frame:deint=interlaced']);

/** How a picture's colours are stored, for `scale`: as on the screen, as in films, or as in photos. */
const STORED = { rgb: '', film: 'out_color_matrix=bt709:out_range=tv', photo: 'out_color_matrix=bt601:out_range=pc' } as const;
export type ColorStorage = keyof typeof STORED;

/**
 * The filters that bring a picture to a size (as `scale` takes it) and its colours to those of all others. For an HDR film,
 * FFmpeg has to run in the `sdrTableFolder`. `method`: how `scale` finds pixels between others.
 */
export function colorFilters(
  { video, hasHdColors }: Pick<PictureSource, 'video' | 'hasHdColors'>, size: string, storage: ColorStorage, method = 'bicubic',
): string[] {
  // Rounded down, as is usual, greys become greenish.
  const stored = STORED[storage] && `flags=${method}+accurate_rnd:${STORED[storage]}`;
  const { colorTransfer } = video;
  if (isHdr(colorTransfer)) {
    return [`scale=${size}:flags=${method}:in_color_matrix=bt2020`, 'format=gbrp10le', `lut3d=${colorTransfer}.cube`, ...stored ? [`scale=${stored}`] : []];
  }
  const matrix = hasHdColors ? 'in_color_matrix=bt709' : '';
  return [`scale=${[size, matrix, stored || `flags=${method}`].filter(Boolean).join(':')}`];
}

/** Tells players how a film's colours are stored that went through {@link colorFilters}. */
export const FILM_COLOR_ARGS: readonly string[] =
  ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv'];

/** The filter that says the same of each picture: ProRes goes by that. */
export const FILM_COLORS = 'setparams=colorspace=bt709:color_primaries=bt709:color_trc=bt709';
