/*
 * Describes the commands of the Clip menu as plain data: an id, a translated title, the path of
 * menus that leads there, and options such as shortcut, group and kind. Nothing here carries a
 * command out. The catalogue spreads this list into the full one, where each command is found by
 * its id.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

/**
 * Paths are translated when the module loads, whereas `MENU_ORDER` in the catalogue keeps its
 * names in English. In another language the two match only after those have been translated as
 * well.
 */
const MENU = [t('Clip')];
/**
 * A submenu's path repeats its parent's and adds one name, giving "Clip", then "Modify". Commands
 * that share a path share a submenu.
 */
const MODIFY = [...MENU, t('Modify')];
const VIDEO_OPTIONS = [...MENU, t('Video Options')];
const AUDIO_OPTIONS = [...MENU, t('Audio Options')];
const REPLACE_WITH_CLIP = [...MENU, t('Replace With Clip')];
const MULTI_CAMERA = [...MENU, t('Multi-Camera')];

/**
 * The order counts, since the catalogue takes it over as it is. `group` is written only where a
 * new run of commands begins, and the numbers rise down the list; the 3 that occurs twice belongs
 * to two different submenus. The ids are fixed while titles change with the language, and titles
 * may repeat: `clip.enable` and `clip.multiCamera.enable` both read "Enable" and differ in id and
 * path. A new command therefore needs an id of its own and a place within the run that it belongs
 * to.
 */
export const CLIP_COMMANDS: readonly Command[] = [
  makeCommand('clip.rename', t('Rename…'), MENU, { group: 0 }),
  makeCommand('clip.makeSubclip', t('Make Subclip…'), MENU, { shortcut: 'Ctrl+U' }),
  makeCommand('clip.editSubclip', t('Edit Subclip…'), MENU, { shortcut: 'Ctrl+Shift+U' }),
  makeCommand('clip.sourceSettings', t('Source Settings…'), MENU),
  makeCommand('clip.modify.audioChannels', t('Audio Channels…'), MODIFY, { shortcut: 'Shift+G', group: 1 }),
  makeCommand('clip.modify.interpretFootage', t('Interpret Footage…'), MODIFY),
  makeCommand('clip.modify.timecode', t('Timecode…'), MODIFY),
  makeCommand('clip.modify.captions', t('Captions…'), MODIFY),
  makeCommand('clip.video.frameHoldOptions', t('Frame Hold Options…'), VIDEO_OPTIONS, { group: 2 }),
  makeCommand('clip.video.addFrameHold', t('Add Frame Hold'), VIDEO_OPTIONS),
  makeCommand('clip.video.insertFrameHoldSegment', t('Insert Frame Hold Segment'), VIDEO_OPTIONS),
  makeCommand('clip.video.fieldOptions', t('Field Options…'), VIDEO_OPTIONS),
  makeCommand('clip.video.frameBlend', t('Frame Blend'), VIDEO_OPTIONS, { kind: 'checkbox' }),
  makeCommand('clip.video.scaleToFrameSize', t('Scale to Frame Size'), VIDEO_OPTIONS),
  makeCommand('clip.video.setToFrameSize', t('Set to Frame Size'), VIDEO_OPTIONS),
  makeCommand('clip.video.timeInterpolation', t('Time Interpolation'), VIDEO_OPTIONS),
  makeCommand('clip.video.addSpeedKeyframe', t('Add Speed Keyframe'), VIDEO_OPTIONS, { group: 3 }),
  makeCommand('clip.video.easeSpeedKeyframe', t('Ease Speed Keyframe'), VIDEO_OPTIONS),
  makeCommand('clip.video.applyTimeRemapping', t('Apply Time Remapping'), VIDEO_OPTIONS),
  makeCommand('clip.video.removeTimeRemapping', t('Remove Time Remapping'), VIDEO_OPTIONS),
  makeCommand('clip.audio.audioGain', t('Audio Gain…'), AUDIO_OPTIONS, { shortcut: 'G', group: 3 }),
  makeCommand('clip.audio.breakoutToMono', t('Breakout to Mono'), AUDIO_OPTIONS),
  makeCommand('clip.audio.renderAndReplace', t('Render and Replace…'), AUDIO_OPTIONS),
  makeCommand('clip.audio.restoreUnrendered', t('Restore Unrendered'), AUDIO_OPTIONS),
  makeCommand('clip.audio.extractAudio', t('Extract Audio'), AUDIO_OPTIONS),
  makeCommand('clip.speedDuration', t('Speed/Duration…'), MENU, { shortcut: 'Ctrl+R', group: 4 }),
  makeCommand('clip.removeEffects', t('Remove Effects…'), MENU),
  makeCommand('clip.insert', t('Insert'), MENU, { shortcut: ',', group: 5 }),
  makeCommand('clip.overwrite', t('Overwrite'), MENU, { shortcut: '.' }),
  makeCommand('clip.replaceFootage', t('Replace Footage…'), MENU),
  makeCommand('clip.replaceWith.sourceMonitor', t('From Source Monitor'), REPLACE_WITH_CLIP),
  makeCommand('clip.replaceWith.sourceMonitorMatchFrame', t('From Source Monitor, Match Frame'), REPLACE_WITH_CLIP),
  makeCommand('clip.replaceWith.bin', t('From Bin'), REPLACE_WITH_CLIP),
  makeCommand('clip.enable', t('Enable'), MENU, { shortcut: 'Shift+E', group: 6, kind: 'checkbox' }),
  makeCommand('clip.link', t('Link'), MENU, { shortcut: 'Ctrl+L' }),
  makeCommand('clip.group', t('Group'), MENU, { shortcut: 'Ctrl+G' }),
  makeCommand('clip.ungroup', t('Ungroup'), MENU, { shortcut: 'Ctrl+Shift+G' }),
  makeCommand('clip.synchronize', t('Synchronize…'), MENU),
  makeCommand('clip.mergeClips', t('Merge Clips…'), MENU),
  makeCommand('clip.nest', t('Nest…'), MENU, { group: 7 }),
  makeCommand('clip.createMulticamSource', t('Create Multi-Camera Source Sequence…'), MENU),
  makeCommand('clip.multiCamera.enable', t('Enable'), MULTI_CAMERA, { kind: 'checkbox' }),
  makeCommand('clip.multiCamera.flatten', t('Flatten'), MULTI_CAMERA),
  makeCommand('clip.label', t('Label'), MENU, { group: 8 }),
];
