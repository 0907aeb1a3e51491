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
    isEnabled: ({ project }, subject) => project.items[itemOf(subject) ?? '']?.media?.video !== undefined,
  },
} satisfies ContextActions;
