/** Brightness, then both colours at half the size, in whole words: so four values can be mixed at once. */
export interface Planes {
  data: Uint8Array<ArrayBuffer>;
  width: number;
  height: number;
}

/** A title or caption in the planes of video frames, cut to what shows. Sides are even numbers of pixels. */
export interface PlanarPicture {
  x: number;
  y: number;
  width: number;
  height: number;
  /** Brightness and its cover, 0 to 255 each; colours, and their cover, for every four pixels. Values are multiplied by it. */
  luma: Float32Array;
  cover: Uint8Array;
  blue: Float32Array;
  red: Float32Array;
  colorCover: Float32Array;
}

export const colorSize = ({ width, height }: Pick<Planes, 'width' | 'height'>) => ({ width: Math.ceil(width / 2), height: Math.ceil(height / 2) });

const EVERY_SECOND = 0x00ff00ff;
const HALF = 0x00800080;

/** Lays one picture over another by its share, 0 to 1. */
export function dissolve(below: Planes, above: Planes, share: number): void {
  const [a, b] = [new Uint32Array(below.data.buffer), new Uint32Array(above.data.buffer)];
  const over = Math.round(share * 256);
  const under = 256 - over;
  for (let i = 0; i < a.length; i++) {
    const [x, y] = [a[i]!, b[i]!];
    const even = (Math.imul(x & EVERY_SECOND, under) + Math.imul(y & EVERY_SECOND, over) + HALF) >>> 8;
    const odd = Math.imul((x >>> 8) & EVERY_SECOND, under) + Math.imul((y >>> 8) & EVERY_SECOND, over) + HALF;
    a[i] = (even & EVERY_SECOND) | (odd & ~EVERY_SECOND);
  }
}

/** Lays a title over a picture. */
export function cover({ data, width, height }: Planes, title: PlanarPicture, opacity: number): void {
  for (let row = 0; row < Math.min(title.height, height - title.y); row++) {
    const target = (title.y + row) * width + title.x;
    const source = row * title.width;
    for (let column = 0; column < Math.min(title.width, width - title.x); column++) {
      const share = title.cover[source + column]! / 255 * opacity;
      if (share > 0) data[target + column] = data[target + column]! * (1 - share) + title.luma[source + column]! * opacity + 0.5;
    }
  }
  const color = colorSize({ width, height });
  const planes = [title.blue, title.red];
  const half = { x: title.x >> 1, y: title.y >> 1, width: title.width >> 1, height: title.height >> 1 };
  planes.forEach((plane, index) => {
    const start = width * height + index * color.width * color.height;
    for (let row = 0; row < Math.min(half.height, color.height - half.y); row++) {
      const target = start + (half.y + row) * color.width + half.x;
      const source = row * half.width;
      for (let column = 0; column < Math.min(half.width, color.width - half.x); column++) {
        const share = title.colorCover[source + column]! * opacity;
        if (share > 0) data[target + column] = data[target + column]! * (1 - share) + plane[source + column]! * opacity + 0.5;
      }
    }
  });
}

/** Of a picture's numbers that stand before its planes: where it lies, and its size. */
const HEAD = 4;

/** Pictures one behind the other, as they travel to the main process. An empty one keeps its place. */
export function bytesOfPictures(pictures: readonly (PlanarPicture | null)[]): Uint8Array<ArrayBuffer> {
  const parts = pictures.flatMap((picture): (Int32Array | Float32Array | Uint8Array)[] => {
    if (!picture) return [new Int32Array(HEAD)];
    const { x, y, width, height, luma, blue, red, colorCover, cover: covered } = picture;
    return [Int32Array.of(x, y, width, height), luma, blue, red, colorCover, covered];
  });
  const bytes = new Uint8Array(parts.reduce((sum, { byteLength }) => sum + byteLength, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(new Uint8Array(part.buffer, part.byteOffset, part.byteLength), at);
    at += part.byteLength;
  }
  return bytes;
}

/** The pictures that {@link bytesOfPictures} has put one behind the other. */
export function picturesInBytes({ buffer, byteLength }: Uint8Array<ArrayBuffer>): PlanarPicture[] {
  const pictures: PlanarPicture[] = [];
  for (let at = 0; at < byteLength;) {
    const [x, y, width, height] = new Int32Array(buffer, at, HEAD) as unknown as [number, number, number, number];
    at += HEAD * 4;
    const area = width * height;
    const floats = (length: number) => {
      const values = new Float32Array(buffer, at, length);
      at += length * 4;
      return values;
    };
    const planes = { luma: floats(area), blue: floats(area / 4), red: floats(area / 4), colorCover: floats(area / 4) };
    pictures.push({ x, y, width, height, ...planes, cover: new Uint8Array(buffer, at, area) });
    at += area;
  }
  return pictures;
}
