import type { Commands } from '../core/registry/commands';
import { opensDialog } from '../core/registry/commands';

export default {
  'help.userGuide': opensDialog('help'),
  'help.tutorials': opensDialog('help'),
  'help.whatsNew': opensDialog('whats-new'),
  'help.keyboardShortcutsMap': opensDialog('keyboard-shortcuts', { view: 'map' }),
  'help.systemCompatibilityReport': opensDialog('system-report'),
  'help.about': opensDialog('about'),
} satisfies Commands;
