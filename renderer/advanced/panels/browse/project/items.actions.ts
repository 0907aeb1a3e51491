import { takesProxy } from '../../../../model/editing/sourceItem';
import type { ActionSubject, ContextActions } from '../../../core/registry/actions';
import { getState } from '../../../core/store/store';
import { attachProxy } from '../../../media/ingest/itemFiles';

const itemOf = (subject: ActionSubject): string | undefined => subject.id('itemId') ?? getState().selection.itemIds[0];

export default {
  'attach-proxy': {
    run(subject) {
      const itemId = itemOf(subject);
      if (itemId !== undefined) void attachProxy(itemId);
    },
    isEnabled({ project }, subject) {
      const item = project.items[itemOf(subject) ?? ''];
      return item !== undefined && takesProxy(item);
    },
  },
} satisfies ContextActions;
