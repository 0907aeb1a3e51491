import { MODEL_SIDE } from './personFinder';

/** The window holds a matte file in memory as a whole. */
const FILE_LIMIT = 192 * 1024 * 1024;

export interface Size {
  width: number;
  height: number;
}

/** The size of a matte's frames: of the picture's shape, as fine as the model sees, and coarser for a long film. */
export function matteSize(picture: Size, frames: number): Size {
  const fine = MODEL_SIDE / Math.max(picture.width, picture.height);
  const fitting = Math.sqrt(FILE_LIMIT / (frames * picture.width * picture.height));
  const scale = Math.min(fine, fitting);
  return { width: Math.max(1, Math.round(picture.width * scale)), height: Math.max(1, Math.round(picture.height * scale)) };
}

/** Stretches a square of the model's size to a frame, reading between the pixels. */
export function stretched(square: Uint8Array, { width, height }: Size): Uint8Array {
  const frame = new Uint8Array(width * height);
  const place = (index: number, length: number) => {
    const at = Math.min(MODEL_SIDE - 1, Math.max(0, (index + 0.5) * MODEL_SIDE / length - 0.5));
    return { low: Math.floor(at), high: Math.min(MODEL_SIDE - 1, Math.floor(at) + 1), part: at % 1 };
  };
  const columns = Array.from({ length: width }, (_, x) => place(x, width));
  for (let y = 0; y < height; y++) {
    const row = place(y, height);
    const above = row.low * MODEL_SIDE;
    const below = row.high * MODEL_SIDE;
    for (let x = 0; x < width; x++) {
      const { low, high, part } = columns[x]!;
      const top = square[above + low]! * (1 - part) + square[above + high]! * part;
      const bottom = square[below + low]! * (1 - part) + square[below + high]! * part;
      frame[y * width + x] = Math.round(top * (1 - row.part) + bottom * row.part);
    }
  }
  return frame;
}
