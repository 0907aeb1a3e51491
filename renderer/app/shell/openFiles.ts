import { isProjectFile } from '../../../src/core/project/endings';
import { invokeMain } from '../../bridge/invoke';
import { openProject } from '../home/openProject';
import { editorInFront, mayLeaveFilm } from './editors';

/** Settles when all that was handed over so far is open. */
let earlier: Promise<unknown> = Promise.resolve();

/** Settles when the last project is open, or was declined: nobody is asked twice at once whether to save the one before. */
let earlierProject: Promise<unknown> = Promise.resolve();

async function openProjectFile(file: string): Promise<void> {
  const editor = editorInFront();
  // The window has come forward with it, and with what can be undone there, unless somebody else has written the file since.
  if (editor.takeProject()?.path === file && !await invokeMain<boolean>('project:changed', file)) return;
  const hasChanges = () => editor.unfinishedWork().unsaved;
  if (!await mayLeaveFilm()) return;
  const wereGivenUp = hasChanges();
  // Whoever goes on while a large film is read has been asked already.
  await openProject(file, async () => { if (!wereGivenUp && hasChanges()) await editor.autosave(); });
}

/**
 * Opens what the command line, a second start or a drop hands over: the first project, else media for the film. Media keep the
 * order in which they were handed over, and come into the project that was opened right before them.
 */
export function openFiles(paths: readonly string[]): Promise<void> {
  if (paths.length === 0) return Promise.resolve();
  const file = paths.find(isProjectFile);
  const opened = file ? earlierProject.then(() => openProjectFile(file)) : earlier.then(() => editorInFront().takeMedia(paths));
  if (file) earlierProject = Promise.allSettled([opened]);
  earlier = Promise.allSettled([earlier, opened]);
  return opened;
}
