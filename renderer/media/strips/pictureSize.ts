import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { openMediaUrl } from '../../bridge/files';
import { clipFrameSource } from '../../model/frameGraph/frameSource';
import { useLoaded } from '../../ui';
import { photoSize } from '../reading/photo';

export interface PictureSize {
  width: number;
  height: number;
}

const UNKNOWN: PictureSize = { width: 1920, height: 1080 };
const photos = new Map<string, Promise<PictureSize>>();

const measure = async (path: string): Promise<PictureSize> => photoSize(await openMediaUrl(path));

/** The size of a photo, which projects don't know. */
async function photoSizeOf(path: string): Promise<PictureSize> {
  const known = photos.get(path) ?? measure(path);
  photos.set(path, known);
  return known.catch(() => {
    // Its drive may come back.
    photos.delete(path);
    return UNKNOWN;
  });
}

/** The size at which a clip's picture is seen, for a component; null until it is known. Of several cameras the first one's counts. */
export function usePictureSize(project: Project, sequence: Sequence, clip: Clip): PictureSize | null {
  const { width, height, path, proxyPath = path, nestedSequenceId } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  const known = width && height && (path ?? nestedSequenceId) ? { width, height } : undefined;
  const ofPhoto = useLoaded(known ? null : proxyPath ?? null, () => ({ value: photoSizeOf(proxyPath!) }));
  // Counted in pixels of the sequence.
  const { num, den } = sequence.settings.pixelAspect;
  return known ? { ...known, width: known.width * num / den } : ofPhoto;
}
