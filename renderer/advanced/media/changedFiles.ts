import { LARGEST_LOOK_FILE } from '../../../src/core/color/lookFile';
import type { MediaInfo } from '../../../src/core/model/media';
import type { ProjectItem } from '../../../src/core/model/project';
import { isSameRatio, isSameRounded } from '../../../src/core/time/rational';
import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { lossesByNames } from '../../media/reading/lossesByFiles';
import { measuringPhotos } from '../../media/reading/photoSizes';
import { FILES_AT_ONCE } from '../../media/reading/readMediaFile';
import { followingFiles } from '../../media/reading/replacedFiles';
import { lutFile, registerLutFile } from '../../render/files/lutFiles';
import { otherFilesOf } from '../../render/files/projectFiles';
import { host } from '../core/host/hostAdapter';
import { onNextProject, projectCheckpoint, touchProject } from '../core/store/edits';
import { toast } from '../core/store/notices';
import { getState } from '../core/store/store';
import { forgetAllOutdated } from './export/previews/renderPreviews';
import { clearMediaCaches } from './files';
import { lookAtFilesAgain } from './playback/players';

/** Reads a colour table anew. One that can't be read, as while it is written, stays as it was. */
async function readTable(path: string): Promise<void> {
  try {
    await registerLutFile(path, new Blob([await host.media.readFile(path, LARGEST_LOOK_FILE)]));
  } catch {
    // Whoever chooses it in the grade is told why.
  }
}

/** Lets the project know the sizes of photos on which masks lie. */
export async function measurePhotos(): Promise<void> {
  const { session } = projectCheckpoint();
  const measure = await measuringPhotos(getState().project);
  if (measure && projectCheckpoint().session === session) touchProject(measure);
}

/** Whether the simple editor alone has looked at an item's file: it notes no date. */
const isHalfRead = ({ media, offline }: ProjectItem): boolean => Boolean(media?.fingerprint && media.createdAt === undefined && !media.still && !offline);

/** Takes over what the simple editor doesn't read: it notes the first timecode, a rounded rate, and a whole, opaque picture. */
function completeFacts(media: MediaInfo, { startTimecode, createdAt, video }: MediaInfo): void {
  Object.assign(media, { startTimecode, createdAt });
  if (!media.video || !video) return;
  const { fieldOrder, hasAlpha, frameRate } = video;
  const isRounded = isSameRounded(media.video.frameRate, frameRate) && !isSameRatio(media.video.frameRate, frameRate);
  Object.assign(media.video, { fieldOrder, hasAlpha, ...isRounded && { frameRate } });
}

/** Reads what the simple editor didn't of the files that it brought in. What can't be read stays as it was. */
async function readFacts(): Promise<void> {
  const { session } = projectCheckpoint();
  const paths = [...new Set(Object.values(getState().project.items).flatMap((item) => (isHalfRead(item) ? item.media!.path : [])))];
  const found = new Map<string, MediaInfo>();
  for (let i = 0; i < paths.length && projectCheckpoint().session === session; i += FILES_AT_ONCE) {
    await Promise.all(paths.slice(i, i + FILES_AT_ONCE).map((path) => host.media.probe(path).then((media) => found.set(path, media), () => undefined)));
  }
  if (found.size === 0 || projectCheckpoint().session !== session) return;
  touchProject(({ items }) => {
    for (const item of Object.values(items)) {
      const file = isHalfRead(item) && found.get(item.media!.path);
      if (file) completeFacts(item.media!, file);
    }
  });
}

/** Reads files anew that were written anew since this last looked, as by somebody who worked on a shot in another program. */
async function followFiles(): Promise<void> {
  await measurePhotos();
  const { session } = projectCheckpoint();
  const { project } = getState();
  const media = Object.values(project.items).flatMap((item) => [item.media?.path ?? [], item.proxyPath ?? []].flat());
  const files = [...media, ...otherFilesOf(project)];
  const changed = files.length > 0 ? await invokeMain<string[]>('media:changed', [...new Set(files)]) : [];
  const follow = await followingFiles(project, changed);
  if (changed.length === 0 && !follow) return;
  // That is told only once: also when another project was opened meanwhile.
  for (const path of changed.filter(lutFile)) await readTable(path);
  await clearMediaCaches();
  if (follow && projectCheckpoint().session === session) {
    const { project: before } = getState();
    touchProject(follow);
    for (const loss of lossesByNames(before, getState().project)) toast('warning', loss);
  }
  lookAtFilesAgain();
  await forgetAllOutdated();
}

/**
 * Looks at the files of each project that is opened, and whenever the window comes forward, until the answer is called. Also when
 * somebody leaves it for another program: only what was seen before that can be told to have changed.
 */
export function followChangedFiles(): () => void {
  const look = () => void followFiles().catch(faultIn('Looking for changed files'));
  const lookAtAll = () => {
    look();
    void readFacts().catch(faultIn('Reading what the simple editor leaves out'));
  };
  lookAtAll();
  const end = onNextProject(lookAtAll);
  const events = ['focus', 'blur'];
  for (const event of events) window.addEventListener(event, look);
  return () => {
    end();
    for (const event of events) window.removeEventListener(event, look);
  };
}
