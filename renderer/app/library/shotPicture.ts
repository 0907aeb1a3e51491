import { useSteadyPicture } from '../../media/strips/steadyPicture';
import { useNearestThumbnail } from '../../media/strips/thumbnails';
import type { Shot } from './shots';

export const useShot = (shot: Shot | undefined): string | null =>
  useSteadyPicture(useNearestThumbnail(shot?.path, shot?.seconds), shot !== undefined);
