import { t } from '../../../../packages/app-core/i18n/translator';
import { formDialog } from '../../controls';
import { focusedClip, focusedItems, selectedItems } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { changeSelectedClips } from './selectedClips';

interface Renaming {
  /** Items of the project, which are renamed in place of clips. */
  itemIds: readonly string[];
  name: string;
}

export default {
  'rename-clip': formDialog<Renaming>({
    title: t('Rename'),
    values() {
      const itemIds = focusedItems() ?? [];
      const [first] = itemIds.length > 0 ? selectedItems() : [focusedClip()];
      return { itemIds, name: first?.name ?? '' };
    },
    rows: [{ control: 'text', field: 'name', label: t('Clip name') }],
    undo: t('Rename'),
    edit({ items }, sequence, { itemIds, name }) {
      for (const id of itemIds) if (items[id]) items[id].name = name;
      if (itemIds.length === 0) changeSelectedClips(sequence, (clip) => { clip.name = name; });
    },
  }),
} satisfies DialogViews;
