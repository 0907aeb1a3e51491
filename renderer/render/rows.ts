import type { DecodedFrame } from '../../src/core/model/frameGraph';

/** From the first row on which something may be seen up to the last, in pixels. */
export type Rows = readonly [top: number, bottom: number];

/** A picture that was drawn here: a line of text on an empty frame is handed to the graphics card without the rest. */
export interface DrawnPicture extends DecodedFrame {
  /** Beyond them it is transparent. Absent: all rows may hold something. */
  rows?: Rows;
}

const NONE: Rows = [Infinity, -Infinity];

export const joinedRows = (all: readonly Rows[]): Rows =>
  all.reduce(([top, bottom], rows) => [Math.min(top, rows[0]), Math.max(bottom, rows[1])], NONE);

/** The whole rows of a picture of this height. */
export function rowsWithin([top, bottom]: Rows, height: number): Rows {
  const first = Math.max(0, Math.floor(top));
  return [Math.min(first, height), Math.min(height, Math.max(first, Math.ceil(bottom)))];
}
