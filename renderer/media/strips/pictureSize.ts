import type { MediaInfo } from '../../../src/core/model/media';
import { openMediaUrl } from '../../bridge/files';
import { useLoaded } from '../../ui';

export interface PictureSize {
  width: number;
  height: number;
}

const UNKNOWN: PictureSize = { width: 1920, height: 1080 };
const photos = new Map<string, Promise<PictureSize | null>>();

async function measure(path: string): Promise<PictureSize> {
  const response = await fetch(await openMediaUrl(path));
  const photo = await createImageBitmap(await response.blob(), { imageOrientation: 'from-image' });
  const { width, height } = photo;
  photo.close();
  return { width, height };
}

/** The size of a file's picture as it is seen. Projects don't know that of photos, so the file is asked. */
async function pictureSizeOf({ path, video }: MediaInfo): Promise<PictureSize> {
  if (video && video.width > 0 && video.height > 0) return { width: video.width, height: video.height };
  const known = photos.get(path) ?? measure(path).catch(() => null);
  photos.set(path, known);
  return await known ?? UNKNOWN;
}

/** The same for a component; null until it is known. */
export const usePictureSize = (media: MediaInfo | undefined): PictureSize | null =>
  useLoaded(media?.path ?? null, () => ({ value: media ? pictureSizeOf(media) : Promise.resolve(null) }));
