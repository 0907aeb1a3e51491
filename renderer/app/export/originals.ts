import { t } from '../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { copyPhoto } from '../../bridge/mediaJob';
import { withOnlyShown } from '../../model/housekeeping/usedItems';
import { isForeignPhoto } from '../../model/media/media';
import { seqOf } from '../../model/simple/lanes';
import type { RunningExport } from './runExport';

/**
 * The project with all that the film shows, and copies of the photos that can only be seen by one and have none yet. They are the
 * export's to remove. Of the rest, files may be damaged or missing.
 */
export async function withReadableOriginals(project: Project, job: RunningExport): Promise<Project> {
  const shown = withOnlyShown(project, seqOf(project));
  const items: Record<string, ProjectItem> = { ...shown.items };
  const copies = new Map<string, string>();
  for (const item of Object.values(shown.items)) {
    const path = item.media?.path;
    if (path === undefined || !isForeignPhoto(path) || item.proxyPath) continue;
    const copy = copies.get(path) ?? await readableCopy(path, copies.size, job);
    copies.set(path, copy);
    items[item.id] = { ...item, proxyPath: copy };
  }
  if (copies.size) job.endStage();
  return { ...shown, items };
}

async function readableCopy(path: string, number: number, job: RunningExport): Promise<string> {
  job.beginStage(t('preparing {name}', { name: baseName(path) }));
  const folder = await invokeMain<string>('project:proxyDir');
  const { output } = await copyPhoto(path, `${folder}/${job.id}-${number}.movri-original.jpg`, job.reportShare, job.isCancelled);
  job.removeLater(output);
  return output;
}
