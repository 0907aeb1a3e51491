import { useEffect, useState } from 'react';
import { useKeys } from '../../ui';

/**
 * What the mouse took last of a curve or a mask, until it is pressed anywhere else. Delete is meant for that, not for the selected
 * clip, unless `remove` answers false.
 */
export function useTaken<Thing>(remove: (taken: Thing) => false | void) {
  const [taken, take] = useState<Thing | null>(null);
  useEffect(() => {
    if (taken === null) return undefined;
    const leave = () => take(null);
    window.addEventListener('pointerdown', leave, { capture: true });
    return () => window.removeEventListener('pointerdown', leave, { capture: true });
  }, [taken]);
  useKeys('panel', ({ key }) => {
    if (taken === null || !['Delete', 'Backspace'].includes(key)) return false;
    take(null);
    return remove(taken) !== false;
  }, taken !== null);
  return [taken, take] as const;
}
