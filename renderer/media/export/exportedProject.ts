import { t } from '../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { isForeignPhoto, isStill } from '../../model/media/media';
import { openProjectFiles } from '../../render/files/projectFiles';
import { loadFonts } from '../../render/overlay/fonts';
import type { SourceFrameCache } from '../frames/sourceFrameCache';

const reasonOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

async function checkFile({ path }: MediaInfo, frames: SourceFrameCache): Promise<void> {
  await frames.reader(path).catch((error: unknown) => {
    throw new Error(t("{file} can't be opened: {reason}", { file: baseName(path), reason: reasonOf(error) }));
  });
}

/** The project without editing copies, but for photos that can only be seen by theirs. */
export function withOriginals(project: Project): Project {
  const items: Record<string, ProjectItem> = { ...project.items };
  for (const [id, { proxyPath, ...original }] of Object.entries(project.items)) {
    if (proxyPath !== undefined && original.media && !isForeignPhoto(original.media.path)) items[id] = original;
  }
  return { ...project, items };
}

/** The project with its editing copies as if they were the originals, which then needn't be there. */
export function withCopies(project: Project): Project {
  const items = Object.entries(project.items).map(([id, item]) => {
    const { proxyPath, media, ...rest } = item;
    return [id, proxyPath !== undefined && media ? { ...rest, media: { ...media, path: proxyPath } } : item];
  });
  return { ...project, items: Object.fromEntries(items) as Project['items'] };
}

/**
 * Opens all that a project draws with, before its first frame: films, fonts, colour tables, background mattes. Answers
 * the project {@link withOriginals}. Fails with the name of a file that can't be opened.
 */
export async function prepareProject(project: Project, frames: SourceFrameCache): Promise<Project> {
  for (const item of Object.values(project.items)) if (item.media?.video && !isStill(item)) await checkFile(item.media, frames);
  await loadFonts();
  const [missing] = await openProjectFiles(project, frames.urlFor);
  if (missing !== undefined) throw new Error(t("{file} can't be read. An effect of this film needs it.", { file: baseName(missing) }));
  return withOriginals(project);
}
