import { useEffect, useState } from 'react';
import { useKeys } from '../../ui';
import { getState, subscribe } from '../core/store/store';

/**
 * What the mouse took last of a curve or a mask, until it is pressed anywhere else or something is selected by keys. Delete is meant for
 * that, not for the selected clip, unless `remove` answers false. With Shift it closes gaps, which clips alone leave.
 */
export function useTaken<Thing>(remove: (taken: Thing) => false | void) {
  const [taken, take] = useState<Thing | null>(null);
  useEffect(() => {
    if (taken === null) return undefined;
    const leave = () => take(null);
    const { selection } = getState();
    const unsubscribe = subscribe(() => { if (getState().selection !== selection) leave(); });
    window.addEventListener('pointerdown', leave, { capture: true });
    return () => {
      unsubscribe();
      window.removeEventListener('pointerdown', leave, { capture: true });
    };
  }, [taken]);
  useKeys('panel', ({ key, shiftKey }) => {
    if (taken === null || shiftKey || !['Delete', 'Backspace'].includes(key)) return false;
    take(null);
    return remove(taken) !== false;
  }, taken !== null);
  return [taken, take] as const;
}
