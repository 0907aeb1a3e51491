import { LARGEST_LOOK_FILE } from '../../../src/core/color/lookFile';
import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { measuringPhotos } from '../../media/reading/photoSizes';
import { followingFiles } from '../../media/reading/replacedFiles';
import { lutFile, registerLutFile } from '../../render/files/lutFiles';
import { otherFilesOf } from '../../render/files/projectFiles';
import { host } from '../core/host/hostAdapter';
import { projectCheckpoint, touchProject } from '../core/store/edits';
import { getState, subscribe } from '../core/store/store';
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
  if (follow && projectCheckpoint().session === session) touchProject(follow);
  lookAtFilesAgain();
  await forgetAllOutdated();
}

/**
 * Looks at the files of each project that is opened, and whenever the window comes forward, until the answer is called. Also when
 * somebody leaves it for another program: only what was seen before that can be told to have changed.
 */
export function followChangedFiles(): () => void {
  const look = () => void followFiles().catch(faultIn('Looking for changed files'));
  let session: unknown;
  const follow = () => {
    if (projectCheckpoint().session === session) return;
    ({ session } = projectCheckpoint());
    look();
  };
  follow();
  const end = subscribe(follow);
  const events = ['focus', 'blur'];
  for (const event of events) window.addEventListener(event, look);
  return () => {
    end();
    for (const event of events) window.removeEventListener(event, look);
  };
}
