/**
 * Frame pixels for each pixel of a title's or a caption's sizes, which are those of a 1080-line frame. The shorter side
 * counts, so that text keeps its share of a portrait frame's width.
 */
export function titleScale(width: number, height: number): number {
  return Math.min(width, height) / 1080;
}
