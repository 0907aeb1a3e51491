import { t } from '../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { openProjectFiles } from '../../render/files/projectFiles';
import { loadFonts } from '../../render/overlay/fonts';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import { isStill } from '../frames/stillPicture';

const reasonOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** The item as it is exported: from its original file wherever the window can decode that. */
async function exportedItem(item: ProjectItem, frames: SourceFrameCache): Promise<ProjectItem> {
  const { media, proxyPath } = item;
  if (!media?.video || isStill(media.path)) return item;
  try {
    const { facts } = await frames.reader(media.path);
    if (proxyPath === undefined || !facts.decodable) return item;
  } catch (error) {
    throw new Error(t("{file} can't be opened: {reason}", { file: baseName(media.path), reason: reasonOf(error) }));
  }
  const { proxyPath: _, ...original } = item;
  return original;
}

/**
 * Opens all that a project draws with, before its first frame: films, fonts, colour tables, background mattes. Answers
 * the project without editing copies where the original can be used. Fails with the name of a file that can't be opened.
 */
export async function prepareProject(project: Project, frames: SourceFrameCache): Promise<Project> {
  const items: Project['items'] = {};
  for (const [id, item] of Object.entries(project.items)) items[id] = await exportedItem(item, frames);
  await loadFonts();
  const [missing] = await openProjectFiles(project, frames.urlFor);
  if (missing !== undefined) throw new Error(t("{file} can't be read. An effect of this film needs it.", { file: baseName(missing) }));
  return { ...project, items };
}
