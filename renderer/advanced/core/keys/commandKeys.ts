import { useStore } from '../../../ui';
import { getState } from '../store/store';
import { useApp } from '../store/useApp';
import { shortcutLabel } from './chords';
import type { KeyboardLayout } from './keyboardLayout';
import { chordOf } from './keyboardLayout';
import { KEYBOARD } from './keyNames';

const printed = (layout: KeyboardLayout, commandId: string): string => shortcutLabel(chordOf(layout, commandId));

/** A command's keys in the person's layout, as menus show them. */
export const commandKeys = (commandId: string): string => printed(getState().shortcuts, commandId);

/** Puts the person's keys for a command into a tooltip that ends with the usual ones, such as "Mark In (I)". */
export function useKeysInTips(): (tip: string, commandId: string) => string {
  const layout = useApp((state) => state.shortcuts);
  useStore(KEYBOARD, ({ signs }) => signs);
  return (tip, commandId) => {
    const keys = printed(layout, commandId);
    return tip.replace(/ \([^ ]+\)$/, '') + (keys && ` (${keys})`);
  };
}
