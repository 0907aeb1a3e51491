import { actionRegistry } from './actions';
import { commandRegistry } from './commands';
import { dialogRegistry } from './dialogs';
import { panelRegistry } from './panels';

const REGISTRIES = { panel: panelRegistry, dialog: dialogRegistry, commands: commandRegistry, actions: actionRegistry };

/**
 * Takes what files export by default: panels, dialogs, commands and context actions, told by their names, such as
 * "history.panel.tsx". Tests register what they use, so that they needn't load the whole editor.
 */
export function register(files: Readonly<Record<string, unknown>>): void {
  for (const [file, entries] of Object.entries(files)) {
    REGISTRIES[file.split('.').at(-2) as keyof typeof REGISTRIES].add({ [file]: entries as never });
  }
}
