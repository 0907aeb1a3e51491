import { useKeys } from '../../../ui';
import { getState } from '../store/store';
import type { PanelId } from '../workspace/panels';

/**
 * Lets Delete mean what a panel lists, while that has the keys: clips may be selected, too. Where `remove` answers false there is
 * nothing of the kind, and it means them.
 */
export function useDelete(panels: readonly PanelId[], remove: () => boolean | void): void {
  useKeys('panel', ({ key }) => ['Delete', 'Backspace'].includes(key) && panels.includes(getState().focusedPanel) && remove() !== false);
}
