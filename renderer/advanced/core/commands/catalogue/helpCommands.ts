/*
 * Lists the Help menu's commands in three groups: guides, reports with the shortcuts map, and the
 * About entry. F1 is the only default key here; the other rows are reached through the menu.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

const MENU = [t('Help')];

export const HELP_COMMANDS: readonly Command[] = [
  makeCommand('help.userGuide', t('Movri Video Editor Help…'), MENU, { shortcut: 'F1', group: 0 }),
  makeCommand('help.tutorials', t('Learn & Tutorials'), MENU),
  makeCommand('help.whatsNew', t('What\'s New'), MENU),
  makeCommand('help.keyboardShortcutsMap', t('Keyboard Shortcuts Map'), MENU, { group: 1 }),
  makeCommand('help.systemCompatibilityReport', t('System Compatibility Report…'), MENU),
  makeCommand('help.about', t('About Movri Video Editor…'), MENU, { group: 2 }),
];
