import { useEffect } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { useKeys } from '../../ui';
import { commandById } from '../core/commands/catalogue/catalogue';
import { keysFromEvent } from '../core/keys/chords';
import { commandForKeys } from '../core/keys/keyboardLayout';
import { followKeyboard } from '../core/keys/keyNames';
import { commandChecked, commandEnabled, commandExists, dispatch } from '../core/registry/commands';
import { setStatus } from '../core/store/notices';
import { getState } from '../core/store/store';
import { walkToFrame } from '../core/workspace/walkToFrame';
import { walkToMenus } from './walkToMenus';

/** The browser does it by the menu key alone, which many keyboards lack. */
function openMenuOf(element: Element): void {
  const { left, top, width, height } = element.getBoundingClientRect();
  element.dispatchEvent(new MouseEvent('contextmenu', { clientX: left + width / 2, clientY: top + height / 2, bubbles: true, cancelable: true }));
}

/** Leads a person who works by keyboard to another panel, to the menus, or to that of what has the focus. */
function walkAbout({ key, shiftKey }: KeyboardEvent): boolean {
  if (key === 'F6') walkToFrame(shiftKey ? -1 : 1);
  else if (key === 'F10' && shiftKey) openMenuOf(document.activeElement ?? document.body);
  else if (key === 'F10') walkToMenus();
  else return false;
  return true;
}

/** Says which tool a key took, and what that does: it may have been hit by chance, beside a field. */
function tellSwitch(commandId: string): void {
  const { label, description } = commandById(commandId)!;
  if (commandId.startsWith('tool.')) setStatus(`${label}: ${description}`);
  else if (commandId === 'sequence.snap') setStatus(commandChecked(commandId) ? t('Snap on') : t('Snap off'));
}

/** They go on while their key is held, whichever that is. */
const REPEATED = /^(edit\.(undo|redo)|sequence\.zoom|playback\.step|timeline\.(nudge|increase|decrease))/;

/** Runs commands by their keys: those of the focused panel first. */
export function useShortcuts(): void {
  useEffect(followKeyboard, []);
  useKeys('application', (event) => {
    const { shortcuts, focusedPanel } = getState();
    const chord = keysFromEvent(event);
    const commandId = chord && commandForKeys(shortcuts, chord, focusedPanel);
    if (!commandId && walkAbout(event)) return true;
    if (!commandId || !commandExists(commandId)) return false;
    if (!commandEnabled(commandId)) {
      const label = commandById(commandId)?.label.replace(/…$/, '');
      setStatus(t('{commandId} is not available right now', { commandId: label ?? commandId }));
      return false;
    }
    void dispatch(commandId);
    tellSwitch(commandId);
    return REPEATED.test(commandId) ? 'again' : true;
  });
}
