import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { projectCheckpoint } from '../core/store/edits';
import { getState, subscribe } from '../core/store/store';
import { forgetAllOutdated } from './export/previews/renderPreviews';
import { clearMediaCaches } from './files';
import { lookAtFilesAgain } from './playback/players';

/** Reads files anew that were written anew since this last looked, as by somebody who worked on a shot in another program. */
async function followFiles(): Promise<void> {
  const { session } = projectCheckpoint();
  const files = Object.values(getState().project.items).flatMap(({ media, proxyPath }) => [media?.path ?? [], proxyPath ?? []].flat());
  const changed = files.length > 0 ? await invokeMain<string[]>('media:changed', [...new Set(files)]) : [];
  if (changed.length === 0 || projectCheckpoint().session !== session) return;
  await clearMediaCaches();
  lookAtFilesAgain();
  await forgetAllOutdated();
}

/** Looks at the files of each project that is opened, and whenever the window comes forward, until the answer is called. */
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
  window.addEventListener('focus', look);
  return () => {
    end();
    window.removeEventListener('focus', look);
  };
}
