import type { MediaInfo } from '../../../src/core/model/media';
import type { Project } from '../../../src/core/model/project';
import { canDecodeAll, isForeignPhoto, kindOf } from '../../model/media/media';
import { mediaReaderFor } from './mediaReaders';

/** Whether a file plays smoothly without a copy made for editing. */
export const canPlay = async (media: MediaInfo): Promise<boolean> => (kindOf(media.path) === 'photo'
  ? !isForeignPhoto(media.path)
  : mediaReaderFor(media.path).then(({ facts }) => canDecodeAll(media, facts), () => false));

/** How a project lets go of editing copies that are absent, so that originals are seen in their place; nothing when it has none of these. */
export async function lettingGoOfCopies({ items }: Project, absent: ReadonlySet<string>): Promise<((draft: Project) => void) | undefined> {
  const lost = Object.values(items).filter(({ proxyPath }) => proxyPath && absent.has(proxyPath));
  if (lost.length === 0) return undefined;
  const playable = await Promise.all(lost.map(async ({ id, media }) => [id, media !== undefined && await canPlay(media)] as const));
  return (draft) => {
    for (const [id, decodable] of playable) {
      const item = draft.items[id];
      if (!item?.proxyPath || !absent.has(item.proxyPath)) continue;
      delete item.proxyPath;
      if (item.media) item.media.decodable = decodable;
    }
  };
}
