import { useState } from 'react';
import { useThumbnail } from '../../media/strips/thumbnails';
import type { Shot } from './shots';

/** A picture that stays until the next one is there, for as long as there is one to be expected. */
export function useSteadyPicture(picture: string | null, isExpected: boolean): string | null {
  const [shown, setShown] = useState(picture);
  if (picture && picture !== shown) setShown(picture);
  return isExpected ? picture ?? shown : null;
}

export const useShot = (shot: Shot | undefined): string | null =>
  useSteadyPicture(useThumbnail(shot?.path, shot?.seconds), shot !== undefined);
