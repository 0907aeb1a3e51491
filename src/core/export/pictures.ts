import type { KeptMiddle } from '../model/frameGraph';
import type { SequenceSettings } from '../model/sequence';
import type { ExportSettings } from './exportSettings';

export interface PixelSize {
  width: number;
  height: number;
}

/** Formats that store colours for every second pixel of a row, of every second row. */
const HALVES_COLORS = /^yuvj?a?42[02]/;

/** Whether a film keeps what is transparent. */
export const hasAlpha = ({ pixelFormat }: ExportSettings): boolean => /^(rgba|yuva)/.test(pixelFormat);

/** Whether the picture loses some of its edges. */
export const isCropped = ({ crop = {} }: { crop?: Partial<ExportSettings['crop']> }): boolean => Object.values(crop).some((pixels) => pixels > 0);

/** The even number of pixels nearest to a length. */
export const evenSide = (length: number): number => Math.max(2, Math.round(length / 2) * 2);

/** The size of the film: even numbers where its format stores colours for two pixels at once. */
export function outputSize({ width, height, pixelFormat }: ExportSettings): PixelSize {
  return HALVES_COLORS.test(pixelFormat) ? { width: evenSide(width), height: evenSide(height) } : { width, height };
}

/**
 * The size at which the window draws the film's pictures: in the sequence's shape, inside the film or, where edges are cut
 * off or the shape is lost, covering it. FFmpeg does the rest.
 */
export function sentSize({ frameWidth, frameHeight }: Pick<SequenceSettings, 'frameWidth' | 'frameHeight'>, settings: ExportSettings): PixelSize {
  // People count the pixels of an edge in the sequence, whatever size the film has.
  if (isCropped(settings)) return { width: evenSide(frameWidth), height: evenSide(frameHeight) };
  const output = outputSize(settings);
  const covers = settings.scaleMode === 'scale-to-fill' || settings.scaleMode === 'stretch-to-fill';
  const scale = (covers ? Math.max : Math.min)(output.width / frameWidth, output.height / frameHeight);
  const [width, height] = [frameWidth * scale, frameHeight * scale];
  // A pixel more or less is no other shape.
  const fits = Math.abs(width - output.width) < 1 && Math.abs(height - output.height) < 1;
  return fits ? output : { width: evenSide(width), height: evenSide(height) };
}

/** What is left of a picture that the window draws when it fills a film of another shape. */
export function keptMiddle({ width, height }: PixelSize, settings: ExportSettings): KeptMiddle | undefined {
  const output = outputSize(settings);
  if (settings.scaleMode !== 'scale-to-fill' || width === output.width && height === output.height) return undefined;
  const { num, den } = settings.pixelAspect;
  const share = output.width / output.height / (width * num / den / height);
  return { width: Math.min(1, share), height: Math.min(1, 1 / share) };
}

/** How pictures lie in memory, by FFmpeg's names. */
export type SentPixels = 'yuv420p' | 'rgba';

/**
 * How the pictures travel to FFmpeg: in the planes of the film where that stores just what the window reads from the graphics
 * card, else as red, green, blue and alpha.
 */
export function sentPixels({ pixelFormat, colorSpace = 'rec709' }: ExportSettings): SentPixels {
  return pixelFormat === 'yuv420p' && colorSpace === 'rec709' ? 'yuv420p' : 'rgba';
}
