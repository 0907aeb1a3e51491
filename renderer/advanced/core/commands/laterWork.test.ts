/*
 * Checks that work begun on one sequence still edits that one after another is opened, that its
 * edit is refused once the project is replaced, and that a rejection ends up as an error toast.
 */
import { expect, test, vi } from 'vitest';
import { createProject } from '../../../../src/core/model/project';
import { addSequence, replaceProject } from '../store/edits';
import { getState } from '../store/store';
import { workOn } from './laterWork';

vi.useFakeTimers();

test('late work finds its sequence, also while another one is shown, and vanishes with it', async () => {
  const first = addSequence('First');
  const results: boolean[] = [];
  let go = (): void => undefined;
  const work = () => workOn('test', async (place) => {
    // Holds the work open until the test calls `go`, so that the sequence or the project can
    // change meanwhile.
    await new Promise<void>((resolve) => { go = resolve; });
    results.push(place.mutate('Rename', (_, sequence) => { sequence!.name += '!'; }));
  });
  const names = () => Object.values(getState().project.sequences).map(({ name }) => name);

  let running = work();
  addSequence('Second');
  go();
  await running;
  // The object that `addSequence` returned keeps its old name, so the renamed one is read from the
  // state.
  expect([names(), first.name]).toEqual([['First!', 'Second'], 'First']);

  running = work();
  replaceProject(createProject('Other'));
  go();
  await running;
  expect(results).toEqual([true, false]);
});

test('its failure is told', async () => {
  await workOn('test', () => Promise.reject(new Error('No space left on the disk.')));
  expect(getState().toasts.at(-1)).toMatchObject({ kind: 'error', text: 'No space left on the disk.' });
});
