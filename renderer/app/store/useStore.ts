import { useSyncExternalStore } from 'react';
import { simpleStore } from './simpleStore';
import type { SimpleState } from './state';

/**
 * A value of the simple store. The component is drawn again when it changes by identity, so select narrow values that
 * exist in the state, and work out others with `useMemo`.
 */
export function useStore<Value>(select: (state: SimpleState) => Value): Value {
  return useSyncExternalStore(simpleStore.subscribe, () => select(simpleStore.get()));
}
