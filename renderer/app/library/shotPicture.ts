import { useSteadyPicture } from '../../media/strips/steadyPicture';
import { useNearestThumbnail } from '../../media/strips/thumbnails';
import type { FilePicture } from '../../model/frameGraph/frameSource';

export const useShot = (shot: FilePicture | undefined): string | null =>
  useSteadyPicture(useNearestThumbnail(shot?.path, shot?.seconds), shot !== undefined);
