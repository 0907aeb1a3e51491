/*
 * Drives the effects panel in a real browser on the sample film: searching, applying by click,
 * presets, the context menu and dragging. Each test starts with the same picture and sound clip
 * selected and with the filters reset, then reads the result from the store or the page. Notices
 * are taken out of the store as they are read, so each check sees only those that came since the
 * last one.
 */
import '../../../longTexts';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { t } from '../../../../../packages/app-core/i18n/translator';
import { effectGroups } from '../../../../../src/core/catalogue/effectRegistry';
import { ALL_TRANSITIONS } from '../../../../../src/core/catalogue/transitionRegistry';
import { presetOf } from '../../../../model/attributes/effectPresets';
import { newEffect } from '../../../../model/effects/effects';
import { clearPage } from '../../../../ui/testing';
import { keepingInHand } from '../../../core/commands/keepingInHand';
import { dragDataOf } from '../../../core/dragData';
import { performContextAction } from '../../../core/menus/contextActions';
import { register } from '../../../core/registry/register';
import { activeSequence, mutate, setPlayhead, undo } from '../../../core/store/edits';
import { selectClips } from '../../../core/store/selection';
import { getState, set } from '../../../core/store/store';
import { openSampleFilm } from '../../../sampleFilm';
import { expectUsable, showPanel } from '../../../showPanel';
import effects from './effects.panel';
import presets from './presets.actions';

// What `import.meta.glob` finds would load before the long texts.
register({ 'effects.panel.tsx': effects, 'presets.actions.ts': presets });

// The store outlives a test, so search text and filters are set back by hand. The clips at 100 are
// a picture and a sound, so effects of either kind find a taker.
beforeEach(async () => {
  openSampleFilm();
  set({ effectSearch: '', effectsFilter: 'all', effectsAcceleratedOnly: false });
  selectClips(['V1 100', 'A1 100']);
  await showPanel('effects', 400, 3000);
});
afterEach(clearPage);

const field = () => page.getByRole('searchbox');
/**
 * Matches a part of the row's text, so several rows can fit. That is why most callers take the
 * first.
 */
const entry = (name: string) => page.getByRole('option').filter({ hasText: name });
const texts = () => getState().toasts.map(({ text }) => text);
const notices = () => { const shown = texts(); set({ toasts: [] }); return shown; };

test('every effect and every transition is applied by a click, in one step that undo takes back', async () => {
  // Folded groups do not draw their rows, so all are opened first. The count below then proves
  // that no effect or transition of the catalogue is left out.
  for (const group of document.querySelectorAll<HTMLElement>('[aria-expanded="false"]')) group.click();
  await expect.poll(() => document.querySelectorAll('[role="option"]').length).toBe(ALL_TRANSITIONS.length + effectGroups().flatMap(({ effects }) => effects).length);
  const { history, project } = getState();
  const depth = history.depth;
  for (const option of document.querySelectorAll<HTMLElement>('[role="option"]')) {
    option.click();
    // The text of the row stands on both sides only so that a failure names the entry. Each click
    // must add exactly one step and raise no notice.
    expect([option.textContent, getState().history.depth, notices()]).toEqual([option.textContent, depth + 1, []]);
    // Undo lets go of the selection, so the clips are selected again before the next entry is
    // applied.
    undo();
    selectClips(['V1 100', 'A1 100']);
  }
  expect(getState().project.sequences).toEqual(project.sequences);
});

test('a double-click applies once; without a clip, or with none of its kind, the person is told', async () => {
  const blur = newEffect('gaussian-blur').name!;
  // The query is a piece from inside the name, in capitals and after a space, so the search has to
  // ignore case and outer spaces and match in the middle.
  await userEvent.fill(field(), ` ${blur.slice(2, 12).toUpperCase()}`);
  const effects = () => activeSequence()!.videoTracks[0]!.clips[1]!.effects.length;
  const before = effects();
  await userEvent.dblClick(entry(blur).first());
  expect([effects() - before, notices()]).toEqual([1, []]);
  const { depth } = getState().history;
  // First only the sound is selected, which a video effect refuses, then nothing at all, which
  // applyEntry refuses before it starts an edit. Both give a notice, and the depth of the history
  // stays.
  selectClips(['A1 100']);
  await userEvent.click(entry(blur).first());
  selectClips([]);
  await userEvent.click(entry(blur).first());
  expect([notices(), getState().history.depth]).toEqual([[t('{name} applies to {kind} clips.', { name: blur, kind: t('video') }), t('Select a clip to apply an effect to.')], depth]);
});

test('Effect Controls show the picture or the sound, whichever took the effect', async () => {
  // The sound is selected first, so the expected focus cannot simply follow the order of the
  // selection. The high-pass filter moves it to the sound and the mosaic to the picture, while
  // both clips stay selected.
  selectClips(['A1 100', 'V1 100']);
  for (const [id, expected] of [['highpass', 'A1 100'], ['mosaic', 'V1 100']] as const) {
    const name = newEffect(id).name!;
    await userEvent.fill(field(), name);
    await userEvent.click(entry(name).first());
    expect(getState().selection).toMatchObject({ focusedClipId: expected, clipIds: ['A1 100', 'V1 100'] });
  }
});

test('after Undo, an effect goes to the clip that Effect Controls still shows', async () => {
  const [first, second] = ['gaussian-blur', 'mosaic'].map((id) => newEffect(id).name!) as [string, string];
  const added = () => activeSequence()!.videoTracks[0]!.clips[1]!.effects.map(({ name }) => name);
  const before = added();
  selectClips(['V1 100']);
  for (const name of [first, second]) {
    await userEvent.fill(field(), name);
    await userEvent.click(entry(name).first());
    // Only the first effect is undone. The second click then finds no selected clip and falls back
    // to the focused one, so the clip ends with its former effects and the second.
    if (name === first) keepingInHand(undo);
  }
  expect([added(), notices()]).toEqual([[...before, second], []]);
});

test('a transition goes to the end nearer to the playhead, or without clips to the nearest cut of targeted tracks', async () => {
  await userEvent.fill(field(), t('Dip to Black'));
  const cuts = () => activeSequence()!.videoTracks[0]!.transitions.map(({ cutAt, effectId }) => `${effectId} ${cutAt}`);
  // The clip runs from 100 to 200. At 149 its start is 49 away and its end 51, so the start wins;
  // at 150 both are 50 away and the end is taken. Without clips, 290 is nearest to the cut at 300.
  for (const [playhead, clips, expected] of [
    [149, ['V1 100'], 'dip-to-black 100'], [150, ['V1 100'], 'dip-to-black 200'], [290, [], 'dip-to-black 300'],
  ] as const) {
    setPlayhead(playhead);
    selectClips([...clips]);
    await userEvent.click(entry(t('Dip to Black')).first());
    expect(cuts()).toContain(expected);
    // Takes the transition away again, so that the next case starts from the same cuts.
    undo();
  }
});

test('the panel finds by names and categories, shows only what is wanted, and says when nothing is found', async () => {
  set({ effectsFilter: 'audio' });
  await expect.poll(() => [...document.querySelectorAll('h3')].map(({ textContent }) => textContent)).toEqual([t('Audio Effects')]);
  set({ effectsFilter: 'video', effectsAcceleratedOnly: true });
  await expect.poll(() => document.querySelector('.effects-list')?.textContent).not.toContain('GPU');
  // A word that fits is not enough: the name must contain the whole query, or each of its words
  // must be found.
  await userEvent.fill(field(), 'wipe nothing');
  expect(document.querySelector('.mv-empty')?.textContent).toContain(t('No match for “{query}”', { query: 'wipe nothing' }));
  await userEvent.fill(field(), t('Keying'));
  expect(document.querySelectorAll('[role="option"]').length).toBeGreaterThan(0);
  // Speed belongs to every clip already, so the search leaves it out although the catalogue knows
  // its name.
  await userEvent.fill(field(), t('Time Remapping'));
  expect(document.querySelectorAll('[role="option"]')).toHaveLength(0);
});

test('saved presets are applied from a group of their own', async () => {
  mutate('Save', (project, sequence) => {
    // The preset is made from the first clip but applied to the second, which beforeEach selected.
    // Its two effects must arrive at the end of the list in their order.
    const preset = presetOf(sequence!.videoTracks[0]!.clips[0]!, [newEffect('gaussian-blur'), newEffect('sharpen')], { name: 'Soft glow', type: 'scale' });
    project.effectPresets[preset.id] = preset;
  });
  await userEvent.click(page.getByRole('button', { name: t('Saved effects') }));
  await userEvent.click(entry('Soft glow'));
  expect(activeSequence()!.videoTracks[0]!.clips[1]!.effects.map(({ effectId }) => effectId).slice(-2)).toEqual(['gaussian-blur', 'sharpen']);
  await page.viewport(357, 700);
  await expectUsable('effects');
  await entry('Soft glow').click({ button: 'right' });
  const { surface, target } = getState().contextMenu!;
  expect(surface).toBe('effect-preset');
  // The target comes from the menu that the right-click opened, so this also proves that the row
  // passed on the id of its preset.
  performContextAction('@preset-delete', target);
  await expect.element(entry('Soft glow')).not.toBeInTheDocument();
});

test('an entry can be dragged to whoever takes effects', async () => {
  const dropped: unknown[] = [];
  const target = document.body.appendChild(document.createElement('div'));
  target.style.cssText = 'position:fixed;right:0;bottom:0;width:60px;height:40px;z-index:9';
  // A browser fires drop only on an element that cancels dragover.
  target.addEventListener('dragover', (event) => event.preventDefault());
  // The data is read inside the handler, because the browser gives access to it only during the
  // drop.
  target.addEventListener('drop', ({ dataTransfer }) => dropped.push(dragDataOf(dataTransfer!)?.value));
  await userEvent.dragAndDrop(page.getByRole('option').first(), page.elementLocator(target));
  expect(dropped).toEqual([{ id: 'asc-cdl', kind: 'video', transition: false }]);
});
