import type { DecodedFrame } from '../../../src/core/model/frameGraph';
import type { Detail } from '../reading/forwardFrames';
import { decodePhoto } from '../reading/photo';

/** A decoded photo, upright. */
export interface StillPicture extends DecodedFrame {
  image: ImageBitmap;
  /** No larger one can be had. */
  isWhole: boolean;
}

/** How much larger than wanted a picture may stay: below this, making it smaller gains nothing. */
const SLACK = 1.25;

/** Decodes the picture at an address with no more pixels than it takes to cover an area. */
export async function decodeStill(url: string, wanted: Detail): Promise<StillPicture> {
  const { image: photo, isWhole } = await decodePhoto(url, {}, wanted);
  const factor = Math.max(wanted.width / photo.width, wanted.height / photo.height);
  const facts = (image: ImageBitmap) => ({ data: new Uint8Array(0), image, width: image.width, height: image.height, at: performance.now() });
  if (factor * SLACK >= 1) return { ...facts(photo), isWhole };
  const small = await createImageBitmap(photo, {
    resizeWidth: Math.ceil(photo.width * factor),
    resizeHeight: Math.ceil(photo.height * factor),
    resizeQuality: 'high',
  });
  photo.close();
  return { ...facts(small), isWhole: false };
}
