import { useSteadyPicture } from '../../media/strips/steadyPicture';
import { useThumbnail } from '../../media/strips/thumbnails';
import type { Shot } from './shots';

export const useShot = (shot: Shot | undefined): string | null =>
  useSteadyPicture(useThumbnail(shot?.path, shot?.seconds), shot !== undefined);
