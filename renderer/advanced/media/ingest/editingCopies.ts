import { faultIn } from '../../../bridge/faults';
import { invokeMain } from '../../../bridge/invoke';
import { copiesOf, followingCopies, setProxy } from '../../../media/reading/lostCopies';
import { readyCopies, takeReadyCopies } from '../../../media/reading/readyCopies';
import { isForeignPhoto } from '../../../model/media/media';
import { projectCheckpoint, touchProject } from '../../core/store/edits';
import { getState, subscribe } from '../../core/store/store';
import { copyForeignPhoto } from '../../../media/reading/readMediaFile';

/** Lets originals be seen whose copies are gone, as after a move to another computer, until those are back. False when nothing changed. */
async function followLostCopies(): Promise<boolean> {
  const { session } = projectCheckpoint();
  const { project } = getState();
  const copied = Object.values(project.items).filter((item) => copiesOf(item).length > 0);
  if (copied.length === 0) return false;
  const files = new Set(copied.flatMap((item) => [...copiesOf(item), item.media?.path ?? []].flat()));
  const follow = await followingCopies(project, new Set(await invokeMain<string[]>('media:missing', [...files])));
  if (!follow || projectCheckpoint().session !== session) return false;
  touchProject(follow);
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

/** Takes what the simple editor began to prepare, as soon as it is ready. */
const takeCopies = (): void => takeReadyCopies(getState().project, touchProject);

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
    followLostCopies().then(takeCopies).then(copyPhotos).catch(faultIn('copyPhotos'));
  });
  readyCopies.subscribe(takeCopies);
  window.addEventListener('focus', () => {
    followLostCopies().then((changed) => (changed ? copyPhotos() : undefined)).catch(faultIn('followLostCopies'));
  });
}
