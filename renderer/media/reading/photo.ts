import { foreignInfo, shownSize } from './foreignFacts';
import { ForeignFrames } from './foreignFrames';

/** Pixels that a photo has at most: others would fill the memory. */
const LARGEST = { width: 6000, height: 4000 };

/** The picture of a file that the window can't decode. */
async function foreignPhoto(url: string, options: ImageBitmapOptions): Promise<ImageBitmap> {
  const { video } = await foreignInfo(url);
  if (!video) throw new Error('no picture');
  // Photos keep their colours for every pixel, which the planes of films don't.
  const frames = new ForeignFrames(url, { ...video, hasAlpha: true });
  try {
    const frame = await frames.at(0, { detail: LARGEST });
    const photo = await createImageBitmap(frame!, options);
    frame!.close();
    return photo;
  } finally {
    frames.close();
  }
}

/** The photo at an address, upright. Fails for one that can't be read. */
export async function decodePhoto(url: string, options: ImageBitmapOptions = {}): Promise<ImageBitmap> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${response.status}`);
  const own = createImageBitmap(await response.blob(), { imageOrientation: 'from-image', ...options });
  return own.catch((error: unknown) => foreignPhoto(url, options).catch(() => { throw error; }));
}

/** The size of a photo as it is seen: phones store theirs lying on the side. Its pixels are left alone. */
export async function photoSize(url: string): Promise<{ width: number; height: number }> {
  const photo = new Image();
  photo.src = url;
  const loading = new Promise((resolve, reject) => {
    photo.onload = resolve;
    photo.onerror = reject;
  });
  if (await loading.then(() => true, () => false)) return { width: photo.naturalWidth, height: photo.naturalHeight };
  const { video } = await foreignInfo(url);
  if (!video) throw new Error('no picture');
  return shownSize(video);
}
