/*
 * Renders the tools panel in a real browser and checks what left and right presses on its buttons
 * do to the `tool` in the store. The glob registers the panels beside it and the window commands
 * before the test runs, since the panel is found through the registry. The presses build on each
 * other, because each one starts from the tool that the last one left.
 */
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createProject } from '../../../../../src/core/model/project';
import { clearPage } from '../../../../ui/testing';
import { TOOLS } from '../../../core/commands/catalogue/tools';
import { register } from '../../../core/registry/register';
import { getState, set } from '../../../core/store/store';
import { openForTest } from '../../../core/testing';
import { showPanel } from '../../../showPanel';

register(import.meta.glob(['./*.panel.tsx', '../../../commands/window.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

test('a click takes the tool that a button shows, a right press the next one of the same button, round and round', async () => {
  openForTest(createProject('Film'));
  set({ tool: 'ellipse' });
  await showPanel('tools', 200, 300);
  const button = (index: number) => document.querySelectorAll('.tools-slot')[index]!;
  const taken: string[] = [];
  // Wrapping round shows in the first step, as `ellipse` leads back to `pen`. The fourth gives
  // `pen`, not the `rectangle` taken earlier: with `razor` in use the button has fallen back to
  // its first tool.
  for (const [index, how] of [[5, 'right'], [5, 'right'], [3, 'left'], [5, 'left'], [6, 'right']] as const) {
    await userEvent.click(button(index), { button: how });
    taken.push(getState().tool);
  }
  expect([taken, getState().contextMenu]).toEqual([['pen', 'rectangle', 'razor', 'pen', 'zoom'], null]);
  // Every tool is in reach, also where the panel is low.
  expect(new Set(TOOLS.map(({ slot }) => slot)).size).toBe(document.querySelectorAll('.tools-slot').length);
  expect(button(7).getBoundingClientRect().bottom).toBeLessThan(300);
  expect(page.getByRole('button', { pressed: true }).elements()).toHaveLength(1);
});
