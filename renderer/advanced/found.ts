import type { ContextActions } from './core/registry/actions';
import { actionRegistry } from './core/registry/actions';
import type { Commands } from './core/registry/commands';
import { commandRegistry } from './core/registry/commands';
import type { DialogViews } from './core/registry/dialogs';
import { dialogRegistry } from './core/registry/dialogs';
import type { PanelViews } from './core/registry/panels';
import { panelRegistry } from './core/registry/panels';

// Panels, dialogs, commands and context actions are found by their file names.
panelRegistry.add(import.meta.glob<PanelViews>('./**/*.panel.tsx', { eager: true, import: 'default' }));
dialogRegistry.add(import.meta.glob<DialogViews>('./**/*.dialog.tsx', { eager: true, import: 'default' }));
commandRegistry.add(import.meta.glob<Commands>('./**/*.commands.ts', { eager: true, import: 'default' }));
actionRegistry.add(import.meta.glob<ContextActions>('./**/*.actions.ts', { eager: true, import: 'default' }));
