import { useState } from 'react';

/** A picture that stays until the next one is there, for as long as there is one to be expected. */
export function useSteadyPicture(picture: string | null, isExpected: boolean): string | null {
  const [shown, setShown] = useState(picture);
  if (picture && picture !== shown) setShown(picture);
  return isExpected ? picture ?? shown : null;
}
