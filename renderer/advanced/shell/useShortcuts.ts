import { useEffect } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { useKeys } from '../../ui';
import { commandById } from '../core/commands/catalogue/catalogue';
import { keysFromEvent } from '../core/keys/chords';
import { commandForKeys } from '../core/keys/keyboardLayout';
import { followKeyboard } from '../core/keys/keyNames';
import { commandEnabled, commandExists, dispatch } from '../core/registry/commands';
import { setStatus } from '../core/store/notices';
import { getState } from '../core/store/store';
import { walkToFrame } from '../core/workspace/walkToFrame';

/** Runs commands by their keys: those of the focused panel first. */
export function useShortcuts(): void {
  useEffect(followKeyboard, []);
  useKeys('application', (event) => {
    const { shortcuts, focusedPanel } = getState();
    const chord = keysFromEvent(event);
    const commandId = chord && commandForKeys(shortcuts, chord, focusedPanel);
    if (!commandId && event.key === 'F6') {
      walkToFrame(event.shiftKey ? -1 : 1);
      return true;
    }
    if (!commandId || !commandExists(commandId)) return false;
    if (!commandEnabled(commandId)) {
      const label = commandById(commandId)?.label.replace(/…$/, '');
      setStatus(t('{commandId} is not available right now', { commandId: label ?? commandId }));
      return false;
    }
    void dispatch(commandId);
    return true;
  });
}
