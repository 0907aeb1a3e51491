import { createStore } from '../../../model/store/store';
import type { AppState } from './appState';
import { initialAppState } from './appState';

/** The one state of the advanced editor, for as long as the window is open. */
const store = createStore(initialAppState());

export const getState = store.get;
/** Calls the listener after every change; the answer ends that. */
export const subscribe = store.subscribe;

/** Replaces fields of the state, then tells everybody. The project is changed by `mutate` and its neighbours alone. */
export function set(patch: Partial<AppState> | ((state: AppState) => Partial<AppState>)): void {
  const state = getState();
  store.set({ ...(typeof patch === 'function' ? patch(state) : patch), version: state.version + 1 });
}
