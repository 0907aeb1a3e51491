import { markMessage } from '../../../packages/app-core/i18n/translator';

const row = (keys: string, action: string) => ({ keys: markMessage(keys), action: markMessage(action) });

/** The keyboard shortcuts list. Both texts are translated where they are shown. */
export const SHORTCUTS: readonly { keys: string; action: string }[] = [
  row('Space', 'Play or pause'),
  row('Left / Right', 'One frame back or forward'),
  row('Shift+Left / Right', 'One second back or forward'),
  row('Home / End', 'Go to start or end'),
  row('S', 'Split at the playhead'),
  row('Del', 'Delete'),
  row('Shift+Del', 'Delete and close the gap'),
  row('Ctrl+D', 'Duplicate'),
  row('C', 'Crop'),
  row('R', 'Speed'),
  row('T', 'Add text'),
  row('N', 'Snap on or off'),
  row('Ctrl+Z', 'Undo'),
  row('Ctrl+Y', 'Redo'),
  row('Ctrl+S', 'Save'),
  row('Ctrl+Shift+S', 'Save as'),
  row('Ctrl+I', 'Import media'),
  row('Ctrl+E', 'Export video'),
  row('Ctrl++ / Ctrl+−', 'Zoom the timeline'),
  row('Shift+Z', 'Fit the whole video'),
  row('F', 'Full screen'),
  row('Esc', 'Leave full screen, crop or selection'),
  row('Alt+Left', 'Back to projects'),
  row('F1', 'This list'),
];
