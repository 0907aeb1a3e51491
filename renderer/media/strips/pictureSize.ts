import type { VideoStreamInfo } from '../../../src/core/model/media';
import type { ProjectItem } from '../../../src/core/model/project';
import { openMediaUrl } from '../../bridge/files';
import { fileOf } from '../../model/time/shownClip';
import { useLoaded } from '../../ui';
import { photoSize } from '../reading/photo';

export interface PictureSize {
  width: number;
  height: number;
}

const UNKNOWN: PictureSize = { width: 1920, height: 1080 };
const photos = new Map<string, Promise<PictureSize | null>>();

const measure = async (path: string): Promise<PictureSize> => photoSize(await openMediaUrl(path));

/** The size of an item's picture as it is seen. Projects don't know that of photos, so the file is asked. */
async function pictureSizeOf(video: VideoStreamInfo | undefined, path: string): Promise<PictureSize> {
  if (video && video.width > 0 && video.height > 0) return { width: video.width, height: video.height };
  const known = photos.get(path) ?? measure(path).catch(() => null);
  photos.set(path, known);
  return await known ?? UNKNOWN;
}

/** The same for a component; null until it is known. */
export function usePictureSize(item: ProjectItem | undefined): PictureSize | null {
  const path = fileOf(item);
  return useLoaded(path ?? null, () => ({ value: path === undefined ? Promise.resolve(null) : pictureSizeOf(item?.media?.video, path) }));
}
