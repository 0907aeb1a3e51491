import type { Project, ProjectItem } from '../../../src/core/model/project';
import { invokeMain } from '../../bridge/invoke';
import { beginLater, forgetPictures, setItemMedia } from '../../model/housekeeping/setItemMedia';
import { framesOf, isStill } from '../../model/media/media';
import { framesLater, mayHoldFootage } from '../../model/placing/sameFootage';
import { usualLabel } from '../../model/timeline/items';
import { forReading } from '../../model/timeline/reading';
import { setProxy } from './lostCopies';
import type { MediaFile } from './readMediaFile';
import { readMediaFiles } from './readMediaFile';

/** Gives an item another file that was just read. Its clips begin at the same frames of that, and its proxy stays with the same footage. */
export function replaceFile(project: Project, itemId: string, { media, proxyPath }: MediaFile): void {
  const item = project.items[itemId];
  if (!item) return;
  const before = item.media?.fingerprint;
  const isOther = before !== undefined && before !== media.fingerprint;
  setItemMedia(project, itemId, { ...media });
  if (item.kind === 'offline') item.kind = 'media';
  const proxy = proxyPath ?? (isOther ? undefined : item.proxyPath);
  if (proxy) setProxy(item, proxy);
  else delete item.proxyPath;
  if (isOther) delete item.absentProxy;
}

/**
 * Takes what was measured on pictures that are gone since `before`, where a person has chosen other footage. A graded or trimmed copy
 * still has them. Nothing tells that of a photo, whose background is removed again in a moment.
 */
export function forgetOldPictures(project: Project, before: Project): void {
  for (const { id, media } of Object.values(forReading(project.items))) {
    const item = before.items[id];
    if (!media?.fingerprint || !item?.media?.fingerprint || media.fingerprint === item.media.fingerprint) continue;
    const mayBeSame = !isStill(item) && (framesOf(media) === framesOf(item.media) || mayHoldFootage(before, item, media));
    if (!mayBeSame) forgetPictures(project, id);
  }
}

/**
 * Like {@link replaceFile}, for a file that holds what the item showed before: its clips show the same pictures, wherever in the file they lie by
 * timecode. False for an item that is gone.
 */
export function linkFile(project: Project, itemId: string, file: MediaFile): boolean {
  const item = project.items[itemId];
  if (!item) return false;
  const frames = framesLater(project, itemId, file.media);
  const hasUsualLabel = item.label === usualLabel(project.settings, item);
  replaceFile(project, itemId, file);
  if (frames !== 0) beginLater(project, itemId, frames);
  // Only now it may be known whether the file has pictures.
  if (hasUsualLabel) item.label = usualLabel(project.settings, item);
  return true;
}

/**
 * How items get files that were found, by the paths where those were, unless they are the very files that the project knows: items
 * may have come in without theirs, as with a timeline from elsewhere, or find trimmed copies.
 */
export async function linkingFound(items: readonly ProjectItem[], found: ReadonlyMap<string, string>): Promise<(draft: Project) => void> {
  const places = items.flatMap((item) => {
    const path = found.get(item.media?.path ?? '');
    return path === undefined ? [] : [{ item, path }];
  });
  const fingerprints = await invokeMain<(string | null)[]>('media:fingerprint', places.map(({ path }) => path));
  const unknown = places.filter(({ item }, i) => item.offline || item.media?.fingerprint !== fingerprints[i]);
  const files = await readMediaFiles([...new Set(unknown.map(({ path }) => path))]);
  return (draft) => {
    for (const { item: { id }, path } of unknown) {
      const file = files.get(path);
      if (file) linkFile(draft, id, file);
    }
  };
}

/**
 * How a project follows files in whose places others were put, as by somebody who exported a shot anew: by the old one's shape the
 * new picture would be squeezed, and an old copy would play in its place. `changed` files that were written anew may be as large as
 * they were. Nothing when there are none. What can't be read yet, as while it is written, stays as it was.
 */
export async function followingFiles({ items }: Project, changed: readonly string[]): Promise<((draft: Project) => void) | undefined> {
  const known = Object.values(items).flatMap(({ media, offline, proxyPath }) => (
    media?.fingerprint && !offline ? [[media.path, media.fingerprint, proxyPath !== undefined] as const] : []));
  const replaced = known.length > 0 ? await invokeMain<string[]>('media:replaced', known) : [];
  const rewritten = known.flatMap(([path]) => (changed.includes(path) ? path : []));
  const files = await readMediaFiles([...new Set([...replaced, ...rewritten])]);
  if (![...files.values()].some((file) => file?.media.fingerprint)) return undefined;
  return (draft) => {
    for (const { id, media, offline } of Object.values(draft.items)) {
      const file = media?.fingerprint && !offline ? files.get(media.path) : undefined;
      if (file?.media.fingerprint && file.media.fingerprint !== media!.fingerprint) linkFile(draft, id, file);
    }
  };
}
