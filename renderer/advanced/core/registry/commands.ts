import { t } from '../../../../packages/app-core/i18n/translator';
import type { AppState } from '../store/appState';
import { tellFailure, toast } from '../store/notices';
import { getState } from '../store/store';
import { Registry } from './registry';

export interface Command {
  /** `args`: what the caller hands over, such as paths. May take its time. */
  run(args?: unknown): unknown;
  /** Whether it can run now. Always, without it. */
  isEnabled?(state: AppState): boolean;
  /** Whether its menu item has a check mark. Never, without it. */
  isChecked?(state: AppState): boolean;
}

/** What a `*.commands.ts` exports by default. */
export type Commands = Record<string, Command>;

export const commandRegistry = new Registry<Command>('command');

export const commandEnabled = (id: string): boolean => {
  const command = commandRegistry.get(id);
  return command !== undefined && (command.isEnabled?.(getState()) ?? true);
};

export const commandChecked = (id: string): boolean => commandRegistry.get(id)?.isChecked?.(getState()) ?? false;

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
