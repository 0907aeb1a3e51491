import { t } from '../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { copyPhoto } from '../../bridge/mediaJob';
import type { SourceFrameCache } from '../../media/frames/sourceFrameCache';
import { usedItemIds } from '../../model/housekeeping/usedItems';
import { isForeignPhoto, kindOf } from '../../model/media/media';
import type { RunningExport } from './runExport';

/** Whether a film or sound that exists can't be read. A missing one is told by the export itself. */
async function isDamaged(path: string, frames: SourceFrameCache): Promise<boolean> {
  if (kindOf(path) === 'photo' || !await frames.urlFor(path).catch(() => null)) return false;
  return frames.reader(path).then(() => false, () => true);
}

/**
 * The project with copies of the photos that can only be seen by one and have none yet. They are the export's to remove.
 * Files that no clip uses are left out where they can't be read.
 */
export async function withReadableOriginals(project: Project, frames: SourceFrameCache, job: RunningExport): Promise<Project> {
  const used = usedItemIds(project, Object.values(project.sequences));
  const items: Record<string, ProjectItem> = { ...project.items };
  const copies = new Map<string, string>();
  for (const item of Object.values(project.items)) {
    const path = item.media?.path;
    if (path === undefined) continue;
    if (!used.has(item.id)) {
      if (await isDamaged(path, frames)) delete items[item.id];
    } else if (isForeignPhoto(path) && !item.proxyPath) {
      const copy = copies.get(path) ?? await readableCopy(path, copies.size, job);
      copies.set(path, copy);
      items[item.id] = { ...item, proxyPath: copy };
    }
  }
  if (copies.size) job.endStage();
  return { ...project, items };
}

async function readableCopy(path: string, number: number, job: RunningExport): Promise<string> {
  job.beginStage(t('preparing {name}', { name: baseName(path) }));
  const folder = await invokeMain<string>('project:proxyDir');
  const { output } = await copyPhoto(path, `${folder}/${job.id}-${number}.movri-original.jpg`, job.reportShare, job.isCancelled);
  job.removeLater(output);
  return output;
}
