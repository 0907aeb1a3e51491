import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { defaultTextStyle } from '../../../../src/core/model/graphics';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { createLayer } from '../../../model/titles/graphic';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { activeOf, activeSequence, mutate, undo } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { showDialog, fillIn } from '../../showDialog';

register(import.meta.glob(['./*.dialog.tsx', '../../commands/graphics.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

const titles = () => Object.values(getState().project.graphics);
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('a layer joins the title that is edited, in front; without one it begins a title that hides nothing', async () => {
  await showDialog('graphics.newLayer.polygon');
  await fillIn('Sides', '2{Enter}');
  expect(titles()[0]!.layers.map(({ name, polygonSides }) => [name, polygonSides])).toEqual([['Polygon', 3], ['New Text Layer', 5]]);
  expect(getState().selection.layerIds).toEqual([titles()[0]!.layers[0]!.id]);

  set({ graphicsTarget: null });
  await dispatch('graphics.newLayer.verticalText');
  await expect.element(page.getByRole('dialog', { name: 'New Layer — Vertical Text' })).toBeVisible();
  await fillIn('Text', 'Above the clouds{Enter}');
  const [, title] = titles();
  expect(title!.layers).toMatchObject([{ kind: 'vertical-text', text: 'Above the clouds', position: [0.5, 0.5], textStyle: { align: 'center' } }]);
  expect(activeSequence()!.videoTracks.map(({ clips }) => clips.map(({ start, duration }) => `${start}+${duration}`))).toEqual([['0+100', '100+100', '200+100'], ['40+125']]);
  expect(getState().graphicsTarget!.documentId).toBe(title!.id);
});

test('a layer begins a title of its own where the one that was edited last isn\'t shown any more', async () => {
  await showDialog('graphics.newLayer.rectangle');
  await userEvent.keyboard('{Escape}');
  const [before] = titles();
  mutate('Another film', (project) => {
    const other = createSequence('Other', defaultSequenceSettings());
    project.sequences[other.id] = other;
    project.activeSequenceId = other.id;
  });
  await dispatch('graphics.newLayer.rectangle');
  await userEvent.keyboard('{Enter}');
  expect([titles()[0], activeSequence()!.videoTracks.flatMap(({ clips }) => clips).length]).toEqual([before, 1]);
});

test('where the title that is edited isn\'t seen, words typed at once begin a new one; its own layers\' menu adds to it', async () => {
  await showDialog('graphics.newLayer.text', (film) => { film.graphics = {}; });
  await userEvent.keyboard('Summer{Enter}');
  set({ playhead: 210 });
  await dispatch('graphics.newLayer.text');
  await userEvent.keyboard('Winter{Enter}');
  const words = () => titles().map(({ layers }) => layers.map(({ text }) => text));
  expect(words()).toEqual([['Summer'], ['Winter']]);
  expect(activeSequence()!.videoTracks[1]!.clips.map(({ name, start }) => [name, start])).toEqual([['Summer', 40], ['Winter', 210]]);
  set({ playhead: 20 });
  await dispatch('graphics.newLayer.text', { layerId: titles()[1]!.layers[0]!.id });
  await userEvent.keyboard('Snow{Enter}');
  expect(words()).toEqual([['Summer'], ['Snow', 'Winter']]);
});

test('a sequence without video tracks keeps a new title in its bin, where it is edited', async () => {
  await showDialog('graphics.newLayer.rectangle', (film) => {
    film.graphics = {};
    activeOf(film)!.videoTracks = [];
  });
  await userEvent.keyboard('{Enter}');
  const [title] = titles();
  expect(Object.values(getState().project.items).find(({ graphicId }) => graphicId === title?.id)).toMatchObject({ kind: 'graphic', durationFrames: 125 });
  expect([getState().graphicsTarget?.documentId, getState().selection.layerIds, undo()]).toEqual([title!.id, [title!.layers[0]!.id], 'New Graphic Layer']);
});

test('a picture comes in its own proportions, under the name that was typed', async () => {
  const canvas = new OffscreenCanvas(40, 20);
  canvas.getContext('2d')!.fillRect(0, 0, 40, 20);
  const address = URL.createObjectURL(await canvas.convertToBlob());
  await showDialog('graphics.newLayer.fromFile', undefined, { 'sx:dialog.open': () => ['/a/logo.png'], 'media:url': () => address });
  await fillIn('Name', 'Logo');
  await userEvent.click(button('Browse…'));
  await userEvent.click(button('OK'));
  await expect.poll(() => titles()[0]!.layers[0]).toMatchObject({ kind: 'file', name: 'Logo', filePath: '/a/logo.png', size: [0.3, expect.closeTo(0.2667, 3)] });
});

test('a style is made of any layer, and a font is replaced wherever it is used', async () => {
  await showDialog('graphics.createMasterTextStyle', (film) => {
    const inner = createLayer('text', { id: 'inner', name: 'Headline', textStyle: { ...defaultTextStyle(), fontFamily: 'Lora' } });
    Object.values(film.graphics)[0]!.layers.push(createLayer('group', { children: [inner] }));
  }, { 'sx:media.fonts': () => ['Inter', 'Helvetica'] });
  await userEvent.keyboard('{Escape}');
  setSelection({ layerIds: ['inner'] });
  await dispatch('graphics.createMasterTextStyle');
  await userEvent.keyboard('{Enter}');
  const styles = () => Object.values(getState().project.textStyles).map(({ name, textStyle }) => [name, textStyle.fontFamily]);
  expect(styles()).toEqual([['Master Text Style', 'Lora']]);

  await dispatch('graphics.replaceFontsInProject');
  await expect.element(page.getByText('2 font(s) used in this project.')).toBeVisible();
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Replace' }), 'Lora');
  await expect.element(button('OK')).toBeDisabled();
  await userEvent.selectOptions(page.getByLabelText('With'), 'Helvetica');
  await userEvent.click(button('OK'));
  expect([styles(), getState().toasts.at(-1)!.text]).toEqual([[['Master Text Style', 'Helvetica']], 'Replaced 2 font reference(s).']);
  expect([undo(), undo(), styles()]).toEqual(['Replace Fonts', 'Create Master Text Style', []]);
});

test('an effect has a name of its own until it is taken away, and is kept as a preset', async () => {
  const effect = () => activeSequence()!.videoTracks[0]!.clips[0]!.effects[0]!;
  let ids: Record<string, string> = {};
  await showDialog((film) => {
    ids = film;
    openDialog('rename-effect', ids);
  });
  await userEvent.keyboard('{Control>}a{/Control}Soft{Enter}');
  expect(effect().name).toBe('Soft');
  openDialog('save-effect-preset', ids);
  await fillIn('Name', ' Dream ');
  await userEvent.click(page.getByRole('checkbox', { name: 'Soft' }));
  await expect.element(button('OK')).toBeDisabled();
  await userEvent.click(page.getByRole('checkbox', { name: 'Soft' }));
  await userEvent.selectOptions(page.getByLabelText('Type'), 'Anchor to Out Point');
  await userEvent.click(button('OK'));
  expect(Object.values(getState().project.effectPresets)).toMatchObject([{ name: 'Dream', type: 'anchor-out', duration: 100, effects: [{ effectId: 'gaussian-blur' }] }]);
  openDialog('rename-effect', ids);
  await userEvent.keyboard('{Control>}a{/Control} {Enter}');
  expect(effect().name).toBe('');
});
