/** What a film's matrix multiplies the plane of blue by. The matrix of small films stays within what Chromium counts with. */
const BLUE_FACTORS: Readonly<Record<string, number>> = { bt709: 2.1124, 'bt2020-ncl': 2.1418 };
/** The most that it multiplies by where the processor turns planes into red, green and blue: yellow became pale, and blue dark. */
const MOST_COUNTED = 2;

/** Blue of a film, 211 of 255, which comes out as 204 where it counts too little. */
const KNOWN_BLUE = { y: 81, u: 192, v: 128 };
const LEAST_BLUE = 207;

async function countsTooLittle(): Promise<boolean> {
  const { y, u, v } = KNOWN_BLUE;
  const frame = new VideoFrame(new Uint8Array([y, y, y, y, u, v]), {
    format: 'I420', codedWidth: 2, codedHeight: 2, timestamp: 0, colorSpace: { matrix: 'bt709', primaries: 'bt709', transfer: 'bt709', fullRange: false },
  });
  const pixels = new Uint8Array(16);
  await frame.copyTo(pixels, { format: 'RGBA' }).finally(() => frame.close());
  return pixels[2]! < LEAST_BLUE;
}

let isWeak: Promise<boolean> | undefined;

/** By how much a frame's plane of blue has to be stronger so that its colours come out right. */
async function missingBlue({ format, colorSpace: { matrix, fullRange } }: VideoFrame): Promise<number> {
  const factor = /^(I4|NV12)/.test(format ?? '') && !fullRange ? BLUE_FACTORS[matrix ?? ''] : undefined;
  return factor && await (isWeak ??= countsTooLittle()) ? factor / MOST_COUNTED : 1;
}

/** A copy of a frame with a plane of blue that is `strength` times as strong, the caller's to close. `memory` is lent for the work. */
async function withBlue(frame: VideoFrame, strength: number, memory: Uint8Array<ArrayBuffer>): Promise<VideoFrame> {
  const { colorSpace } = frame;
  const format = frame.format!;
  const { width: codedWidth, height: codedHeight } = frame.visibleRect!;
  const length = frame.allocationSize();
  const planes = memory.length >= length ? memory.subarray(0, length) : new Uint8Array(length);
  const [, blue, red] = await frame.copyTo(planes);
  const bits = Number(/P(1\d)$/.exec(format)?.[1] ?? 8);
  const [middle, most] = [2 ** (bits - 1), 2 ** bits - 1];
  const stronger = Array.from({ length: most + 1 }, (_, value) => Math.max(0, Math.min(most, Math.round(middle + (value - middle) * strength))));
  const Samples = bits > 8 ? Uint16Array : Uint8Array;
  const samples = new Samples(planes.buffer, planes.byteOffset + blue!.offset, ((red?.offset ?? length) - blue!.offset) / Samples.BYTES_PER_ELEMENT);
  // NV12 has both colours in one plane, by turns.
  for (let at = 0, step = red ? 1 : 2; at < samples.length; at += step) samples[at] = stronger[samples[at]!]!;
  return new VideoFrame(planes, { format, codedWidth, codedHeight, timestamp: 0, colorSpace });
}

/** Reads a frame's pixels as red, green, blue and alpha, in the colours of its film. */
export async function readRgba(frame: VideoFrame, pixels: Uint8Array<ArrayBuffer> | Uint8ClampedArray<ArrayBuffer>): Promise<void> {
  const strength = await missingBlue(frame);
  const shown = strength === 1 ? frame : await withBlue(frame, strength, new Uint8Array(pixels.buffer, pixels.byteOffset, pixels.length));
  await shown.copyTo(pixels, { format: 'RGBA' }).finally(() => { if (shown !== frame) shown.close(); });
}
