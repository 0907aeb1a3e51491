/*
 * Describes commands that work on the timeline by key alone: nudging and trimming clips, targeting
 * tracks, zooming, paging and changing track heights. No row has a menu or a group, so the order
 * here draws no lines between items. None has a `shortcutScope` either, so despite the family's
 * name these chords are not tied to the timeline panel.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

/**
 * The modifier tells what an arrow does: Alt nudges the selected clips, Ctrl trims, and Shift
 * added to either makes the step larger. Alt+ArrowRight nudges right, Alt+Shift+ArrowRight by five
 * frames. For track targeting and track heights, Ctrl stands for video and Alt for audio, as in
 * Ctrl+1 and Alt+1. The zoom key is a single backslash, written twice because it is escaped. The
 * plain = and - keys are taken by the zoom commands in `SEQUENCE_COMMANDS`.
 */
export const TIMELINE_COMMANDS: readonly Command[] = [
  makeCommand('timeline.selectNextClip', t('Select Clip at Playhead'), [], { shortcut: 'D' }),
  makeCommand('timeline.nudgeRight', t('Nudge Clip Selection Right Five Frames'), [], { shortcut: 'Alt+Shift+ArrowRight' }),
  makeCommand('timeline.nudgeLeft', t('Nudge Clip Selection Left Five Frames'), [], { shortcut: 'Alt+Shift+ArrowLeft' }),
  makeCommand('timeline.nudgeRightOne', t('Nudge Clip Selection Right'), [], { shortcut: 'Alt+ArrowRight' }),
  makeCommand('timeline.nudgeLeftOne', t('Nudge Clip Selection Left'), [], { shortcut: 'Alt+ArrowLeft' }),
  makeCommand('timeline.nudgeUp', t('Nudge Clip Selection Up'), [], { shortcut: 'Alt+ArrowUp' }),
  makeCommand('timeline.nudgeDown', t('Nudge Clip Selection Down'), [], { shortcut: 'Alt+ArrowDown' }),
  makeCommand('timeline.trimPreviousEditToPlayhead', t('Trim Previous Edit to Playhead'), [], { shortcut: 'Q' }),
  makeCommand('timeline.trimNextEditToPlayhead', t('Trim Next Edit to Playhead'), [], { shortcut: 'W' }),
  makeCommand('timeline.trimForwardOne', t('Trim Forward'), [], { shortcut: 'Ctrl+ArrowRight' }),
  makeCommand('timeline.trimBackOne', t('Trim Backward'), [], { shortcut: 'Ctrl+ArrowLeft' }),
  makeCommand('timeline.trimForwardFive', t('Trim Forward Many'), [], { shortcut: 'Ctrl+Shift+ArrowRight' }),
  makeCommand('timeline.trimBackFive', t('Trim Backward Many'), [], { shortcut: 'Ctrl+Shift+ArrowLeft' }),
  makeCommand('timeline.toggleTrackTargeting1', t('Toggle Video 1 Targeting'), [], { shortcut: 'Ctrl+1' }),
  makeCommand('timeline.toggleTrackTargeting2', t('Toggle Video 2 Targeting'), [], { shortcut: 'Ctrl+2' }),
  makeCommand('timeline.toggleAudioTargeting1', t('Toggle Audio 1 Targeting'), [], { shortcut: 'Alt+1' }),
  makeCommand('timeline.toggleAudioTargeting2', t('Toggle Audio 2 Targeting'), [], { shortcut: 'Alt+2' }),
  makeCommand('timeline.zoomToSequence', t('Zoom to Sequence'), [], { shortcut: '\\' }),
  makeCommand('timeline.showNextScreen', t('Show Next Screen'), [], { shortcut: 'PageDown' }),
  makeCommand('timeline.showPreviousScreen', t('Show Previous Screen'), [], { shortcut: 'PageUp' }),
  makeCommand('timeline.increaseTrackHeight', t('Increase Video Track Height'), [], { shortcut: 'Ctrl+=' }),
  makeCommand('timeline.decreaseTrackHeight', t('Decrease Video Track Height'), [], { shortcut: 'Ctrl+-' }),
  makeCommand('timeline.increaseAudioTrackHeight', t('Increase Audio Track Height'), [], { shortcut: 'Alt+=' }),
  makeCommand('timeline.decreaseAudioTrackHeight', t('Decrease Audio Track Height'), [], { shortcut: 'Alt+-' }),
];
