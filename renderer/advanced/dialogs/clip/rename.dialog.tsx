import { t } from '../../../../packages/app-core/i18n/translator';
import { formDialog } from '../../controls';
import { focusedClip, focusedItems, meantItem } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { changeSelectedClips } from './selectedClips';

interface Renaming {
  /** An item of the project, which is renamed in place of clips: takes of one name couldn't be told apart any more. */
  itemId: string | undefined;
  name: string;
}

export default {
  'rename-clip': formDialog<Renaming>({
    title: t('Rename'),
    values(clicked) {
      const item = focusedItems()?.length ? meantItem(clicked) : undefined;
      return { itemId: item?.id, name: (item ?? focusedClip())?.name ?? '' };
    },
    rows: [{ control: 'text', field: 'name', label: t('Clip name') }],
    // A clip may do without a name. An item would be lost in its bin.
    confirmDisabled: ({ itemId, name }) => itemId !== undefined && !name.trim(),
    undo: t('Rename'),
    edit({ items, sequences }, sequence, { itemId, name }) {
      if (itemId === undefined) {
        changeSelectedClips(sequence, (clip) => { clip.name = name; });
        return;
      }
      const item = items[itemId];
      // Monitors show the sequence's own name. A subclip is only a part of one.
      const own = item?.kind === 'subclip' ? undefined : sequences[item?.sequenceId ?? ''];
      for (const renamed of [item, own]) if (renamed) renamed.name = name;
    },
  }),
} satisfies DialogViews;
