/*
 * Asks for a name and saves the workspace under it, trimmed; a blank name can't be confirmed.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { tellFailure } from '../../core/store/notices';
import { saveWorkspaceAs } from '../../core/workspace/workspaces';

export default {
  'save-workspace': formDialog<{ name: string }>({
    title: t('Save as New Workspace'),
    values: () => ({ name: t('My Workspace') }),
    rows: [{ label: t('Name'), line: [{ control: 'text', field: 'name', label: t('Workspace name') }] }],
    confirmDisabled: ({ name }) => !name.trim(),
    // The saving isn't awaited here, so a failure has to be caught and reported on its own.
    confirm({ name }) {
      void saveWorkspaceAs(name.trim()).catch((error: unknown) => tellFailure('save-workspace', error));
    },
  }),
} satisfies DialogViews;
