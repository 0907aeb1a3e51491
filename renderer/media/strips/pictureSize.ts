import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { openMediaUrl } from '../../bridge/files';
import { clipFrameSource } from '../../model/frameGraph/frameSource';
import { useLoaded } from '../../ui';
import { photoSize } from '../reading/photo';
import { useStripKey } from './drawnAnew';

export interface PictureSize {
  width: number;
  height: number;
}

const UNKNOWN: PictureSize = { width: 1920, height: 1080 };
/** By their strips' keys. */
const photos = new Map<string, Promise<PictureSize>>();

const measure = async (path: string): Promise<PictureSize> => photoSize(await openMediaUrl(path));

/** The size of a photo, which projects don't know. */
async function photoSizeOf(path: string, key: string): Promise<PictureSize> {
  const known = photos.get(key) ?? measure(path);
  photos.set(key, known);
  return known.catch(() => {
    // Its drive may come back.
    photos.delete(key);
    return UNKNOWN;
  });
}

/** The size at which a clip's picture is seen, for a component; null until it is known. Of several cameras the first one's counts. */
export function usePictureSize(project: Project, sequence: Sequence, clip: Clip): PictureSize | null {
  const { width, height, path, proxyPath = path, nestedSequenceId } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  const known = width && height && (path ?? nestedSequenceId) ? { width, height } : undefined;
  const key = useStripKey(known ? null : proxyPath ?? null);
  const ofPhoto = useLoaded(key, () => ({ value: photoSizeOf(proxyPath!, key!) }));
  // Counted in pixels of the sequence.
  const { num, den } = sequence.settings.pixelAspect;
  return known ? { ...known, width: known.width * num / den } : ofPhoto;
}
