import { t } from '../../../../packages/app-core/i18n/translator';
import { hasWhatItNeeds, isTicked } from '../commands/rules';
import type { AppState } from '../store/appState';
import { tellFailure, toast } from '../store/notices';
import { getState } from '../store/store';
import { openDialog } from '../store/windows';
import type { PanelId } from '../workspace/panels';
import { dialogRegistry } from './dialogs';
import { panelRegistry } from './panels';
import { Registry } from './registry';

/** What a command does. Its words, its place in the menus and its key stand in the catalogue. */
export interface CommandHandler {
  /** `args`: what the caller hands over, such as paths. May take its time. */
  run(args?: unknown): unknown;
  /** What its menu items say while that is more than its name, such as which step Undo takes back. */
  label?(state: AppState): string | undefined;
  /** Whether it can run now. Absent: as `commands/rules.ts` says of its family. */
  isEnabled?(state: AppState): boolean;
  /** Whether its menu item has a check mark. Absent: as `commands/rules.ts` says. */
  isChecked?(state: AppState): boolean;
  /** The dialog that it opens. The command stands in no menu before that is built. */
  dialog?: string;
  /** The panel in which one sees what it does. The command stands in no menu before that is built. */
  panel?: PanelId;
}

/** What a `*.commands.ts` exports by default. */
export type Commands = Record<string, CommandHandler>;

export const commandRegistry = new Registry<CommandHandler>('command');

/** A command that opens a dialog, with `props` for it. `args` of the caller come on top. */
export const opensDialog = (dialog: string, props?: Readonly<Record<string, unknown>>): CommandHandler => ({
  dialog, run: (args) => openDialog(dialog, typeof args === 'object' ? { ...props, ...args } : props),
});

/** Whether a command can be offered at all: it has been built, and so have its dialog and its panel. */
export function commandExists(id: string): boolean {
  const command = commandRegistry.get(id);
  return command !== undefined && (command.dialog === undefined || dialogRegistry.get(command.dialog) !== undefined)
    && (command.panel === undefined || panelRegistry.get(command.panel) !== undefined);
}

export function commandEnabled(id: string): boolean {
  const state = getState();
  return commandExists(id) && (commandRegistry.get(id)?.isEnabled?.(state) ?? hasWhatItNeeds(id, state));
}

export function commandChecked(id: string): boolean {
  const state = getState();
  return commandRegistry.get(id)?.isChecked?.(state) ?? isTicked(id, state);
}

/** What a menu item says, which has a name for it otherwise. */
export const commandLabel = (id: string, name: string): string => commandRegistry.get(id)?.label?.(getState()) ?? name;

/** Runs a command for a menu, a key or a button. Its failure is told to the person. */
export async function dispatch(id: string, args?: unknown): Promise<void> {
  try {
    const command = commandRegistry.get(id);
    if (command) await command.run(args);
    else toast('info', t('{commandId} is not wired up yet.', { commandId: id }));
  } catch (error) {
    tellFailure(id, error);
  }
}
