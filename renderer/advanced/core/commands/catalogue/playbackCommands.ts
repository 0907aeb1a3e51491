/*
 * Describes the commands that play the sequence and move through it. They have no place in the
 * menu bar, so each row passes an empty path and no group, and its key is what this list offers to
 * reach it by. Two rows, Loop and the multi-camera view, are checkboxes; the others keep the kind
 * 'item'.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

/**
 * J, K and L shuttle, and with Shift the outer two change the speed while K plays around the
 * playhead. Left and right arrows step once, with Shift five frames; the same arrows with Alt or
 * Ctrl belong to `TIMELINE_COMMANDS`, so check that list before adding one. Ctrl+L holds only in
 * the program monitor because of its `shortcutScope`.
 */
export const PLAYBACK_COMMANDS: readonly Command[] = [
  makeCommand('playback.playStop', t('Play/Stop Toggle'), [], { shortcut: 'Space' }),
  makeCommand('playback.playAroundPlayhead', t('Play Around'), [], { shortcut: 'Shift+K' }),
  makeCommand('playback.playInToOut', t('Play In to Out'), [], { shortcut: 'Ctrl+Shift+Space' }),
  makeCommand('playback.playFromPlayheadToOut', t('Play from Playhead to Out Point'), [], { shortcut: 'Ctrl+Space' }),
  makeCommand('playback.shuttleLeft', t('Shuttle Left'), [], { shortcut: 'J' }),
  makeCommand('playback.shuttleStop', t('Shuttle Stop'), [], { shortcut: 'K' }),
  makeCommand('playback.shuttleRight', t('Shuttle Right'), [], { shortcut: 'L' }),
  makeCommand('playback.stepForward', t('Step Forward'), [], { shortcut: 'ArrowRight' }),
  makeCommand('playback.stepBack', t('Step Back'), [], { shortcut: 'ArrowLeft' }),
  makeCommand('playback.stepForwardFive', t('Step Forward Five Frames'), [], { shortcut: 'Shift+ArrowRight' }),
  makeCommand('playback.stepBackFive', t('Step Back Five Frames'), [], { shortcut: 'Shift+ArrowLeft' }),
  makeCommand('playback.goToStart', t('Go to Sequence Start'), [], { shortcut: 'Home' }),
  makeCommand('playback.goToEnd', t('Go to Sequence End'), [], { shortcut: 'End' }),
  makeCommand('playback.goToNextEdit', t('Go to Next Edit Point'), [], { shortcut: 'ArrowDown' }),
  makeCommand('playback.goToPreviousEdit', t('Go to Previous Edit Point'), [], { shortcut: 'ArrowUp' }),
  makeCommand('playback.loop', t('Loop'), [], { shortcut: 'Ctrl+L', shortcutScope: 'program-monitor', kind: 'checkbox' }),
  makeCommand('playback.toggleFullScreen', t('Toggle Full Screen'), [], { shortcut: 'Ctrl+`' }),
  makeCommand('playback.toggleMulticamView', t('Toggle Multi-Camera View'), [], { shortcut: 'Shift+0', kind: 'checkbox' }),
  makeCommand('playback.increasePlaybackSpeed', t('Increase Playback Speed'), [], { shortcut: 'Shift+L' }),
  makeCommand('playback.decreasePlaybackSpeed', t('Decrease Playback Speed'), [], { shortcut: 'Shift+J' }),
];
