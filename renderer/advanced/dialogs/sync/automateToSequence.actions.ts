import type { ContextActions } from '../../core/registry/actions';
import { activeOf } from '../../core/store/edits';
import { openDialog } from '../../core/store/windows';

export default {
  'automate-to-sequence': {
    dialog: 'automate-to-sequence', run: () => openDialog('automate-to-sequence'), isEnabled: ({ project }) => activeOf(project) !== null,
  },
} satisfies ContextActions;
