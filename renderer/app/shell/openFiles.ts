import { t } from '../../../packages/app-core/i18n/translator';
import { isProjectFile } from '../../../src/core/project/endings';
import { newProject } from '../../model/simple/project';
import { addToTimeline } from '../editing/addToTimeline';
import { importPaths } from '../editing/importPaths';
import { openProject } from '../home/openProject';
import { askBeforeLeaving } from '../store/leaving';
import { simpleStore } from '../store/simpleStore';

/** Opens what the command line, a second start or a drop hands over: the first project, else media for the film. */
export async function openFiles(paths: readonly string[]): Promise<void> {
  const file = paths.find(isProjectFile);
  if (file) {
    if (await askBeforeLeaving()) await openProject(file);
    return;
  }
  if (paths.length === 0) return;
  if (!simpleStore.get().project) simpleStore.open(newProject(t('Untitled project'), '16:9'), null);
  addToTimeline(await importPaths(paths));
}
