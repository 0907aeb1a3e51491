import type { DecodedFrame } from '../../../src/core/model/frameGraph';
import { isVideoFrame, turnOf } from '../gpu/pictures';
import { readRgba } from '../readRgba';
import type { Pixels } from './laid';
import { usedMemory } from './memory';

/** A picture on its way to the worker. Whoever holds it last closes its frame. */
export interface CarriedPicture {
  frame: VideoFrame;
  /** Colours are multiplied by alpha. */
  isMultiplied: boolean;
}

/** Takes a picture along without copying it where the platform can. The original stays its owner's. */
export function carried({ image, data, width, height }: DecodedFrame): CarriedPicture {
  if (!image) {
    const frame = new VideoFrame(data, { format: 'RGBA', codedWidth: width, codedHeight: height, timestamp: 0 });
    return { frame, isMultiplied: false };
  }
  if (isVideoFrame(image)) return { frame: image.clone(), isMultiplied: false };
  return { frame: new VideoFrame(image, { timestamp: 0 }), isMultiplied: true };
}

/** Closing a frame that was handed on does nothing. */
export function closeAll(pictures: ReadonlyMap<unknown, CarriedPicture>): void {
  for (const { frame } of pictures.values()) frame.close();
}

function swapRedAndBlue(data: Uint8Array): void {
  for (let at = 0; at < data.length; at += 4) {
    const blue = data[at]!;
    data[at] = data[at + 2]!;
    data[at + 2] = blue;
  }
}

function divideByAlpha(data: Uint8Array): void {
  for (let at = 0; at < data.length; at += 4) {
    const alpha = data[at + 3]!;
    if (alpha === 0 || alpha === 255) continue;
    for (let k = at; k < at + 3; k++) data[k] = Math.min(255, Math.round(data[k]! * 255 / alpha));
  }
}

export async function readPixels({ frame, isMultiplied }: CarriedPicture): Promise<Pixels> {
  const { width = 0, height = 0 } = frame.visibleRect ?? {};
  const data = new Uint8Array(usedMemory(width * height * 4));
  // What canvases hold is copied as it is: turned into RGBA by the browser, faint pixels would lose their colour.
  if (frame.format === 'BGRA' || frame.format === 'BGRX') {
    await frame.copyTo(data);
    swapRedAndBlue(data);
  } else {
    await readRgba(frame, data);
  }
  if (isMultiplied) divideByAlpha(data);
  return { width, height, data, placement: turnOf(frame) };
}
