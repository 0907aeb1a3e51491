import { useEffect, useState } from 'react';
import { useKeys } from '../../ui';

/**
 * What the mouse took last of a curve or a mask, until it is pressed anywhere else. Delete is meant for that, not for the selected
 * clip.
 */
export function useTaken<Thing>(remove: (taken: Thing) => void) {
  const [taken, take] = useState<Thing | null>(null);
  useEffect(() => {
    if (taken === null) return undefined;
    const leave = () => take(null);
    window.addEventListener('pointerdown', leave, { capture: true });
    return () => window.removeEventListener('pointerdown', leave, { capture: true });
  }, [taken]);
  useKeys('panel', ({ key }) => {
    const isMeant = taken !== null && ['Delete', 'Backspace'].includes(key);
    if (isMeant) {
      remove(taken);
      take(null);
    }
    return isMeant;
  }, taken !== null);
  return [taken, take] as const;
}
