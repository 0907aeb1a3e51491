/*
 * Draws three pictures with one software drawer, without effects, with one and with two, and
 * checks that their colours hold and that the single warning names what the second picture lacked,
 * the first that lacks anything.
 */
import { expect, test } from 'vitest';
import { effect, graph, layer, options, plain } from '../../../render/testing/graphs';
import { getState } from '../../core/store/store';
import { exportDrawer } from './exportDrawer';

test('whoever exports without the graphics card hears once what the film lacks', async () => {
  const drawer = exportDrawer('software');
  const how = options({ a: plain(4, 4, [255, 0, 0, 255]) });
  for (const effects of [[], [effect('noise')], [effect('noise'), effect('echo')]]) {
    const { data } = await drawer.image(graph(4, 4, [layer('a', { effects })]), how);
    expect([...data.subarray(0, 4)]).toEqual([255, 0, 0, 255]);
  }
  drawer.dispose();
  expect(getState().toasts.map(({ text, detail }) => [text, detail])).toEqual([['Software renderer: some effects are skipped.', 'Noise']]);
});
