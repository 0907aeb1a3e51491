import type { Placement } from '../../model/frameGraph/placement';
import { isTurned, placeInPicture } from '../../model/frameGraph/placement';
import { turnOf } from '../../render/gpu/pictures';
import type { Brightness, PictureSize } from './pictures';
import { brightnessOf } from './pictures';

/** Formats that begin with a byte of brightness for each pixel. */
const PLANAR: readonly (string | null)[] = ['I420', 'I422', 'I444', 'NV12'];

/** Black, and the steps from it to white, where films leave room on both sides. */
const [BLACK, STEPS] = [16, 219];

/** How much of a pixel lies between two places. */
const shareOf = (pixel: number, from: number, to: number): number => Math.min(pixel + 1, to) - Math.max(pixel, from);

/** A picture made smaller: each value is the mean of all that it stands for. Rows of the original begin `stride` apart. */
function shrunkBrightness(values: Uint8Array, from: PictureSize, stride: number, { width, height }: PictureSize): Brightness {
  const data = new Float32Array(width * height);
  const [across, down] = [from.width / width, from.height / height];
  const sums = new Float32Array(from.width);
  for (let y = 0, i = 0; y < height; y++) {
    sums.fill(0);
    for (let row = Math.floor(y * down); row < Math.min(from.height, (y + 1) * down); row++) {
      const share = shareOf(row, y * down, (y + 1) * down) / down;
      const first = row * stride;
      for (let x = 0; x < from.width; x++) sums[x]! += share * values[first + x]!;
    }
    for (let x = 0; x < width; x++, i++) {
      let sum = 0;
      for (let column = Math.floor(x * across); column < Math.min(from.width, (x + 1) * across); column++) {
        sum += shareOf(column, x * across, (x + 1) * across) * sums[column]!;
      }
      data[i] = sum / across;
    }
  }
  return { width, height, data };
}

/** A picture that is stored turned, as it is seen. */
function upright({ width: storedWidth, height: storedHeight, data }: Brightness, { width, height }: PictureSize, turn: Placement): Brightness {
  const indexOf = (x: number, y: number) => {
    const [across, down] = placeInPicture(turn, [(x + 0.5) / width, (y + 0.5) / height]);
    return Math.floor(down * storedHeight) * storedWidth + Math.floor(across * storedWidth);
  };
  const first = indexOf(0, 0);
  const [right, below] = [indexOf(1, 0) - first, indexOf(0, 1) - first];
  return { width, height, data: data.map((_, i) => data[first + (i % width) * right + Math.floor(i / width) * below]!) };
}

/** Reads how bright a film's pictures are, at a small size. */
export class SmallBrightness {
  private readonly context: OffscreenCanvasRenderingContext2D;
  private planes = new Uint8Array(0);

  constructor(private readonly size: PictureSize) {
    const context = new OffscreenCanvas(size.width, size.height).getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('no canvas to read pictures from');
    context.imageSmoothingQuality = 'medium';
    this.context = context;
  }

  async of(picture: VideoFrame): Promise<Brightness> {
    return await this.fromPlanes(picture) ?? this.drawn(picture);
  }

  /** From the picture's own bytes, which takes a fifth of the time. Nothing for those that have to be enlarged or converted. */
  private async fromPlanes(picture: VideoFrame): Promise<Brightness | undefined> {
    const { format, visibleRect, colorSpace } = picture;
    // The rectangle itself answers slowly, and is asked for each pixel.
    const { width = 0, height = 0 } = visibleRect ?? {};
    const turn = turnOf(picture);
    const size = turn && isTurned(turn) ? { width: this.size.height, height: this.size.width } : this.size;
    const isSmaller = width >= size.width && height >= size.height;
    if (!isSmaller || !PLANAR.includes(format)) return undefined;
    const length = picture.allocationSize();
    if (this.planes.length < length) this.planes = new Uint8Array(length);
    const [plane] = await picture.copyTo(this.planes);
    const small = shrunkBrightness(this.planes.subarray(plane!.offset), { width, height }, plane!.stride, size);
    if (!colorSpace.fullRange) {
      const { data } = small;
      for (let i = 0; i < data.length; i++) data[i] = Math.max(0, Math.min(255, (data[i]! - BLACK) * 255 / STEPS));
    }
    return turn ? upright(small, this.size, turn) : small;
  }

  private drawn(picture: VideoFrame): Brightness {
    const { width, height } = this.size;
    this.context.drawImage(picture, 0, 0, width, height);
    return brightnessOf(this.context.getImageData(0, 0, width, height).data, width, height);
  }
}
