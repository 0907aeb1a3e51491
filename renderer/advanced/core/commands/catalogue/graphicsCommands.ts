/*
 * Lists the commands for titles and their layers: adding, aligning, distributing, stacking and
 * selecting layers, then fonts, templates and styles. Most rows sit one level down, in a submenu
 * whose path extends that of the menu. Rows of one submenu stand together, and the first of them
 * names the group for the rest.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Command } from './command';
import { makeCommand } from './command';

const MENU = [t('Graphics and Titles')];
/**
 * This and the paths below repeat the menu's name through `MENU`, so a new wording there reaches
 * each submenu.
 */
const NEW_LAYER = [...MENU, t('New Layer')];
const ALIGN = [...MENU, t('Align')];
const DISTRIBUTE = [...MENU, t('Distribute')];
const ARRANGE = [...MENU, t('Arrange')];
const SELECT = [...MENU, t('Select')];

/**
 * Each submenu has a group of its own, from 0 for New Layer to 4 for Select, and the rows straight
 * in the menu share 5. In Arrange, Shift turns a single step into the whole way: Ctrl+] brings a
 * layer forward, Ctrl+Shift+] to the front, and the same holds for [ and the back. Whoever changes
 * one chord should keep its pair in step.
 */
export const GRAPHICS_COMMANDS: readonly Command[] = [
  makeCommand('graphics.newLayer.text', t('Text'), NEW_LAYER, { shortcut: 'Ctrl+T', group: 0 }),
  makeCommand('graphics.newLayer.verticalText', t('Vertical Text'), NEW_LAYER),
  makeCommand('graphics.newLayer.rectangle', t('Rectangle'), NEW_LAYER),
  makeCommand('graphics.newLayer.ellipse', t('Ellipse'), NEW_LAYER),
  makeCommand('graphics.newLayer.polygon', t('Polygon'), NEW_LAYER),
  makeCommand('graphics.newLayer.fromFile', t('From File…'), NEW_LAYER),
  makeCommand('graphics.align.left', t('Align Left'), ALIGN, { group: 1 }),
  makeCommand('graphics.align.centerH', t('Align Center Horizontally'), ALIGN),
  makeCommand('graphics.align.right', t('Align Right'), ALIGN),
  makeCommand('graphics.align.top', t('Align Top'), ALIGN),
  makeCommand('graphics.align.centerV', t('Align Center Vertically'), ALIGN),
  makeCommand('graphics.align.bottom', t('Align Bottom'), ALIGN),
  makeCommand('graphics.distribute.horizontal', t('Distribute Horizontally'), DISTRIBUTE, { group: 2 }),
  makeCommand('graphics.distribute.vertical', t('Distribute Vertically'), DISTRIBUTE),
  makeCommand('graphics.arrange.bringToFront', t('Bring to Front'), ARRANGE, { shortcut: 'Ctrl+Shift+]', group: 3 }),
  makeCommand('graphics.arrange.bringForward', t('Bring Forward'), ARRANGE, { shortcut: 'Ctrl+]' }),
  makeCommand('graphics.arrange.sendBackward', t('Send Backward'), ARRANGE, { shortcut: 'Ctrl+[' }),
  makeCommand('graphics.arrange.sendToBack', t('Send to Back'), ARRANGE, { shortcut: 'Ctrl+Shift+[' }),
  makeCommand('graphics.select.nextLayer', t('Select Next Layer'), SELECT, { group: 4 }),
  makeCommand('graphics.select.previousLayer', t('Select Previous Layer'), SELECT),
  makeCommand('graphics.upgradeToNewTitle', t('Upgrade to New Title'), MENU, { group: 5 }),
  makeCommand('graphics.replaceFontsInProject', t('Replace Fonts In Project…'), MENU),
  makeCommand('graphics.installMotionGraphicsTemplate', t('Install Motion Graphics Template…'), MENU),
  makeCommand('graphics.exportMotionGraphicsTemplate', t('Export As Motion Graphics Template…'), MENU),
  makeCommand('graphics.createMasterTextStyle', t('Create Master Text Style…'), MENU),
];
