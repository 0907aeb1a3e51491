import type { MediaInfo } from '../../../src/core/model/media';
import { mediaReaderFor } from '../../media/reading/mediaReaders';
import { canDecodeAll, isForeignPhoto, kindOf } from '../../model/media/media';
import { applyEdit } from '../../model/store/edit';
import { simpleStore } from '../store/simpleStore';

/** Whether a file plays smoothly without a copy made for editing. */
export const canPlay = async (media: MediaInfo): Promise<boolean> => (kindOf(media.path) === 'photo'
  ? !isForeignPhoto(media.path)
  : mediaReaderFor(media.path).then(({ facts }) => canDecodeAll(media, facts), () => false));

/**
 * Forgets the open project's editing copies that are gone, as after a move to another computer: originals are shown
 * again, or offered to be prepared. Nobody edited anything, so there is no step to undo.
 */
export async function forgetLostCopies(absent: ReadonlySet<string>): Promise<void> {
  const { opening } = simpleStore;
  const lost = Object.values(simpleStore.get().project?.items ?? {}).filter(({ proxyPath }) => proxyPath && absent.has(proxyPath));
  if (lost.length === 0) return;
  const playable = new Map(await Promise.all(lost.map(async ({ id, media }) => [id, media !== undefined && await canPlay(media)] as const)));
  const { project } = simpleStore.get();
  if (!project || simpleStore.opening !== opening) return;
  simpleStore.set({
    project: applyEdit(project, ({ items }) => {
      for (const [id, decodable] of playable) {
        const item = items[id];
        if (!item?.proxyPath || !absent.has(item.proxyPath)) continue;
        delete item.proxyPath;
        if (item.media) item.media.decodable = decodable;
      }
    }),
  });
}
