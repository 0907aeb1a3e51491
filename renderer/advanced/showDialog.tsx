import { expect } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Project } from '../../src/core/model/project';
import type { Answers } from '../bridge/testing';
import { show } from '../ui/testing';
import { dispatch } from './core/registry/commands';
import { adjustProject } from './core/store/edits';
import { openSampleFilm } from './sampleFilm';
import { DialogHost } from './shell/DialogHost';

/**
 * For tests: opens a dialog as its menu does, over the sample film, which may be changed first. What no command opens is
 * opened by a function, with the film's ids. The test registers the dialog and its command.
 */
export async function showDialog(
  command: string | ((ids: Record<string, string>) => void), change: (film: Project) => void = () => undefined, answers: Answers = {},
): Promise<void> {
  await page.viewport(1024, 680);
  const { ids } = openSampleFilm(answers);
  adjustProject(change);
  show(<main data-density="compact"><DialogHost /></main>);
  if (typeof command === 'string') await dispatch(command);
  else command(ids);
  await expect.poll(() => document.querySelector('.mv-dialog')).not.toBeNull();
}

/** For tests: types into a field of that name, in place of what it holds. "{Enter}" and "{Tab}" are keys. */
export async function fillIn(label: string, text: string): Promise<void> {
  await userEvent.click(page.getByLabelText(label, { exact: true }));
  await userEvent.keyboard(`{Control>}a{/Control}${text}`);
}
