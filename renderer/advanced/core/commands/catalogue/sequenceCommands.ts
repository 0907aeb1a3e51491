/*
 * Describes the Sequence family: settings, rendering, edits, transitions, gaps, snapping, captions
 * and tracks. Rows stand in the menu itself or in one of two submenus, for gaps and captions. Two
 * of them, Snap and Linked Selection, are checkboxes. Many default keys here are single characters
 * without a modifier, so a new one has to be compared with those of the tools, markers and
 * playback lists too.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

const MENU = [t('Sequence')];
/**
 * The four rows under this name state no group and take 5 from the zoom rows before them. Moved
 * elsewhere in the list, they would join another group.
 */
const GO_TO_GAP = [...MENU, t('Go to Gap')];
const CAPTIONS = [...MENU, t('Captions')];

/**
 * Trim Edit has the key T for the timeline panel alone, as the Type Tool in `TOOLS` has T as well;
 * without the scope both would claim it everywhere. Extract's key is one apostrophe, and the
 * backslash before it only escapes the quote. Groups run from 0 to 9 down the list: Match Frame
 * opens 2, and the rows up to Extend Selected Edit to Playhead share it until Apply Video
 * Transition starts 3. Snap passes both a group and a kind, and the kind replaces the 'item' that
 * `makeCommand` sets first.
 */
export const SEQUENCE_COMMANDS: readonly Command[] = [
  makeCommand('sequence.settings', t('Sequence Settings…'), MENU, { group: 0 }),
  makeCommand('sequence.renderInToOut', t('Render In to Out'), MENU, { group: 1 }),
  makeCommand('sequence.renderSelectionInToOut', t('Render Selection In to Out'), MENU),
  makeCommand('sequence.renderAudio', t('Render Audio'), MENU),
  makeCommand('sequence.deleteRenderFiles', t('Delete Render Files'), MENU),
  makeCommand('sequence.deleteRenderFilesInToOut', t('Delete Render Files In to Out'), MENU),
  makeCommand('sequence.matchFrame', t('Match Frame'), MENU, { shortcut: 'F', group: 2 }),
  makeCommand('sequence.reverseMatchFrame', t('Reverse Match Frame'), MENU, { shortcut: 'Shift+R' }),
  makeCommand('sequence.addEdit', t('Add Edit'), MENU, { shortcut: 'Ctrl+K' }),
  makeCommand('sequence.addEditToAllTracks', t('Add Edit to All Tracks'), MENU, { shortcut: 'Ctrl+Shift+K' }),
  makeCommand('sequence.trimEdit', t('Trim Edit'), MENU, { shortcut: 'T', shortcutScope: 'timeline' }),
  makeCommand('sequence.makeSplitEdit', t('Make Split Edit (J/L Cut)…'), MENU),
  makeCommand('sequence.extendSelectedEditToPlayhead', t('Extend Selected Edit to Playhead'), MENU, { shortcut: 'E' }),
  makeCommand('sequence.applyVideoTransition', t('Apply Video Transition'), MENU, { shortcut: 'Ctrl+D', group: 3 }),
  makeCommand('sequence.applyAudioTransition', t('Apply Audio Transition'), MENU, { shortcut: 'Ctrl+Shift+D' }),
  makeCommand('sequence.applyDefaultTransitionsToSelection', t('Apply Default Transitions to Selection'), MENU, { shortcut: 'Shift+D' }),
  makeCommand('sequence.lift', t('Lift'), MENU, { shortcut: ';', group: 4 }),
  makeCommand('sequence.extract', t('Extract'), MENU, { shortcut: '\'' }),
  makeCommand('sequence.zoomIn', t('Zoom In'), MENU, { shortcut: '=', group: 5 }),
  makeCommand('sequence.zoomOut', t('Zoom Out'), MENU, { shortcut: '-' }),
  makeCommand('sequence.goToGap.nextInSequence', t('Next in Sequence'), GO_TO_GAP, { shortcut: 'Shift+;' }),
  makeCommand('sequence.goToGap.previousInSequence', t('Previous in Sequence'), GO_TO_GAP),
  makeCommand('sequence.goToGap.nextInTrack', t('Next in Track'), GO_TO_GAP),
  makeCommand('sequence.goToGap.previousInTrack', t('Previous in Track'), GO_TO_GAP),
  makeCommand('sequence.snap', t('Snap'), MENU, { shortcut: 'S', group: 6, kind: 'checkbox' }),
  makeCommand('sequence.linkedSelection', t('Linked Selection'), MENU, { kind: 'checkbox' }),
  makeCommand('sequence.normalizeMasterTrack', t('Normalize Master Track…'), MENU, { group: 7 }),
  makeCommand('sequence.makeSubsequence', t('Make Subsequence'), MENU, { shortcut: 'Shift+U' }),
  makeCommand('sequence.closeGap', t('Close Gap'), MENU),
  makeCommand('sequence.captions.addTrack', t('Add Caption Track…'), CAPTIONS, { group: 8 }),
  makeCommand('sequence.captions.addCaption', t('Add Caption at Playhead'), CAPTIONS),
  makeCommand('sequence.addTracks', t('Add Tracks…'), MENU, { group: 9 }),
  makeCommand('sequence.deleteTracks', t('Delete Tracks…'), MENU),
];
