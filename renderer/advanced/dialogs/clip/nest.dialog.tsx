import { t } from '../../../../packages/app-core/i18n/translator';
import { nestClips, nestedName } from '../../../model/reshaping/nesting';
import { formDialog } from '../../controls';
import { editSelection } from '../../core/commands/editSequence';
import type { DialogViews } from '../../core/registry/dialogs';
import { selectInOrder } from '../../core/store/selection';
import { getState } from '../../core/store/store';

export default {
  nest: formDialog<{ name: string }>({
    title: t('Nest'),
    values: () => ({ name: nestedName(getState().project) }),
    rows: [{ control: 'text', field: 'name', label: t('Name') }],
    confirmDisabled: ({ name }) => !name.trim(),
    confirm({ name }) {
      const created = editSelection(t('Nest'), (context, clipIds) => nestClips(context, clipIds, name).result);
      if (created?.length) selectInOrder(created);
    },
  }),
} satisfies DialogViews;
