import { markMessage } from '../../../packages/app-core/i18n/translator';

/** The keyboard shortcuts list. Both texts are translated where they are shown. */
export const SHORTCUTS: readonly { keys: string; action: string }[] = [
  { keys: markMessage('Space'), action: markMessage('Play or pause') },
  { keys: markMessage('Left / Right'), action: markMessage('One frame back or forward') },
  { keys: markMessage('Shift+Left / Right'), action: markMessage('One second back or forward') },
  { keys: markMessage('Home / End'), action: markMessage('Go to start or end') },
  { keys: markMessage('S'), action: markMessage('Split at the playhead') },
  { keys: markMessage('Del'), action: markMessage('Delete') },
  { keys: markMessage('Shift+Del'), action: markMessage('Delete and close the gap') },
  { keys: markMessage('Ctrl+D'), action: markMessage('Duplicate') },
  { keys: markMessage('C'), action: markMessage('Crop') },
  { keys: markMessage('R'), action: markMessage('Speed') },
  { keys: markMessage('T'), action: markMessage('Add text') },
  { keys: markMessage('N'), action: markMessage('Snap on or off') },
  { keys: markMessage('Ctrl+Z'), action: markMessage('Undo') },
  { keys: markMessage('Ctrl+Y'), action: markMessage('Redo') },
  { keys: markMessage('Ctrl+S'), action: markMessage('Save') },
  { keys: markMessage('Ctrl+Shift+S'), action: markMessage('Save as') },
  { keys: markMessage('Ctrl+I'), action: markMessage('Import media') },
  { keys: markMessage('Ctrl+E'), action: markMessage('Export video') },
  { keys: markMessage('Ctrl++ / Ctrl+−'), action: markMessage('Zoom the timeline') },
  { keys: markMessage('Shift+Z'), action: markMessage('Fit the whole video') },
  { keys: markMessage('F'), action: markMessage('Full screen') },
  { keys: markMessage('Esc'), action: markMessage('Leave full screen, crop or selection') },
  { keys: markMessage('Alt+Left'), action: markMessage('Back to projects') },
  { keys: markMessage('F1'), action: markMessage('This list') },
];
