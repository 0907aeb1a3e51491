/*
 * Describes the File family: projects, saving, import, export and settings, as data without
 * behaviour. Paths for the menu and its four submenus are built first, then each row picks one of
 * them and hands it to `makeCommand`. The labels and the paths are translated while the module
 * loads, so both keep the language that `t` answered in at that moment. The ids are plain text and
 * stay the same in any language, which makes them the part to refer to a command by.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

/**
 * Rows placed straight in the menu share this one array, so changing it in place would move all of
 * them at once.
 */
const MENU = [t('File')];
/**
 * A path runs from the menu bar inwards: the File menu first, then the submenu. The spread makes a
 * new array, so `MENU` itself keeps its single name.
 */
const NEW = [...MENU, t('New')];
const EXPORT = [...MENU, t('Export')];
const GET_PROPERTIES_FOR = [...MENU, t('Get Properties for')];
const PROJECT_SETTINGS = [...MENU, t('Project Settings')];

/**
 * Groups are numbered down the whole list, across submenus. Project… opens group 0 and the other
 * New rows follow it, until Open Project… starts group 1. Project Manager… stands in the File menu
 * itself but names no group, so it takes 8 from the Project Settings rows above it, and Exit is
 * parted from it by 9. A row put in between joins the group above it unless it names its own. The
 * two rows of kind 'submenu' open lists of recent files, unlike New or Export, which exist only as
 * names in the paths.
 */
export const FILE_COMMANDS: readonly Command[] = [
  makeCommand('file.new.project', t('Project…'), NEW, { shortcut: 'Ctrl+Alt+N', group: 0 }),
  makeCommand('file.new.sequence', t('Sequence…'), NEW, { shortcut: 'Ctrl+N' }),
  makeCommand('file.new.sequenceFromClip', t('Sequence From Clip'), NEW),
  makeCommand('file.new.bin', t('Bin'), NEW, { shortcut: 'Ctrl+/' }),
  makeCommand('file.new.searchBin', t('Search Bin'), NEW),
  makeCommand('file.new.offlineFile', t('Offline File…'), NEW),
  makeCommand('file.new.adjustmentLayer', t('Adjustment Layer…'), NEW),
  makeCommand('file.new.colorMatte', t('Color Matte…'), NEW),
  makeCommand('file.new.barsAndTone', t('Bars and Tone…'), NEW),
  makeCommand('file.new.blackVideo', t('Black Video…'), NEW),
  makeCommand('file.new.captions', t('Captions…'), NEW),
  makeCommand('file.new.countingLeader', t('Universal Counting Leader…'), NEW),
  makeCommand('file.new.transparentVideo', t('Transparent Video…'), NEW),
  makeCommand('file.openProject', t('Open Project…'), MENU, { shortcut: 'Ctrl+O', group: 1 }),
  makeCommand('file.openRecent', t('Open Recent'), MENU, { kind: 'submenu' }),
  makeCommand('file.closeProject', t('Close Project'), MENU, { shortcut: 'Ctrl+Shift+W', group: 2 }),
  makeCommand('file.close', t('Close'), MENU, { shortcut: 'Ctrl+W' }),
  makeCommand('file.closeAllProjects', t('Close All Projects'), MENU),
  makeCommand('file.closeAllOtherProjects', t('Close All Other Projects'), MENU),
  makeCommand('file.refreshAllProjects', t('Refresh All Projects'), MENU),
  makeCommand('file.save', t('Save'), MENU, { shortcut: 'Ctrl+S', group: 3 }),
  makeCommand('file.saveAs', t('Save As…'), MENU, { shortcut: 'Ctrl+Shift+S' }),
  makeCommand('file.saveCopy', t('Save a Copy…'), MENU, { shortcut: 'Ctrl+Alt+S' }),
  makeCommand('file.saveAll', t('Save All'), MENU),
  makeCommand('file.revert', t('Revert'), MENU),
  makeCommand('file.linkMedia', t('Link Media…'), MENU, { group: 4 }),
  makeCommand('file.makeOffline', t('Make Offline…'), MENU),
  makeCommand('file.importFromMediaBrowser', t('Import from Media Browser'), MENU, { shortcut: 'Ctrl+Alt+I', group: 5 }),
  makeCommand('file.import', t('Import…'), MENU, { shortcut: 'Ctrl+I' }),
  makeCommand('file.importRecentFile', t('Import Recent File'), MENU, { kind: 'submenu' }),
  makeCommand('file.importOtio', t('Import OpenTimelineIO…'), MENU),
  makeCommand('file.importAaf', t('Import AAF…'), MENU),
  makeCommand('file.export.media', t('Media…'), EXPORT, { shortcut: 'Ctrl+M', group: 6 }),
  makeCommand('file.export.caption', t('Caption…'), EXPORT),
  makeCommand('file.export.edl', t('EDL…'), EXPORT),
  makeCommand('file.export.omf', t('OMF…'), EXPORT),
  makeCommand('file.export.aaf', t('AAF…'), EXPORT),
  makeCommand('file.export.fcpXml', t('Final Cut Pro XML…'), EXPORT),
  makeCommand('file.export.otio', t('OpenTimelineIO…'), EXPORT),
  makeCommand('file.export.audioStems', t('Audio Stems (per track)…'), EXPORT),
  makeCommand('file.export.frame', t('Frame…'), EXPORT, { shortcut: 'Ctrl+Shift+E' }),
  makeCommand('file.properties.file', t('File…'), GET_PROPERTIES_FOR, { group: 7 }),
  makeCommand('file.properties.selection', t('Selection…'), GET_PROPERTIES_FOR),
  makeCommand('file.projectSettings.general', t('General…'), PROJECT_SETTINGS, { group: 8 }),
  makeCommand('file.projectSettings.scratchDisks', t('Scratch Disks…'), PROJECT_SETTINGS),
  makeCommand('file.projectSettings.ingest', t('Ingest Settings…'), PROJECT_SETTINGS),
  makeCommand('file.projectManager', t('Project Manager…'), MENU),
  makeCommand('file.exit', t('Exit'), MENU, { shortcut: 'Ctrl+Q', group: 9 }),
];
