import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import { hostErrorMessage } from '../../../bridge/host';
import { setProxy } from '../../../media/reading/lostCopies';
import { linkFile, linkingFound } from '../../../media/reading/replacedFiles';
import { withOtherFiles } from '../../../model/housekeeping/namedFiles';
import { isMissing } from '../../../model/housekeeping/offlineItems';
import { filesBeside } from '../../../model/saving/filesBeside';
import { forReading } from '../../../model/timeline/reading';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import { setStatus, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import type { MediaFile } from '../../../media/reading/readMediaFile';
import { readMediaFile } from '../../../media/reading/readMediaFile';

/** The other items that lost the same file as this one: its subclips and copies. */
function othersOfLostFile(itemId: string): string[] {
  const { project: { items }, lostFiles } = getState();
  const path = items[itemId]?.media?.path;
  const lost = path ? Object.values(items).filter((item) => item.media?.path === path && isMissing(item, lostFiles)).map(({ id }) => id) : [];
  return lost.includes(itemId) ? lost.filter((id) => id !== itemId) : [];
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
  const { items } = getState().project;
  const beside = await filesBeside(getState().project, path, items[itemId]?.media?.path);
  const others = othersOfLostFile(itemId);
  if (beside.size > 0) setStatus(t('Importing {paths} file(s)…', { paths: beside.size }), true);
  const linkFound = await linkingFound(Object.values(items).filter(({ id }) => id !== itemId), beside);
  if (beside.size > 0) setStatus(t('Ready'));
  const link = (project: Project) => {
    if (beside.size > 0) Object.assign(project, withOtherFiles(forReading(project), beside));
    linkFound(project);
    for (const id of others) linkFile(project, id, file);
    return linkFile(project, itemId, file);
  };
  if (place.mutate(t('Link Media'), link)) toast('success', t('Media relinked.'));
});

/** Asks for a smaller copy of an item's file, which plays in its place. */
export const attachProxy = (itemId: string): Promise<void> => workOn('attachProxy', async (place) => {
  const [path] = await host.dialog.open({ title: t('Attach Proxy'), filters: [{ name: t('Media'), extensions: ['mp4', 'mov', 'mxf'] }] });
  if (path === undefined) return;
  place.mutate(t('Attach Proxy'), ({ items }) => {
    const item = items[itemId];
    if (item) setProxy(item, path);
    return item !== undefined;
  });
});
