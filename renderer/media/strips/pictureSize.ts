import type { Clip } from '../../../src/core/model/clip';
import type { VideoStreamInfo } from '../../../src/core/model/media';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { openMediaUrl } from '../../bridge/files';
import { momentOf } from '../../model/time/moment';
import { fileOf, itemOf, shownClip } from '../../model/time/shownClip';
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

/** The size of a clip's picture for a component; null until it is known. Of several cameras the first one's counts. */
export function usePictureSize(project: Project, sequence: Sequence, clip: Clip): PictureSize | null {
  const item = itemOf(project, shownClip(project, sequence, clip, momentOf(clip.start))?.clip.itemId);
  const path = fileOf(item);
  const ofFile = useLoaded(path ?? null, () => ({ value: path === undefined ? Promise.resolve(null) : pictureSizeOf(item?.media?.video, path) }));
  const nested = project.sequences[item?.sequenceId ?? '']?.settings;
  return nested ? { width: nested.frameWidth, height: nested.frameHeight } : ofFile;
}
