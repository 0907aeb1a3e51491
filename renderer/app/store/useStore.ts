import { useStore as useAnyStore } from '../../ui';
import { simpleStore } from './simpleStore';
import type { SimpleState } from './state';

/** A value of the simple store, as {@link useAnyStore} reads any. */
export const useStore = <Value>(select: (state: SimpleState) => Value): Value => useAnyStore(simpleStore, select);
