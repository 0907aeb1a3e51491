/*
 * Holds the table of editing tools and derives a command from each entry, so that label, key and
 * tooltip are written once. `TOOLS` keeps what a command has no field for, the slot that groups
 * tools on a button. `TOOL_COMMANDS` is computed from it while the module loads, and a tool added
 * to the table gets its command without further work here.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ToolId } from '../../state/timeline';
import type { Command } from './command';
import { makeCommand } from './command';

export interface Tool {
  /**
   * Also the second half of the command's id, so renaming a tool renames its command: 'razor'
   * becomes `tool.razor`.
   */
  id: ToolId;
  label: string;
  /** Empty: none. */
  shortcut: string;
  /** Tools with the same one share a button. */
  slot: number;
  description: string;
}

/**
 * The compiler rejects an id that is not a `ToolId`, but does not notice when one of them has no
 * entry. Tools of one slot stand next to each other, such as the ripple, rolling and rate tools in
 * slot 2.
 */
export const TOOLS: readonly Tool[] = [
  { id: 'selection', label: t('Selection Tool'), shortcut: 'V', slot: 0, description: t('Select and move clips, drag edges to trim.') },
  { id: 'track-select-forward', label: t('Track Select Forward Tool'), shortcut: 'A', slot: 1, description: t('Select every clip from the click point to the right.') },
  { id: 'track-select-backward', label: t('Track Select Backward Tool'), shortcut: 'Shift+A', slot: 1, description: t('Select every clip from the click point to the left.') },
  { id: 'ripple-edit', label: t('Ripple Edit Tool'), shortcut: 'B', slot: 2, description: t('Trim an edit and move the rest of the track to close the gap.') },
  { id: 'rolling-edit', label: t('Rolling Edit Tool'), shortcut: 'N', slot: 2, description: t('Move an edit point without changing the sequence length.') },
  { id: 'rate-stretch', label: t('Rate Stretch Tool'), shortcut: 'R', slot: 2, description: t('Change a clip’s duration by changing its speed.') },
  { id: 'razor', label: t('Razor Tool'), shortcut: 'C', slot: 3, description: t('Cut a clip; hold Shift to cut every track.') },
  { id: 'slip', label: t('Slip Tool'), shortcut: 'Y', slot: 4, description: t('Change which part of the source a clip shows, in place.') },
  { id: 'slide', label: t('Slide Tool'), shortcut: 'U', slot: 4, description: t('Move a clip in time and let its neighbours absorb the change.') },
  { id: 'pen', label: t('Pen Tool'), shortcut: 'P', slot: 5, description: t('Add and edit keyframes and draw bezier shapes.') },
  { id: 'rectangle', label: t('Rectangle Tool'), shortcut: '', slot: 5, description: t('Draw a rectangle graphic layer.') },
  { id: 'ellipse', label: t('Ellipse Tool'), shortcut: '', slot: 5, description: t('Draw an ellipse graphic layer.') },
  { id: 'hand', label: t('Hand Tool'), shortcut: 'H', slot: 6, description: t('Scroll the timeline by dragging.') },
  { id: 'zoom', label: t('Zoom Tool'), shortcut: 'Z', slot: 6, description: t('Zoom the timeline in; Alt-click to zoom out.') },
  { id: 'type', label: t('Type Tool'), shortcut: 'T', slot: 7, description: t('Create and edit a text layer in the Program Monitor.') },
  { id: 'vertical-type', label: t('Vertical Type Tool'), shortcut: '', slot: 7, description: t('Create vertical text.') },
];

/**
 * The kind is 'radio' because the tools are choices of which one holds at a time. An empty
 * shortcut is left out altogether: for the Razor Tool the spread adds `shortcut: 'C'`, while for
 * the Rectangle Tool it spreads an empty string, which adds no property. The command's optional
 * field is then absent, not an empty chord.
 */
export const TOOL_COMMANDS: readonly Command[] = TOOLS.map(({ id, label, shortcut, description }) => (
  makeCommand(`tool.${id}`, label, [], { kind: 'radio', ...shortcut && { shortcut }, description })
));
