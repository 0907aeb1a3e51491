/** One state object that is replaced on every change, never changed in place. Both editors' stores are made of this. */
export interface Store<State extends object> {
  get(): State;
  /** Replaces the named fields, then calls every listener in the order of subscription. */
  set(patch: Partial<State>): void;
  /** Answers the end of the subscription. */
  subscribe(listener: () => void): () => void;
}

export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => state,
    set(patch) {
      state = { ...state, ...patch };
      // A listener may end another's subscription: the copy keeps this round complete.
      for (const listener of Array.from(listeners)) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => { listeners.delete(listener); };
    },
  };
}
