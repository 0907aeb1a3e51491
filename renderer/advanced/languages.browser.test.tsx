import './longTexts';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { FONTS } from '../../src/core/model/fonts';
import { ALL_EFFECTS } from '../../src/core/catalogue/effectRegistry';
import { PREFERENCE_PAGES } from '../../src/core/project/preferences';
import { newEffect } from '../model/effects/effects';
import { FONT_STYLES } from '../model/titles/graphic';
import { PopupMenu } from '../ui';
import { clearPage, show } from '../ui/testing';
import { untranslated } from '../ui/untranslated';
import { COMMANDS } from './core/commands/catalogue/catalogue';
import { CONTEXT_MENUS } from './core/menus/contextMenus';
import { dialogRegistry } from './core/registry/dialogs';
import { panelRegistry } from './core/registry/panels';
import { adjustProject } from './core/store/edits';
import { closeDialog, openContextMenu, openDialog } from './core/store/windows';
import type { PanelId } from './core/workspace/panels';
import './found';
import { openSampleFilm } from './sampleFilm';
import { ContextMenu } from './shell/ContextMenu';
import { DialogHost } from './shell/DialogHost';
import { builtMenus, menuBarItems } from './shell/menuBarItems';
import { showPanel } from './showPanel';

/** Texts that are the same in every language. */
const NAMES = [
  // Of the sample film, its disk, and a main process that isn't there.
  'Ridge walk.mov', '/films/take.mov', 'take.mov', 'We left before sunrise.', 'Chapter', 'Test', 'Film', 'Title', 'nobody answers update:state',
  'nobody answers sx:media.homeDirectory',
  ...FONTS, ...FONT_STYLES, 'Aa', 'AA',
  ...COMMANDS.map(({ id }) => id), 'Alt',
  'AAC', 'aac', 'Opus', 'FLAC', 'CEA-', 'CC1', 'CC2', 'CC3', 'CC4', 'QuickTime', 'ProRes', 'corvelgraphic', 'mov', 'kb/s', 'KB/s', 'Hz', 'min',
].toSorted((a, b) => b.length - a.length);

afterEach(clearPage);

/** English in what is shown now, on all its pages and in all its menus. */
async function english(): Promise<string[]> {
  const found = new Set<string>();
  const look = async () => {
    await new Promise((drawn) => { setTimeout(drawn, 50); });
    for (const text of untranslated(NAMES)) found.add(text);
  };
  await look();
  const openers = () => document.querySelectorAll<HTMLElement>('[role="tab"], .mv-seg [role="radio"], [aria-haspopup="menu"]');
  for (let i = 0; i < openers().length; i++) {
    openers()[i]!.click();
    await look();
  }
  return [...found];
}

const DIALOGS = [
  ...dialogRegistry.ids.map((id) => [id, {}] as const), ...[...PREFERENCE_PAGES, 'Updates'].map((pane) => ['preferences', { pane }] as const),
];

test('no dialog has a text in English alone', async () => {
  await page.viewport(1024, 680);
  const found: Record<string, string[]> = {};
  for (const [id, props] of DIALOGS) {
    const { ids } = openSampleFilm();
    show(<DialogHost />);
    openDialog(id, { ...ids, ...props });
    await expect.poll(() => document.querySelector('.mv-dialog')).not.toBeNull();
    const texts = await english();
    if (texts.length > 0) found[[id, ...Object.values(props)].join(', ')] = texts;
    closeDialog();
    clearPage();
  }
  expect(found).toEqual({});
});

test('no panel has a text in English alone, whatever effects a clip has', async () => {
  const found: Record<string, string[]> = {};
  for (const id of panelRegistry.ids) {
    openSampleFilm();
    adjustProject(({ sequences }) => {
      const [sequence] = Object.values(sequences);
      for (const { id: effectId, kind } of ALL_EFFECTS) (kind === 'video' ? sequence!.videoTracks : sequence!.audioTracks)[0]!.clips[0]!.effects.push(newEffect(effectId));
    });
    await showPanel(id as PanelId, 900, 900);
    const texts = await english();
    if (texts.length > 0) found[id] = texts;
    clearPage();
  }
  expect(found).toEqual({});
});

test('no menu has a text in English alone', async () => {
  const found: Record<string, string[]> = {};
  const { ids } = openSampleFilm();
  show(<PopupMenu x={0} y={0} items={menuBarItems(builtMenus())} onClose={() => undefined} />);
  expect(await english()).toEqual([]);
  clearPage();
  show(<ContextMenu />);
  for (const surface of Object.keys(CONTEXT_MENUS)) {
    openContextMenu(surface, new MouseEvent('contextmenu'), ids);
    const texts = await english();
    if (texts.length > 0) found[surface] = texts;
  }
  expect(found).toEqual({});
});
