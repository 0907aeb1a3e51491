import type { DecodedFrame } from '../../../src/core/model/frameGraph';
import type { Detail } from '../reading/forwardFrames';
import { decodePhoto } from '../reading/photo';

/** A decoded photo, upright. */
export interface StillPicture extends DecodedFrame {
  image: ImageBitmap;
  /** It has all the pixels of its file. */
  isWhole: boolean;
}

/** How much larger than wanted a picture may stay: below this, making it smaller gains nothing. */
const SLACK = 1.25;

/** Decodes the picture at an address with no more pixels than it takes to cover an area. */
export async function decodeStill(url: string, wanted: Detail): Promise<StillPicture> {
  const whole = await decodePhoto(url);
  const factor = Math.max(wanted.width / whole.width, wanted.height / whole.height);
  const facts = (image: ImageBitmap) => ({ data: new Uint8Array(0), image, width: image.width, height: image.height, at: performance.now() });
  if (factor * SLACK >= 1) return { ...facts(whole), isWhole: true };
  const small = await createImageBitmap(whole, {
    resizeWidth: Math.ceil(whole.width * factor),
    resizeHeight: Math.ceil(whole.height * factor),
    resizeQuality: 'high',
  });
  whole.close();
  return { ...facts(small), isWhole: false };
}
