import { t } from '../../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../../src/core/model/media';
import { callHelper } from '../../../bridge/helper';
import { hostErrorMessage } from '../../../bridge/host';
import { setItemMedia } from '../../../model/editing/setItemMedia';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';

/** Asks for the file that an item is to play, and reads what it holds. */
export const relinkItem = (itemId: string): Promise<void> => workOn('relinkItem', async (place) => {
  const value = getState().project.items[itemId]?.name ?? t('media');
  const [path] = await host.dialog.open({ title: t('Locate {value}', { value }), filters: [{ name: t('All Files'), extensions: ['*'] }] });
  if (path === undefined) return;
  let media: MediaInfo;
  try {
    media = await callHelper<MediaInfo>('media.probe', { path });
  } catch (error) {
    toast('error', t('Could not read that file.'), hostErrorMessage(error));
    return;
  }
  if (place.mutate(t('Link Media'), (project) => (project.items[itemId] ? setItemMedia(project, itemId, media) : false))) {
    toast('success', t('Media relinked.'));
  }
});

/** Asks for a smaller copy of an item's file, which plays in its place. */
export const attachProxy = (itemId: string): Promise<void> => workOn('attachProxy', async (place) => {
  const [path] = await host.dialog.open({ title: t('Attach Proxy'), filters: [{ name: t('Media'), extensions: ['mp4', 'mov', 'mxf'] }] });
  if (path === undefined) return;
  place.mutate(t('Attach Proxy'), ({ items }) => {
    const item = items[itemId];
    if (item) item.proxyPath = path;
    return item !== undefined;
  });
});
