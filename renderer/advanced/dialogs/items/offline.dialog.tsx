/*
 * Offers two dialogs about media that can't be found: one lists what is offline and lets each
 * entry be located, the other marks selected clips as offline. The list is worked out from the
 * project and the lost files in the store, so it follows their changes and keeps no copy. Marking
 * goes the other way: the selection is narrowed to item ids when the form gets its values, and
 * makeItemsOffline receives those ids with the choice about the path.
 */
import { useEffect } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { showsFile } from '../../../model/housekeeping/sourceItem';
import { baseName } from '../../../bridge/files';
import { itemsWithin } from '../../../model/housekeeping/listedItems';
import { listOfflineItems, makeItemsOffline } from '../../../model/housekeeping/offlineItems';
import { titlePictures } from '../../../model/titles/pictures';
import { Button, VirtualList } from '../../../ui';
import { EditorDialog, formDialog } from '../../controls';
import { selectedItems } from '../../core/commands/subjects';
import { lookForFilesAgain } from '../../core/project/lostFiles';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { relinkItem, relinkPicture } from '../../media/ingest/itemFiles';
import './items.css';

const LinkMediaDialog: DialogView = ({ onClose }) => {
  const project = useApp((state) => state.project);
  const lost = useApp((state) => state.lostFiles);
  // The empty dependency list runs the search once when the dialog appears, not on each render. As
  // the function is handed to React directly, whatever it returns is treated as the cleanup, so it
  // must not become async.
  useEffect(lookForFilesAgain, []);
  // The || also catches an empty path, which then reads as missing.
  const items = listOfflineItems(project, lost).map(({ id, name, media }) => ({ key: id, name, path: media?.path || t('missing'), locate: () => relinkItem(id) }));
  // Pictures are known by path alone, so the path is both the key of the row and what
  // relinkPicture is given. Only those among the lost files are listed.
  const pictures = titlePictures(project).filter((path) => lost.has(path)).map((path) => ({ key: path, name: baseName(path), path, locate: () => relinkPicture(path) }));
  const rows = [...items, ...pictures];
  return (
    <EditorDialog title={t('Link Media')} cancelLabel={t('Close')} width={560} onClose={onClose}>
      {rows.length === 0 ? t('Nothing is offline.') : (
        <VirtualList className="offline-items" count={rows.length}>
          {(index) => {
            // The ! relies on the count above being the length of this same array.
            const { key, name, path, locate } = rows[index]!;
            return (
              <div key={key}>
                <span className="mv-cut" dir="auto">{name}<small className="mv-cut">{path}</small></span>
                <Button size="sm" onClick={() => void locate()}>{t('Locate…')}</Button>
              </div>
            );
          }}
        </VirtualList>
      )}
    </EditorDialog>
  );
};

export default {
  'link-media': LinkMediaDialog,
  'make-offline': formDialog<{ itemIds: readonly string[]; forgetsPath: boolean }>({
    title: t('Make Offline'),
    // Returns either the fields of the form or a text that tells why there is nothing to do.
    values() {
      const items = selectedItems();
      if (items.length === 0) return t('Select a project item first.');
      // What has no file of its own, such as a title or a merged clip, could never be linked to one again.
      const { project } = getState();
      // A selected bin stands for the items within it. Selecting a bin and also a clip inside it
      // yields that clip twice, and the Set reduces it to one, so the count in the note is right.
      const itemIds = [...new Set(items.flatMap((item) => itemsWithin(project, item)).filter(showsFile).map(({ id }) => id))];
      return itemIds.length > 0 ? { itemIds, forgetsPath: false } : t('Select clips backed by media files.');
    },
    rows: [
      { note: ({ itemIds }) => t('{count} item(s) will be marked offline.', { count: itemIds.length }) },
      {
        control: 'radio', field: 'forgetsPath', label: t('Make Offline'), hideLabel: true,
        options: [{ value: false, label: t('Media Files Remain on Disk') }, { value: true, label: t('Forget the media file path') }],
      },
    ],
    undo: t('Make Offline'),
    // Uses the ids gathered in values instead of asking for the selection again, so the items
    // marked are the ones that were counted.
    edit: (project, _, { itemIds, forgetsPath }) => makeItemsOffline(project, itemIds, forgetsPath),
  }),
} satisfies DialogViews;
