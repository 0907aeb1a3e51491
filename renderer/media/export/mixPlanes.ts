import type { Planes } from '../../../src/core/export/planes';
import { colorSize, cover, dissolve } from '../../../src/core/export/planes';
import type { LaidPicture } from './planarPicture';

/** Microseconds. */
export interface FrameTiming {
  timestamp: number;
  duration: number;
}

/** What a frame is put together from. */
export interface MixedFrame {
  frame: VideoFrame;
  incoming?: { frame: VideoFrame; share: number };
  titles: readonly LaidPicture[];
}

/** Whether nothing lies over the frame. */
const isPlain = ({ incoming, titles }: MixedFrame): boolean => !incoming && titles.length === 0;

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
async function copyPlanes(frame: VideoFrame, target: Uint8Array<ArrayBuffer>): Promise<void> {
  await frame.copyTo(target, { layout: layoutOf(frame).layout });
}

const newBytes = (size: number) => new Uint8Array(size);

async function planesOf(frame: VideoFrame, bytesFor = newBytes): Promise<Planes> {
  const { width, height, size } = layoutOf(frame);
  const data = bytesFor(Math.ceil(size / 4) * 4);
  await copyPlanes(frame, data);
  return { data, width, height };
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

/** A frame put together in the planes that encoders take. The caller closes it. */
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
