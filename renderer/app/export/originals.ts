import { t } from '../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import type { SourceFrameCache } from '../../media/frames/sourceFrameCache';
import { isStill } from '../../media/frames/stillPicture';
import { usedItemIds } from '../../model/housekeeping/usedItems';
import { canDecodeAll, isForeignPhoto } from '../../model/media/media';
import { runMediaJob } from './mediaJob';
import type { RunningExport } from './runExport';

/** Hardly any loss; editing copies are made with 34. */
const QUALITY = 18;
const ALL_LINES = 8640;

/** Whether the window can't decode a file that exists. A missing one is told by the export itself. */
async function isForeign(media: MediaInfo, frames: SourceFrameCache): Promise<boolean> {
  const { path } = media;
  if (isStill(path)) return isForeignPhoto(path);
  if (!await frames.urlFor(path).catch(() => null)) return false;
  return frames.reader(path).then(({ facts }) => !canDecodeAll(media, facts), () => true);
}

/**
 * Makes full-size copies of the film's originals that the window can't decode, and answers the project with those in
 * their place: editing copies are too small for a film. Files that no clip uses are left out where they can't be read.
 * The copies are the export's to remove.
 */
export async function withReadableOriginals(
  project: Project, frames: SourceFrameCache, job: RunningExport, kind: 'film' | 'sound',
): Promise<Project> {
  const used = usedItemIds(project, Object.values(project.sequences));
  const items: Record<string, ProjectItem> = { ...project.items };
  const copies = new Map<string, string>();
  for (const item of Object.values(project.items)) {
    const { media } = item;
    if (!media || (kind === 'sound' && !media.audio.length)) continue;
    if (!copies.has(media.path) && !await isForeign(media, frames)) continue;
    if (!used.has(item.id)) {
      delete items[item.id];
      continue;
    }
    const copy = copies.get(media.path) ?? await readableCopy(media.path, copies.size, job, kind);
    copies.set(media.path, copy);
    const { proxyPath: _, ...rest } = item;
    items[item.id] = { ...rest, media: { ...media, path: copy } };
  }
  if (copies.size) job.endStage();
  return copies.size || Object.keys(items).length < Object.keys(project.items).length ? { ...project, items } : project;
}

async function readableCopy(path: string, number: number, job: RunningExport, kind: 'film' | 'sound'): Promise<string> {
  job.beginStage(t('preparing {name}', { name: baseName(path) }));
  const folder = await invokeMain<string>('project:proxyDir');
  const { output } = await runMediaJob({
    input: path,
    output: `${folder}/${job.id}-${number}.movri-original.webm`,
    video: kind === 'film' ? { encoder: 'libvpx-vp9', quality: QUALITY, maxHeight: ALL_LINES } : { mode: 'none' },
    audio: { encoder: 'libopus', bitrateKbps: 256 },
  }, job.reportShare, job.isCancelled);
  job.removeLater(output);
  return output;
}
