/*
 * Joins the command lists of the separate areas into one ordered list and indexes it by id. All of
 * it is built once, when the module loads; only the camera commands are made here instead of being
 * imported.
 */
import { markMessage, t } from '../../../../../packages/app-core/i18n/translator';
import { CLIP_COMMANDS } from './clipCommands';
import type { Command } from './command';
import { makeCommand } from './command';
import { EDIT_COMMANDS } from './editCommands';
import { FILE_COMMANDS } from './fileCommands';
import { GRAPHICS_COMMANDS } from './graphicsCommands';
import { HELP_COMMANDS } from './helpCommands';
import { MARKER_COMMANDS } from './markerCommands';
import { PLAYBACK_COMMANDS } from './playbackCommands';
import { SEQUENCE_COMMANDS } from './sequenceCommands';
import { TIMELINE_COMMANDS } from './timelineCommands';
import { TOOL_COMMANDS } from './tools';
import { WINDOW_COMMANDS } from './windowCommands';

/** The menu bar, in English; translated where it is shown. */
export const MENU_ORDER = [
  markMessage('File'), markMessage('Edit'), markMessage('Clip'), markMessage('Sequence'), markMessage('Markers'),
  markMessage('Graphics and Titles'), markMessage('Window'), markMessage('Help'),
] as const;

/**
 * Index 0 gives `multicam.selectCamera1` on the key 1, and so on up to 9, the last single digit.
 * The empty array is the menu path, so these commands name no menu.
 */
export const MULTICAM_COMMANDS: readonly Command[] = Array.from({ length: 9 }, (_, index) => {
  const value = index + 1;
  return makeCommand(`multicam.selectCamera${value}`, t('Select Camera {value}', { value }), [], { shortcut: String(value) });
});

/** Every command. Menus, default keys and lists of commands follow this order. */
export const COMMANDS: readonly Command[] = [
  ...FILE_COMMANDS, ...EDIT_COMMANDS, ...CLIP_COMMANDS, ...SEQUENCE_COMMANDS, ...MARKER_COMMANDS, ...GRAPHICS_COMMANDS, ...WINDOW_COMMANDS,
  ...HELP_COMMANDS, ...TOOL_COMMANDS, ...PLAYBACK_COMMANDS, ...TIMELINE_COMMANDS, ...MULTICAM_COMMANDS,
];

/**
 * Ids must be unique across all the lists: of two equal ones the map keeps the later, while
 * `COMMANDS` would still hold both.
 */
const byId = new Map(COMMANDS.map((command) => [command.id, command]));

/**
 * An unknown id gives undefined, which callers have to handle.
 */
export const commandById = (id: string): Command | undefined => byId.get(id);
