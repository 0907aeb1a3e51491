import { t } from '../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { canDecodeAll } from '../../model/media/media';
import { openProjectFiles } from '../../render/files/projectFiles';
import { loadFonts } from '../../render/overlay/fonts';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import { isStill } from '../frames/stillPicture';

const reasonOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

async function isDecodable(media: MediaInfo, frames: SourceFrameCache): Promise<boolean> {
  try {
    return canDecodeAll(media, (await frames.reader(media.path)).facts);
  } catch (error) {
    throw new Error(t("{file} can't be opened: {reason}", { file: baseName(media.path), reason: reasonOf(error) }));
  }
}

/**
 * The project without editing copies wherever the window can decode the original. Fails with the name of an original that
 * can't be opened.
 */
export async function withOriginals(project: Project, frames: SourceFrameCache): Promise<Project> {
  const items: Record<string, ProjectItem> = { ...project.items };
  for (const [id, { proxyPath, ...original }] of Object.entries(project.items)) {
    const { media } = original;
    if (proxyPath !== undefined && media && !isStill(media.path) && await isDecodable(media, frames)) items[id] = original;
  }
  return { ...project, items };
}

/**
 * Opens all that a project draws with, before its first frame: films, fonts, colour tables, background mattes. Answers
 * the project {@link withOriginals}. Fails with the name of a file that can't be opened.
 */
export async function prepareProject(project: Project, frames: SourceFrameCache): Promise<Project> {
  const exported = await withOriginals(project, frames);
  for (const { media } of Object.values(project.items)) {
    if (media?.video && !isStill(media.path)) await isDecodable(media, frames);
  }
  await loadFonts();
  const [missing] = await openProjectFiles(project, frames.urlFor);
  if (missing !== undefined) throw new Error(t("{file} can't be read. An effect of this film needs it.", { file: baseName(missing) }));
  return exported;
}
