import { t } from '../../../packages/app-core/i18n/translator';
import { deepCopy } from '../../../src/core/model/copy';
import type { Project } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain, listenMain } from '../../bridge/invoke';
import { canPlay } from '../../media/reading/lostCopies';
import { withOtherFiles } from '../../model/housekeeping/namedFiles';
import { isForeignPhoto } from '../../model/media/media';
import { underWay } from '../../model/saving/underWay';
import { otherFilesOf } from '../../render/files/projectFiles';
import { simpleStore } from '../store/simpleStore';

export interface CollectProgress {
  done: number;
  total: number;
}

/** The project with the copies of its files. What was made for editing stays behind, but for copies by which alone a photo can be shown. */
async function besideCopies(project: Project, copies: ReadonlyMap<string, string>): Promise<Project> {
  const copy = deepCopy(project);
  await Promise.all(Object.values(copy.items).map(async (item) => {
    const { media, proxyPath } = item;
    delete item.absentProxy;
    if (!media || !proxyPath || !copies.has(media.path) || isForeignPhoto(media.path)) return;
    delete item.proxyPath;
    media.decodable = await canPlay(media);
  }));
  return withOtherFiles(copy, copies);
}

/** Whoever carries the folder away, or tidies up after it, has to know what isn't in it. */
function tellCollected(n: number, folder: string, lost: readonly string[]): void {
  const collected = t('{n, plural, one {Collected # file} other {Collected # files}} and the project into {folder}.', { n, folder });
  if (lost.length === 0) simpleStore.toast('info', collected);
  else {
    simpleStore.toast('error', `${collected} ${t('{n, plural, one {# file could not be read} other {# files could not be read}}: {names}', {
      n: lost.length, names: lost.map(baseName).join(', '),
    })}`);
  }
}

/** Copies the project with all its media into a folder. The open project stays where it is. */
export async function collectProject(report: (progress: CollectProgress | null) => void): Promise<void> {
  simpleStore.applyPendingEdits();
  let stop = () => {};
  try {
    const folder = await invokeMain<string | null>('dialog:folder', null);
    const { project } = simpleStore.get();
    if (!folder || !project) return;
    const files = [...new Set([...Object.values(project.items).flatMap((item) => item.media?.path ?? []), ...otherFilesOf(project)])];
    stop = listenMain<CollectProgress>('progress:collect', report);
    report({ done: 0, total: files.length });
    const { copies, path } = await underWay('copy', async () => {
      const collected = new Map(Object.entries(await invokeMain<Record<string, string>>('project:collect', { folder, files })));
      return { copies: collected, path: await simpleStore.saveBeside(await besideCopies(project, collected), folder) };
    });
    tellCollected(copies.size, folder, files.filter((file) => !copies.has(file)));
    // Without a file manager the files are there all the same.
    void invokeMain('shell:show', path).catch(() => undefined);
  } catch (error) {
    simpleStore.toast('error', t('The project could not be collected: {reason}', { reason: hostErrorMessage(error) }));
  } finally {
    stop();
    report(null);
  }
}
