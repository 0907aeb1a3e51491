import { t } from '../../../packages/app-core/i18n/translator';
import { deepCopy } from '../../../src/core/model/copy';
import { faultIn } from '../../bridge/faults';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain, listenMain } from '../../bridge/invoke';
import { simpleStore } from '../store/simpleStore';

export interface CollectProgress {
  done: number;
  total: number;
}

/** Copies the project with all its media into a folder. The open project stays where it is. */
export async function collectProject(report: (progress: CollectProgress | null) => void): Promise<void> {
  simpleStore.applyPendingEdits();
  let stop = () => {};
  try {
    const folder = await invokeMain<string | null>('dialog:folder', null);
    const { project } = simpleStore.get();
    if (!folder || !project) return;
    const files = [...new Set(Object.values(project.items).flatMap((item) => item.media?.path ?? []))];
    stop = listenMain<CollectProgress>('progress:collect', report);
    report({ done: 0, total: files.length });
    const copies = await invokeMain<Record<string, string>>('project:collect', { folder, files });
    const copy = deepCopy(project);
    for (const item of Object.values(copy.items)) {
      const moved = item.media && copies[item.media.path];
      if (!moved) continue;
      item.media!.path = moved;
      delete item.proxyPath;
    }
    const path = await simpleStore.saveBeside(copy, folder);
    simpleStore.toast('info', t('Collected {n} files and the project into {folder}.', { n: Object.keys(copies).length, folder }));
    // Without a file manager the files are there all the same.
    void invokeMain('shell:show', path).catch(faultIn('shell:show'));
  } catch (error) {
    simpleStore.toast('error', t('The project could not be collected: {reason}', { reason: hostErrorMessage(error) }));
  } finally {
    stop();
    report(null);
  }
}
