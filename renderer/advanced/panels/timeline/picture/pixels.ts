/** A small picture that is copied as it stands. */
export interface Sprite {
  width: number;
  height: number;
  colors: Uint32Array;
}

/** A packed colour over another, by a share from 0 to 1. */
export function blend(color: number, share: number, below: number): number {
  let blended = 0;
  for (let shift = 0; shift < 32; shift += 8) {
    const [over, under] = [(color >>> shift) & 255, (below >>> shift) & 255];
    blended |= Math.round(under + (over - under) * share) << shift;
  }
  return blended >>> 0;
}

/** Pixels. The right and the lower edge are excluded. */
export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/**
 * A picture that is filled by hand and handed over whole: thousands of boxes take a canvas ten times as long. Colours are
 * packed as `Palette.packed` gives them. What reaches beyond the edges is left out.
 */
export class Pixels {
  readonly image: ImageData;
  private readonly colors: Uint32Array;

  constructor(readonly width: number, readonly height: number) {
    this.image = new ImageData(width, height);
    this.colors = new Uint32Array(this.image.data.buffer);
  }

  fill(color: number, { left, top, right, bottom }: Box): void {
    const [from, to] = [Math.max(0, left), Math.min(this.width, right)];
    if (from >= to) return;
    for (let y = Math.max(0, top); y < Math.min(this.height, bottom); y++) this.colors.fill(color, y * this.width + from, y * this.width + to);
  }

  /** The edge of a box, inside it. */
  frame(color: number, width: number, box: Box): void {
    const { left, top, right, bottom } = box;
    for (const side of [{ bottom: top + width }, { top: bottom - width }, { right: left + width }, { left: right - width }]) this.fill(color, { ...box, ...side });
  }

  /** Thin diagonal lines, so many pixels apart. */
  hatch(color: number, distance: number, { left, top, right, bottom }: Box): void {
    for (let y = Math.max(0, top); y < bottom; y++) {
      const first = left + (bottom - y) % distance;
      for (let x = first < 0 ? first % distance : first; x < Math.min(right, this.width); x += distance) this.dot(color, x, y);
    }
  }

  /** Lays a colour over what is there, by a share from 0 to 1. */
  cover(color: number, share: number, { left, top, right, bottom }: Box): void {
    for (let y = Math.max(0, top); y < Math.min(this.height, bottom); y++) {
      for (let x = Math.max(0, left); x < Math.min(this.width, right); x++) {
        const at = y * this.width + x;
        this.colors[at] = blend(color, share, this.colors[at]!);
      }
    }
  }

  dot(color: number, x: number, y: number): void {
    if (x >= 0 && x < this.width && y >= 0 && y < this.height) this.colors[y * this.width + x] = color;
  }

  /** A vertical line one pixel wide. */
  column(color: number, x: number, top: number, bottom: number): void {
    const end = Math.min(this.height, bottom) * this.width + x;
    for (let at = Math.max(0, top) * this.width + x; at < end; at += this.width) this.colors[at] = color;
  }

  /** Copies the part of a sprite that falls into a box, its upper left corner at `x` and the box's top. */
  place({ width, height, colors }: Sprite, x: number, { left, top, right, bottom }: Box): void {
    const from = Math.max(0, left, x);
    const to = Math.min(this.width, right, x + width);
    if (from >= to) return;
    for (let y = Math.max(0, top); y < Math.min(this.height, bottom, top + height); y++) {
      const row = (y - top) * width - x;
      this.colors.set(colors.subarray(row + from, row + to), y * this.width + from);
    }
  }
}
