import { t } from '../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../src/core/model/media';
import type { Project } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { hostErrorMessage } from '../../bridge/host';
import { isStill } from '../../model/media/media';
import { openProjectFiles } from '../../render/files/projectFiles';
import { loadFonts } from '../../render/overlay/fonts';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import { withOriginals } from './editingCopies';

async function checkFile({ path }: MediaInfo, frames: SourceFrameCache): Promise<void> {
  await frames.reader(path).catch((error: unknown) => {
    throw new Error(t("{file} can't be opened: {reason}", { file: baseName(path), reason: hostErrorMessage(error) }));
  });
}

/**
 * Opens all that a project draws with, before its first frame: films, fonts, colour tables, background mattes. Answers
 * the project {@link withOriginals}. Fails with the name of a file that can't be opened.
 */
export async function prepareProject(project: Project, frames: SourceFrameCache): Promise<Project> {
  const films = Object.values(project.items).flatMap((item) => (item.media?.video && !isStill(item) ? [item.media] : []));
  const [[missing]] = await Promise.all([openProjectFiles(project, frames.urlFor), loadFonts(), ...films.map((film) => checkFile(film, frames))]);
  if (missing !== undefined) throw new Error(t("{file} can't be read. An effect of this film needs it.", { file: baseName(missing) }));
  return withOriginals(project);
}
