/*
 * Drives the node graph panel in a real page: clicks and keys go in through its controls, and
 * results are read back from the active sequence, from the undo label of the last step or from the
 * page itself. Before each test the sample film is opened, the clip `V1 0` is selected and the
 * panel is shown, in this order, as the panel edits the selected clip. The layout test works on
 * bare graphs and uses none of that.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { addParallel, addSerial, defaultGraph, graphOf } from '../../../../../src/core/catalogue/nodeGraph';
import { evalParam } from '../../../../../src/core/model/keyframes';
import { newEffect } from '../../../../model/effects/effects';
import { findClip } from '../../../../model/timeline/lookup';
import { clearPage } from '../../../../ui/testing';
import { register } from '../../../core/registry/register';
import { activeSequence, mutate, setPlayhead } from '../../../core/store/edits';
import { selectClips } from '../../../core/store/selection';
import { getState, set } from '../../../core/store/store';
import { openSampleFilm } from '../../../sampleFilm';
import { expectUsable, showPanel } from '../../../showPanel';
import { layoutNodeGraph } from './layoutNodeGraph';
import { nodeGradeEdit } from './nodeEdits';

// Runs while the module loads, so the panels of this folder are registered before the first
// `showPanel` asks for one by its id.
register(import.meta.glob('./*.panel.tsx', { eager: true, import: 'default' }));

const CLIP = 'V1 0';
/**
 * Looked up afresh on each call, so it gives the effect as the store holds it now. It throws until
 * `Add Color Nodes` has been clicked.
 */
const grade = () => findClip(activeSequence()!, CLIP)!.effects.find(({ effectId }) => effectId === 'node-grade')!;
/**
 * Without `exact`, a name also matches as part of a longer one: `Layer` would find `Add Layer`
 * too.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const lastStep = () => getState().history.undoLabel;

beforeEach(async () => {
  openSampleFilm();
  selectClips([CLIP]);
  await showPanel('color-nodes', 480, 1400);
});
afterEach(clearPage);

test('nodes stand in columns behind what feeds them', () => {
  expect(layoutNodeGraph(defaultGraph())).toEqual({ pos: new Map([['n1', { x: 16, y: 14 }]]), width: 128, height: 72 });
  const { graph, id } = addSerial(defaultGraph());
  expect(layoutNodeGraph(graph).pos.get(id)).toEqual({ x: 128, y: 14 });
  const beside = addParallel(graph);
  // Columns lie 112 apart (16, 128, 240) and rows 58 (14, 72). The parallel branch adds an entry
  // one row down in the second column, and one more in a third.
  expect([...layoutNodeGraph(beside.graph).pos.values()]).toEqual([{ x: 16, y: 14 }, { x: 128, y: 14 }, { x: 128, y: 72 }, { x: 240, y: 14 }]);
});

test('a graph is built, graded, bypassed and taken apart', async () => {
  await button('Add Color Nodes').click();
  // The graph starts with one node, and the last node can't be deleted.
  await expect.element(button('Delete Node')).toBeDisabled();
  await button('Add Serial').click();
  // A new node is chosen at once, so the exposure typed next goes to `n2` and not to `n1`.
  await expect.element(button('Node 2')).toHaveAttribute('aria-pressed', 'true');
  const exposure = page.getByRole('spinbutton', { name: 'Exposure' });
  const expose = async (value: string) => {
    await userEvent.fill(exposure, value);
    await userEvent.keyboard('{Enter}');
  };
  await expose('1.5');
  // A node's settings lie among the effect's params, with the node's id in front: `n2_exposure`.
  expect([lastStep(), evalParam(grade().params.n2_exposure)]).toEqual(['Color Nodes: Node 2', 1.5]);
  await page.getByRole('checkbox', { name: 'On' }).click();
  expect(lastStep()).toBe('Bypass Node');
  await expect.element(button('Node 2, bypassed')).toBeVisible();
  await page.getByRole('checkbox', { name: 'On' }).click();
  expect(lastStep()).toBe('Enable Node');
  await button('Delete Node').click();
  expect(graphOf(grade())).toEqual(defaultGraph());
  // The id comes back, its grade doesn't.
  await button('Add Layer').click();
  // The ids count on over all nodes, so the one that joins `n1` and `n2` is `m3`. An exposure of
  // 1.5 here would mean that the deletion had left the old value behind.
  expect([graphOf(grade()).nodes.map(({ id }) => id), evalParam(grade().params.n2_exposure)]).toEqual([['n1', 'n2', 'm3'], 0]);
  await button('Layer').click();
  await expect.element(page.getByText('Layer: each later input goes over the earlier ones, inside its key.')).toBeVisible();
});

test('Delete takes the chosen node and never the clip, and a click leaves Space to the film', async () => {
  set({ focusedPanel: 'color-nodes' });
  await button('Add Color Nodes').click();
  await button('Add Serial').click();
  await button('Add Serial').click();
  await button('Node 2').click();
  // A button that kept the focus would take the next Space as another press.
  expect(document.activeElement).toBe(document.body);
  const nodes = () => graphOf(grade()).nodes.map(({ id }) => id);
  await userEvent.keyboard('{Delete}');
  expect(nodes()).toEqual(['n1', 'n3']);
  // The second Delete finds only one node and must leave it. Had the key reached the clip,
  // `nodes()` would throw, as there would be no clip to read.
  await userEvent.keyboard('{Delete}{Delete}');
  expect(nodes()).toEqual(['n3']);
});

test('an animated value is shown at the playhead and gets a keyframe there', async () => {
  await button('Add Color Nodes').click();
  mutate('Animate', (_, sequence) => {
    const { params } = findClip(sequence!, CLIP)!.effects.find(({ effectId }) => effectId === 'node-grade')!;
    // Linear from 100 at time 0 to 140 at time 40, so the playhead at 20 reads 120.
    params.n1_saturation = { value: 100, animated: true, keyframes: [0, 40].map((time) => ({ time, value: 100 + time, interpolation: 'linear' })) };
  });
  setPlayhead(20);
  const saturation = page.getByRole('spinbutton', { name: 'Saturation', exact: true });
  await expect.element(saturation).toHaveValue('120');
  await userEvent.fill(saturation, '50');
  await userEvent.keyboard('{Enter}');
  // The typed 50 becomes a keyframe at 20, while those at 0 and 40 keep their 100 and 140.
  expect([0, 20, 40].map((time) => evalParam(grade().params.n1_saturation, time))).toEqual([100, 50, 140]);
});

test('a window goes with the picture, also one that was moved before', async () => {
  mutate('Move', (_, sequence) => { findClip(sequence!, CLIP)!.effects = [newEffect('motion', undefined, { scale: 50 })]; });
  const order = () => findClip(activeSequence()!, CLIP)!.effects.map(({ effectId }) => effectId);
  await button('Add Color Nodes').click();
  expect(order()).toEqual(['motion', 'node-grade']);
  await button('Expand Window').click();
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Window shape' }), 'Circle');
  // Choosing a shape moves the grade in front of `motion`, so the window is applied before the
  // picture is scaled and follows it.
  expect(order()).toEqual(['node-grade', 'motion']);
});

test('everybody can use it, in both themes', async () => {
  await button('Add Color Nodes').click();
  await button('Add Parallel').click();
  for (const name of ['Qualifier', 'Window']) await button(`Expand ${name}`).click();
  await expectUsable('color-nodes');
});

test('on a locked track nodes are shown, and stay as they are', async () => {
  const lock = (locked: boolean) => mutate('Lock', (_, sequence) => { sequence!.videoTracks[0]!.locked = locked; });
  lock(true);
  await expect.element(button('Add Color Nodes')).toBeDisabled();
  lock(false);
  await button('Add Color Nodes').click();
  await button('Add Serial').click();
  lock(true);
  for (const name of ['Add Serial', 'Delete Node']) await expect.element(button(name)).toBeDisabled();
  // Taken after the last lock, as that is itself an edit and could replace the object.
  const before = grade();
  await button('Node 2').click();
  set({ focusedPanel: 'color-nodes' });
  await userEvent.keyboard('{Delete}');
  // Goes past the disabled controls straight to the store, which has to refuse the edit as well
  // and says so with `false`.
  expect(mutate('Late', nodeGradeEdit(CLIP, ({ params }) => { params.n2_exposure = 1; }))).toBe(false);
  // `toBe` compares identity: not even an equal copy may have been written.
  expect(grade()).toBe(before);
});
