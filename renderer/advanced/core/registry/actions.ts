import type { AppState } from '../store/appState';
import { Registry } from './registry';

/** What a context menu was opened on, and the choice within the action. */
export interface ActionSubject {
  /** A text that the menu's opener gave, such as "clipId". */
  id(field: string): string | undefined;
  /** The frame that was clicked. */
  frame: number | undefined;
  /** Of "@track-automation:latch": "latch". */
  choice: string | undefined;
}

/** An entry of a context menu that is no command: it acts on what was clicked. */
export interface ContextAction {
  run(subject: ActionSubject): unknown;
  /** Always, without it. */
  isEnabled?(state: AppState, subject: ActionSubject): boolean;
  /** Given, the entry has a check mark while true. */
  isChecked?(state: AppState, subject: ActionSubject): boolean;
  /** The dialog that it opens. The entry stands in no menu before that is built. */
  dialog?: string;
}

/** What a `*.actions.ts` exports by default, by name. */
export type ContextActions = Record<string, ContextAction>;

export const actionRegistry = new Registry<ContextAction>('context action');
