import { askForeign, foreignInfo, shownSize, Undecided } from './foreignFacts';
import { sizeFor } from './foreignFrames';
import type { Detail } from './forwardFrames';

/** Pixels that a photo has at most: others would fill the memory. */
const LARGEST: Detail = { width: 6000, height: 4000 };

const isSmall = ({ width, height }: Detail): boolean => width < LARGEST.width && height < LARGEST.height;

/** A photo, upright. */
export interface DecodedPhoto {
  image: ImageBitmap;
  /** No larger one can be had. */
  isWhole: boolean;
}

/** The picture of a file that the window can't decode. */
async function foreignPhoto(url: string, options: ImageBitmapOptions, wanted: Detail): Promise<DecodedPhoto> {
  const { video } = await foreignInfo(url);
  if (!video) throw new Error('no picture');
  const { width } = sizeFor(video, isSmall(wanted) ? wanted : LARGEST);
  const photo = await askForeign(url, { photo: '', width });
  return { image: await createImageBitmap(await photo.blob(), options), isWhole: !isSmall(wanted) || width === shownSize(video).width };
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

/** Eighths of its sides beyond which a JPEG is decoded no faster than whole. */
const MOST_EIGHTHS = 6;
/** A file begins with the first; the others begin a part of it: all that may hold the picture's size, and those numbers among them that don't. */
const JPEG = 0xffd8;
const FRAMES = [0xffc0, 0xffcf] as const;
const OTHER_PARTS: readonly number[] = [0xffc4, 0xffc8, 0xffcc];

/** The size of a JPEG's picture as it is stored. Nothing for other files. */
function storedSize(file: ArrayBuffer): [width: number, height: number] | undefined {
  const bytes = new DataView(file);
  if (file.byteLength < 2 || bytes.getUint16(0) !== JPEG) return undefined;
  for (let at = 2; at + 9 <= file.byteLength; at += 2 + bytes.getUint16(at + 2)) {
    const part = bytes.getUint16(at);
    if (part >= FRAMES[0] && part <= FRAMES[1] && !OTHER_PARTS.includes(part)) return [bytes.getUint16(at + 7), bytes.getUint16(at + 5)];
  }
  return undefined;
}

/**
 * A JPEG that covers an area with few of its pixels, which takes a fraction of the time and memory. Nothing for other
 * files, and where that gains nothing.
 */
async function smallJpeg(file: Blob, options: ImageBitmapOptions, wanted: Detail): Promise<ImageBitmap | undefined> {
  const data = await file.arrayBuffer();
  const size = storedSize(data);
  // Whether it is seen upright shows only in the decoded picture.
  for (const [width, height] of size ? [size, size.toReversed() as typeof size] : []) {
    const eighths = Math.ceil(8 * Math.max(wanted.width / width, wanted.height / height));
    if (eighths > MOST_EIGHTHS) continue;
    const decoder = new ImageDecoder({
      data, type: 'image/jpeg', desiredWidth: Math.ceil(size![0] * eighths / 8), desiredHeight: Math.ceil(size![1] * eighths / 8),
    });
    const { image: frame } = await decoder.decode().finally(() => decoder.close());
    try {
      if (frame.displayWidth >= wanted.width && frame.displayHeight >= wanted.height) return await createImageBitmap(frame, options);
    } finally {
      frame.close();
    }
  }
  return undefined;
}

/** The photo at an address. Fails for one that can't be read. Of a large one, `wanted` are pixels that suffice. */
export async function decodePhoto(url: string, options: ImageBitmapOptions = {}, wanted = LARGEST): Promise<DecodedPhoto> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${response.status}`);
  const file = await response.blob();
  const small = isSmall(wanted) ? await smallJpeg(file, options, wanted).catch(() => undefined) : undefined;
  if (small) return { image: small, isWhole: false };
  const whole = (image: ImageBitmap): DecodedPhoto => ({ image, isWhole: true });
  try {
    return whole(await createImageBitmap(file, { imageOrientation: 'from-image', ...options }));
  } catch (error) {
    const drawing = await vectorPhoto(file, options);
    return drawing ? whole(drawing) : await foreignPhoto(url, options, wanted).catch((reason: unknown) => { throw reason instanceof Undecided ? reason : error; });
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
