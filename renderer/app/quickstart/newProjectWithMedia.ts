import { t } from '../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem, ShapeId } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { mediaSource } from '../../media/reading/mediaSource';
import { importMedia } from '../../model/media/media';
import { isSoundOnly } from '../../model/simple/addItem';
import { newProject } from '../../model/simple/project';
import { simpleStore } from '../store/simpleStore';

export interface StartingProject {
  project: Project;
  /** Pictures and films, in the order given. */
  media: ProjectItem[];
  music?: ProjectItem;
}

/** A new project that holds these files. Those that can't be read are told, and left out. */
export async function newProjectWithMedia(
  name: string, shape: ShapeId, paths: readonly string[], musicPath?: string,
): Promise<StartingProject> {
  const project = newProject(name, shape);
  const { added, failed } = await importMedia(project, musicPath === undefined ? paths : [...paths, musicPath], mediaSource);
  if (failed.length) {
    simpleStore.toast('error', t('{n, plural, one {# file could not be read} other {# files could not be read}}: {names}', {
      n: failed.length, names: failed.map(({ path }) => baseName(path)).join(', '),
    }));
  }
  return {
    project,
    // Some sounds end as films do, such as spoken messages.
    media: added.filter((item) => !isSoundOnly(item)),
    music: added.find(({ media }) => media?.path === musicPath),
  };
}
