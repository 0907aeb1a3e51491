import { useKeys } from '../../../ui';
import { getState } from '../store/store';
import type { PanelId } from '../workspace/panels';
import { keysFromEvent } from './chords';
import { commandForKeys } from './keyboardLayout';

/** Lets the keys of Select All mean what a panel lists, while that has them: elsewhere they take every clip, and Delete would empty the film. */
export function useSelectAll(panels: readonly PanelId[], select: () => void): void {
  useKeys('panel', (event) => {
    const { focusedPanel, shortcuts } = getState();
    const isMeant = panels.includes(focusedPanel) && commandForKeys(shortcuts, keysFromEvent(event), focusedPanel) === 'edit.selectAll';
    if (isMeant) select();
    return isMeant;
  });
}
