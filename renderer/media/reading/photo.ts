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

/** Pixels along the longer side of what is drawn of a picture that has none. */
const VECTOR_SIDE = 2160;

/** The picture of an SVG file, which the window draws only as an element. Nothing for other files. */
async function vectorPhoto(file: Blob, options: ImageBitmapOptions): Promise<ImageBitmap | undefined> {
  if (!/<svg[\s>]/.test(await file.slice(0, 4096).text())) return undefined;
  const url = URL.createObjectURL(new Blob([file], { type: 'image/svg+xml' }));
  try {
    const picture = new Image();
    picture.src = url;
    await picture.decode();
    const scale = VECTOR_SIDE / Math.max(1, picture.naturalWidth, picture.naturalHeight);
    const canvas = new OffscreenCanvas(Math.ceil(picture.naturalWidth * scale), Math.ceil(picture.naturalHeight * scale));
    canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height);
    return await createImageBitmap(canvas, options);
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** The photo at an address, upright. Fails for one that can't be read. */
export async function decodePhoto(url: string, options: ImageBitmapOptions = {}): Promise<ImageBitmap> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${response.status}`);
  const file = await response.blob();
  try {
    return await createImageBitmap(file, { imageOrientation: 'from-image', ...options });
  } catch (error) {
    return await vectorPhoto(file, options) ?? await foreignPhoto(url, options).catch(() => { throw error; });
  }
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
