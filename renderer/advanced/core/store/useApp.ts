import type { Sequence } from '../../../../src/core/model/sequence';
import { useStore } from '../../../ui';
import type { Selection } from '../state/selection';
import type { AppState } from './appState';
import { activeOf } from './edits';
import { getState, subscribe } from './store';

const STORE = { get: getState, subscribe };

/**
 * A value of the state. The component is drawn again when it changes by identity, so select parts of the state or plain
 * values, and work out others with `useMemo`.
 */
export const useApp = <Value>(select: (state: AppState) => Value): Value => useStore(STORE, select);

/** The active sequence, without its playhead: that is `usePlayhead()`. */
export const useSequence = (): Sequence | null => useApp(({ project }) => activeOf(project));
export const usePlayhead = (): number => useApp((state) => state.playhead);
export const useSelection = (): Selection => useApp((state) => state.selection);
