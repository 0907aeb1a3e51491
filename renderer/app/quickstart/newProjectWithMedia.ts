import { t } from '../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem, ShapeId } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { mediaSource } from '../../media/reading/mediaSource';
import { damagedPhotos } from '../../media/strips/thumbnails';
import { importMedia } from '../../model/media/media';
import { isSoundOnly } from '../../model/simple/addItem';
import { newProject } from '../../model/simple/project';
import { removeItem } from '../../model/simple/removeItem';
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
  // Photos come in without being opened. The library wants their small pictures anyway.
  const damaged = await damagedPhotos(added);
  for (const { id } of damaged) removeItem(project, id);
  const unread = [...failed.map(({ path }) => path), ...damaged.map(({ media }) => media!.path)];
  if (unread.length) {
    simpleStore.toast('error', t('{n, plural, one {# file could not be read} other {# files could not be read}}: {names}', {
      n: unread.length, names: unread.map(baseName).join(', '),
    }));
  }
  return {
    project,
    // Some sounds end as films do, such as spoken messages.
    media: added.filter((item) => !isSoundOnly(item) && !damaged.includes(item)),
    music: added.find(({ media }) => media?.path === musicPath),
  };
}
