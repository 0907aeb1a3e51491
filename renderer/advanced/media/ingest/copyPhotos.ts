import { faultIn } from '../../../bridge/faults';
import { isForeignPhoto } from '../../../model/media/media';
import { projectCheckpoint, touchProject } from '../../core/store/edits';
import { getState, subscribe } from '../../core/store/store';
import { setProxy } from './itemFiles';
import { copyForeignPhoto } from './readMediaFile';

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

/** Films of the simple editor come with photos that nobody has prepared yet: here they are as soon as one is opened. */
export function followPhotos(): void {
  let followed = -1;
  subscribe(() => {
    const { session } = projectCheckpoint();
    if (session === followed) return;
    followed = session;
    copyPhotos().catch(faultIn('copyPhotos'));
  });
}
