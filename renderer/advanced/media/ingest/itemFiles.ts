import { t } from '../../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../../src/core/model/media';
import type { Project } from '../../../../src/core/model/project';
import { baseName, folderOf } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { setProxy } from '../../../media/reading/lostCopies';
import { forgetOldPictures, linkFile, linkingFound } from '../../../media/reading/replacedFiles';
import { mayHoldFootage } from '../../../model/placing/sameFootage';
import { withOtherFiles } from '../../../model/housekeeping/namedFiles';
import { isMissing } from '../../../model/housekeeping/offlineItems';
import { kindOf } from '../../../model/media/media';
import { filesBeside, formerPlacesOfSame, picturesBeside } from '../../../model/saving/filesBeside';
import { forReading } from '../../../model/timeline/reading';
import { relinkPictures, titlePictures } from '../../../model/titles/pictures';
import { workOn } from '../../core/commands/laterWork';
import { PICTURE_FILES, pictureLayer } from '../../core/commands/pictureLayer';
import { host } from '../../core/host/hostAdapter';
import { setStatus, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { keepMovedPreviews } from '../export/previews/renderPreviews';
import type { MediaFile } from '../../../media/reading/readMediaFile';
import { readMediaFile, readMediaFiles } from '../../../media/reading/readMediaFile';
import { tellOtherFiles } from './otherFiles';

/** The other items that lost the same file as this one: its subclips and copies. */
function othersOfLostFile(itemId: string): string[] {
  const { project: { items }, lostFiles } = getState();
  const path = items[itemId]?.media?.path;
  const lost = path ? Object.values(items).filter((item) => item.media?.path === path && isMissing(item, lostFiles)).map(({ id }) => id) : [];
  return lost.includes(itemId) ? lost.filter((id) => id !== itemId) : [];
}

function tellReading(paths: number): void {
  if (paths > 0) setStatus(t('Importing {paths} file(s)…', { paths }), true);
}

/** A file's name but for its ending, by which small copies are named after their originals. */
const stemOf = (path: string): string => baseName(path).replace(/\.[^.]*$/, '').toLowerCase();

/**
 * Who finds the original of a small copy means those of the others, too: what else was lost from the copy's folder and lies beside
 * the original, under its name but for the ending.
 */
async function originalsBeside(
  project: Project, itemId: string, original: MediaInfo, found: ReadonlyMap<string, string>,
): Promise<[itemId: string, file: MediaFile][]> {
  const copy = project.items[itemId]?.media;
  if (!copy || copy.fingerprint === original.fingerprint || stemOf(copy.fileName) !== stemOf(original.path)) return [];
  const { lostFiles } = getState();
  const lost = Object.values(project.items).filter((item) => item.media && folderOf(item.media.path) === folderOf(copy.path)
    && stemOf(item.media.fileName) !== stemOf(copy.fileName) && !found.has(item.media.path) && isMissing(item, lostFiles));
  if (lost.length === 0) return [];
  const stems = new Set(lost.map(({ media }) => stemOf(media!.fileName)));
  const entries = await host.media.listDirectory(folderOf(original.path));
  const paths = entries.flatMap(({ path, directory }) => (!directory && path !== original.path && stems.has(stemOf(path)) ? path : []));
  tellReading(paths.length);
  const files = [...(await readMediaFiles(paths)).values()];
  return lost.flatMap((item) => {
    const { fileName, fingerprint } = item.media!;
    const file = files.find((other) => other && stemOf(other.media.path) === stemOf(fileName) && kindOf(other.media.path) === kindOf(fileName)
      // Nothing but its name is sure of what was never seen, as of an imported timeline.
      && (!fingerprint || mayHoldFootage(project, item, other.media)));
    return file ? [[item.id, file]] : [];
  });
}

/** Asks for the file that an item is to play, and reads what it holds. Whatever else was lost and lies beside it is found with it. */
export const relinkItem = (itemId: string): Promise<void> => workOn('relinkItem', async (place) => {
  const value = getState().project.items[itemId]?.name ?? t('media');
  const [path] = await host.dialog.open({ title: t('Locate {value}', { value }), filters: [{ name: t('All Files'), extensions: ['*'] }] });
  if (path === undefined) return;
  let file: MediaFile;
  try {
    file = await readMediaFile(path);
  } catch (error) {
    if (place.isOpen()) toast('error', t('Could not read that file.'), hostErrorMessage(error));
    return;
  }
  const { project: before } = getState();
  const beside = await filesBeside(before, path, before.items[itemId]?.media?.path);
  const others = othersOfLostFile(itemId);
  tellReading(beside.size);
  const linkFound = await linkingFound(Object.values(before.items).filter(({ id }) => id !== itemId), beside);
  const originals = await originalsBeside(before, itemId, file.media, beside);
  setStatus(t('Ready'));
  const { project: unlinked } = getState();
  const link = (project: Project) => {
    if (beside.size > 0) Object.assign(project, withOtherFiles(forReading(project), beside));
    linkFound(project);
    for (const [id, original] of originals) linkFile(project, id, original);
    for (const id of others) linkFile(project, id, file);
    const isLinked = linkFile(project, itemId, file);
    forgetOldPictures(project, unlinked);
    return isLinked;
  };
  let isLinked = false;
  place.mutate(t('Link Media'), (project) => (isLinked = link(project)));
  if (!isLinked) return;
  keepMovedPreviews(formerPlacesOfSame(unlinked, getState().project));
  tellOtherFiles(t('Media relinked.'), unlinked);
});

/** Asks for a picture that titles have lost, and gives it to all of them. Others that lie beside it are found with it. */
export const relinkPicture = (lost: string): Promise<void> => workOn('relinkPicture', async (place) => {
  const { project } = getState();
  const [path] = await host.dialog.open({
    title: t('Locate {value}', { value: baseName(lost) }), filters: [PICTURE_FILES],
  });
  if (path === undefined) return;
  // Fails for a file that holds no picture.
  await pictureLayer(path, { width: 1, height: 1 });
  const found = (await picturesBeside(titlePictures(project), path)).set(lost, path);
  if (place.mutate(t('Link Media'), ({ graphics }) => relinkPictures(Object.values(graphics), found))) toast('success', t('Media relinked.'));
});

/** Asks for a smaller copy of an item's file, which plays in its place. */
export const attachProxy = (itemId: string): Promise<void> => workOn('attachProxy', async (place) => {
  const [path] = await host.dialog.open({ title: t('Attach Proxy'), filters: [{ name: t('Media'), extensions: ['mp4', 'mov', 'mxf'] }] });
  if (path === undefined) return;
  const { audio } = await host.media.probe(path);
  place.mutate(t('Attach Proxy'), ({ items }) => {
    const item = items[itemId];
    if (!item?.media) return false;
    setProxy(item, path);
    item.hasSilentProxy = audio.length === 0 && item.media.audio.length > 0;
    return true;
  });
});
