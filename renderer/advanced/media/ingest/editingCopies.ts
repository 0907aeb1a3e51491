import { faultIn } from '../../../bridge/faults';
import { invokeMain } from '../../../bridge/invoke';
import { lettingGoOfCopies } from '../../../media/reading/lostCopies';
import { isForeignPhoto } from '../../../model/media/media';
import { projectCheckpoint, touchProject } from '../../core/store/edits';
import { getState, subscribe } from '../../core/store/store';
import { setProxy } from './itemFiles';
import { copyForeignPhoto } from './readMediaFile';

/** The program's own, which it can make again. Proxies that somebody attached may be on a disk that comes back. */
const OWN_COPY = /\.movri-proxy\b/;

/** Lets originals be seen again whose copies are gone, as after a move to another computer. False when all were there. */
async function forgetLostCopies(): Promise<boolean> {
  const { session } = projectCheckpoint();
  const { project } = getState();
  const copies = new Set(Object.values(project.items).flatMap(({ proxyPath }) => (proxyPath && OWN_COPY.test(proxyPath) ? proxyPath : [])));
  if (copies.size === 0) return false;
  const letGo = await lettingGoOfCopies(project, new Set(await invokeMain<string[]>('media:missing', [...copies])));
  if (!letGo || projectCheckpoint().session !== session) return false;
  touchProject(letGo);
  return true;
}

/** Gives the photos that only a copy can show the copies that they lack. One that can't be read stays dark, as its monitor tells. */
async function copyPhotos(): Promise<void> {
  const { session } = projectCheckpoint();
  const lacking = Object.values(getState().project.items).flatMap(({ media, proxyPath }) => (media && !proxyPath && isForeignPhoto(media.path) ? media.path : []));
  for (const path of new Set(lacking)) {
    const copy = await copyForeignPhoto(path).catch(() => undefined);
    if (projectCheckpoint().session !== session) return;
    if (copy === undefined) continue;
    touchProject(({ items }) => {
      for (const item of Object.values(items)) if (item.media?.path === path && !item.proxyPath) setProxy(item, copy);
    });
  }
}

/**
 * Looks after the copies that items play from: as soon as a film is opened, which may come from another computer or with photos
 * that nobody has prepared yet, and when the window comes forward.
 */
export function followCopies(): void {
  let followed = -1;
  subscribe(() => {
    const { session } = projectCheckpoint();
    if (session === followed) return;
    followed = session;
    forgetLostCopies().then(copyPhotos).catch(faultIn('copyPhotos'));
  });
  window.addEventListener('focus', () => {
    forgetLostCopies().then((forgot) => (forgot ? copyPhotos() : undefined)).catch(faultIn('forgetLostCopies'));
  });
}
