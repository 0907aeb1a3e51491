/*
 * Gives the menu of project items an action that attaches a proxy to the clicked item, enabled
 * only while that item is in the project and takes one.
 */
import { takesProxy } from '../../../../model/housekeeping/sourceItem';
import { clickedItem } from '../../../core/commands/subjects';
import type { ContextActions } from '../../../core/registry/actions';
import { attachProxy } from '../../../media/ingest/itemFiles';

export default {
  'attach-proxy': {
    run(subject) {
      const itemId = clickedItem(subject);
      if (itemId !== undefined) void attachProxy(itemId);
    },
    isEnabled({ project }, subject) {
      const item = project.items[clickedItem(subject) ?? ''];
      return item !== undefined && takesProxy(item);
    },
  },
} satisfies ContextActions;
