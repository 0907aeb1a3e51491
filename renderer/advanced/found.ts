import { register } from './core/registry/register';

// Panels, dialogs, commands and context actions are found by their file names.
register(import.meta.glob(['./**/*.{panel,dialog}.tsx', './**/*.{commands,actions}.ts'], { eager: true, import: 'default' }));
