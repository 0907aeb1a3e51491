import { useSyncExternalStore } from 'react';

/** What components read of a store. */
export interface Readable<State> {
  get(): State;
  subscribe(listener: () => void): () => void;
}

/**
 * A value of a store. The component is drawn again when it changes by identity, so select narrow values that exist in the
 * state, and work out others with `useMemo`.
 */
export function useStore<State, Value>(store: Readable<State>, select: (state: State) => Value): Value {
  return useSyncExternalStore(store.subscribe, () => select(store.get()));
}
