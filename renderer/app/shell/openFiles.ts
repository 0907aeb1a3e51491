import { isProjectFile } from '../../../src/core/project/endings';
import { openProject } from '../home/openProject';
import { editorInFront } from './editors';

/** Opens what the command line, a second start or a drop hands over: the first project, else media for the film. */
export async function openFiles(paths: readonly string[]): Promise<void> {
  const file = paths.find(isProjectFile);
  if (file) {
    if (await editorInFront().mayLeave()) await openProject(file);
  } else if (paths.length > 0) {
    await editorInFront().takeMedia(paths);
  }
}
