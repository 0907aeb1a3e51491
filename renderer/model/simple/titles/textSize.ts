import { titleScale } from '../../../../src/core/model/titleScale';
import { roughTextWidth } from '../../../../src/core/text/textWidth';
import type { SimpleTextProps } from './textPresets';

/** Kept free at the frame's edges, as a fraction of its width, or of its height below and above several lines. */
const MARGIN = 0.05;
/** What a title keeps free that somebody put nearer to an edge. Widths are rough: one that seems to run out by so little may be inside. */
const NARROWER_MARGINS = [0, -MARGIN, -2 * MARGIN];
/** Between a text and the edge of the box behind it, in pixels of a 1080-line frame. */
export const BACKGROUND_MARGIN = 18;
/** From line to line, in text sizes. */
const LINE_HEIGHT = 1.2;
export const SMALLEST_TEXT = 8;
export const LARGEST_TEXT = 400;

/** The text's size, or less where it would not fit between the frame's edges. */
export function fittingTextSize(
  { text, font, size, align, x, y, background, scale }: SimpleTextProps, frameWidth: number, frameHeight: number, lineLength = 0, margin = MARGIN,
): number {
  const room = { left: 1 - x, center: 2 * Math.min(x, 1 - x), right: x }[align] - (align === 'center' ? 2 : 1) * margin;
  const pixels = (share: number, side: number) => (share * side) / titleScale(frameWidth, frameHeight) - (background ? 2 * BACKGROUND_MARGIN : 0);
  const ems = Math.max(roughTextWidth(text, font), roughTextWidth('x'.repeat(lineLength), font));
  if (ems === 0) return size;
  const across = pixels(room, frameWidth) / ems;
  const lines = text.split('\n').length;
  // Low texts have their last line near the edge.
  const down = lines === 1 ? Infinity : pixels(Math.min(1 - 2 * margin, 2 * Math.min(y, 1 - y)), frameHeight) / lines / LINE_HEIGHT;
  return Math.max(SMALLEST_TEXT, Math.min(size, Math.floor(Math.min(across, down) / (scale / 100))));
}

/** The margin within which a title stays: the one that it `kept` so far, or else a wide one. Nothing for one that runs out of the frame: it was meant to. */
export const marginOf = (props: SimpleTextProps, frameWidth: number, frameHeight: number, kept = MARGIN): number | undefined =>
  [kept, MARGIN, ...NARROWER_MARGINS].find((margin) => fittingTextSize(props, frameWidth, frameHeight, 0, margin) === props.size);
