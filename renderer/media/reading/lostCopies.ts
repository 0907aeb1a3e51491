import type { MediaInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { canDecodeAll, isForeignPhoto, kindOf } from '../../model/media/media';
import { mediaReaderFor } from './mediaReaders';

/** Whether a file plays smoothly without a copy made for editing. */
export const canPlay = async (media: MediaInfo): Promise<boolean> => (kindOf(media.path) === 'photo'
  ? !isForeignPhoto(media.path)
  : mediaReaderFor(media.path).then(({ facts }) => canDecodeAll(media, facts), () => false));

/** Lets a copy play in the place of an item's file, which the window then needn't decode. A new one has its sound. */
export function setProxy(item: ProjectItem, proxyPath: string): void {
  if (item.absentProxy !== proxyPath) delete item.hasSilentProxy;
  item.proxyPath = proxyPath;
  delete item.absentProxy;
  if (item.media) item.media.decodable = true;
}

/** The program's own copies, which it can make again. Proxies that somebody attached may be on a disk that comes back. */
const OWN_COPY = /\.movri-proxy\b/;

/** The files that play in the place of an item's own, or will again. */
export const copiesOf = ({ proxyPath, absentProxy }: ProjectItem): string[] => [proxyPath ?? [], absentProxy ?? []].flat();

/**
 * How a project lets go of copies that are absent, so that originals are seen in their place, and takes back attached proxies that
 * are there again; nothing when it has none of these. `absent` has to cover the copies of all items, and the files that
 * these were made from. Where both are away, the copy is kept: they come back with their disk.
 */
export async function followingCopies({ items }: Project, absent: ReadonlySet<string>): Promise<((draft: Project) => void) | undefined> {
  const lost = Object.values(items).filter(({ proxyPath, media }) => proxyPath && absent.has(proxyPath) && !absent.has(media?.path ?? ''));
  const back = Object.values(items).flatMap(({ id, absentProxy }) => (absentProxy && !absent.has(absentProxy) ? { id, absentProxy } : []));
  if (lost.length + back.length === 0) return undefined;
  const playable = await Promise.all(lost.map(async ({ id, media }) => [id, media !== undefined && await canPlay(media)] as const));
  return (draft) => {
    for (const [id, decodable] of playable) {
      const item = draft.items[id];
      if (!item?.proxyPath || !absent.has(item.proxyPath)) continue;
      if (!OWN_COPY.test(item.proxyPath)) item.absentProxy = item.proxyPath;
      delete item.proxyPath;
      if (item.media) item.media.decodable = decodable;
    }
    for (const { id, absentProxy } of back) {
      const item = draft.items[id];
      if (item?.absentProxy === absentProxy) setProxy(item, absentProxy);
    }
  };
}
