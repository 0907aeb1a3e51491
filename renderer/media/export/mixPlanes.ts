import type { LaidPicture, PlanarPicture } from './planarPicture';

/** Microseconds. */
export interface FrameTiming {
  timestamp: number;
  duration: number;
}

/** Brightness, then both colours at half the size, in whole words: so four values can be mixed at once. */
interface Planes {
  data: Uint8Array<ArrayBuffer>;
  width: number;
  height: number;
}

/** What a frame is put together from. */
export interface MixedFrame {
  frame: VideoFrame;
  incoming?: { frame: VideoFrame; share: number };
  titles: readonly LaidPicture[];
}

/** Whether nothing lies over the frame. */
export const isPlain = ({ incoming, titles }: MixedFrame): boolean => !incoming && titles.length === 0;

const colorSize = ({ width, height }: Pick<Planes, 'width' | 'height'>) => ({ width: Math.ceil(width / 2), height: Math.ceil(height / 2) });

function layoutOf(frame: VideoFrame) {
  const { width, height } = frame.visibleRect ?? { width: frame.codedWidth, height: frame.codedHeight };
  const color = colorSize({ width, height });
  const [luma, half] = [width * height, color.width * color.height];
  const layout = [{ offset: 0, stride: width }, { offset: luma, stride: color.width }, { offset: luma + half, stride: color.width }];
  return { width, height, layout, size: luma + 2 * half };
}

/** How many bytes {@link copyPlanes} fills. */
export const planeBytes = (frame: VideoFrame): number => layoutOf(frame).size;

/** Copies brightness, then both colours at half the size, each row right behind the one before. */
export async function copyPlanes(frame: VideoFrame, target: Uint8Array<ArrayBuffer>): Promise<void> {
  await frame.copyTo(target, { layout: layoutOf(frame).layout });
}

const newBytes = (size: number) => new Uint8Array(size);

async function planesOf(frame: VideoFrame, bytesFor = newBytes): Promise<Planes> {
  const { width, height, size } = layoutOf(frame);
  const data = bytesFor(Math.ceil(size / 4) * 4);
  await copyPlanes(frame, data);
  return { data, width, height };
}

const EVERY_SECOND = 0x00ff00ff;
const HALF = 0x00800080;

/** Lays one picture over another by its share, 0 to 1. */
function dissolve(below: Planes, above: Planes, share: number): void {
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
function cover({ data, width, height }: Planes, title: PlanarPicture, opacity: number): void {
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

/**
 * Puts a frame together in the planes that encoders take, which costs a tenth of drawing it where the processor draws.
 * `bytesFor`: memory for each picture that goes into it, the frame's first.
 */
export async function mixedPlanes({ frame, incoming, titles }: MixedFrame, bytesFor?: (size: number) => Uint8Array<ArrayBuffer>): Promise<Planes> {
  const planes = await planesOf(frame, bytesFor);
  if (incoming) dissolve(planes, await planesOf(incoming.frame, bytesFor), incoming.share);
  for (const { picture, opacity } of titles) cover(planes, picture, opacity);
  return planes;
}

/** The same as a frame of its own. */
export async function mixPlanes(mixed: MixedFrame, timing: FrameTiming): Promise<VideoFrame> {
  const { frame } = mixed;
  if (isPlain(mixed)) return new VideoFrame(frame, timing);
  const { data, width, height } = await mixedPlanes(mixed);
  // The types don't know yet that a frame can take over its bytes.
  const init: VideoFrameBufferInit & { transfer: ArrayBuffer[] } = {
    ...timing, format: 'I420', codedWidth: width, codedHeight: height, colorSpace: frame.colorSpace.toJSON(), transfer: [data.buffer],
  };
  return new VideoFrame(data, init);
}
