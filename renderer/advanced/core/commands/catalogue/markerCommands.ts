/*
 * Describes the commands for In and Out points and for markers, with their menu paths and keys.
 * The same four words, Video In to Audio Out, appear under two submenus, so a label alone does not
 * tell which command is meant. The id does, as its middle part names the submenu.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

const MENU = [t('Markers')];
/**
 * Leads to the rows that set a split point; the path below leads to those that jump to one. Only
 * this second name tells the two sets apart in the menus.
 */
const MARK_SPLIT = [...MENU, t('Mark Split')];
const GO_TO_SPLIT = [...MENU, t('Go to Split')];

export const MARKER_COMMANDS: readonly Command[] = [
  makeCommand('markers.markIn', t('Mark In'), MENU, { shortcut: 'I', group: 0 }),
  makeCommand('markers.markOut', t('Mark Out'), MENU, { shortcut: 'O' }),
  makeCommand('markers.markClip', t('Mark Clip'), MENU, { shortcut: 'X' }),
  makeCommand('markers.markSelection', t('Mark Selection'), MENU, { shortcut: '/' }),
  makeCommand('markers.markSplit.videoIn', t('Video In'), MARK_SPLIT, { group: 1 }),
  makeCommand('markers.markSplit.videoOut', t('Video Out'), MARK_SPLIT),
  makeCommand('markers.markSplit.audioIn', t('Audio In'), MARK_SPLIT),
  makeCommand('markers.markSplit.audioOut', t('Audio Out'), MARK_SPLIT),
  makeCommand('markers.goToIn', t('Go to In'), MENU, { shortcut: 'Shift+I', group: 2 }),
  makeCommand('markers.goToOut', t('Go to Out'), MENU, { shortcut: 'Shift+O' }),
  makeCommand('markers.goToSplit.videoIn', t('Video In'), GO_TO_SPLIT, { group: 3 }),
  makeCommand('markers.goToSplit.videoOut', t('Video Out'), GO_TO_SPLIT),
  makeCommand('markers.goToSplit.audioIn', t('Audio In'), GO_TO_SPLIT),
  makeCommand('markers.goToSplit.audioOut', t('Audio Out'), GO_TO_SPLIT),
  makeCommand('markers.clearIn', t('Clear In'), MENU, { shortcut: 'Ctrl+Shift+I', group: 4 }),
  makeCommand('markers.clearOut', t('Clear Out'), MENU, { shortcut: 'Ctrl+Shift+O' }),
  makeCommand('markers.clearInAndOut', t('Clear In and Out'), MENU, { shortcut: 'Ctrl+Shift+X' }),
  makeCommand('markers.addMarker', t('Add Marker'), MENU, { shortcut: 'M', group: 5 }),
  makeCommand('markers.goToNextMarker', t('Go to Next Marker'), MENU, { shortcut: 'Shift+M' }),
  makeCommand('markers.goToPreviousMarker', t('Go to Previous Marker'), MENU, { shortcut: 'Ctrl+Shift+M' }),
  makeCommand('markers.clearSelectedMarker', t('Clear Selected Marker'), MENU, { shortcut: 'Ctrl+Alt+M' }),
  makeCommand('markers.clearAllMarkers', t('Clear All Markers'), MENU, { shortcut: 'Ctrl+Alt+Shift+M' }),
  makeCommand('markers.editMarker', t('Edit Marker…'), MENU, { group: 6 }),
  makeCommand('markers.addChapterMarker', t('Add Chapter Marker…'), MENU),
  makeCommand('markers.rippleSequenceMarkers', t('Ripple Sequence Markers'), MENU, { kind: 'checkbox' }),
];
