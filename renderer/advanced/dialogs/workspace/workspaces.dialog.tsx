import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import { EditorDialog, formDialog } from '../../controls';
import { host } from '../../core/host/hostAdapter';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { toast } from '../../core/store/notices';
import { useWorkspaces } from '../../core/workspace/useWorkspaces';
import { importWorkspace } from '../../core/workspace/workspaces';

const EditWorkspacesDialog: DialogView = ({ onClose }) => {
  const { current } = useWorkspaces();
  return (
    <EditorDialog title={t('Edit Workspaces')} cancelLabel={t('Close')} onClose={onClose}>
      <p>
        {t('The active workspace is')} <b>{current.name}</b>{t('. Saved layouts live in the preferences file, so they travel with the install.')}
      </p>
    </EditorDialog>
  );
};

async function readWorkspace(path: string): Promise<void> {
  try {
    const isFound = importWorkspace(JSON.parse(await host.project.read(path)));
    if (isFound) toast('success', t('Workspace imported from project.'));
    else toast('warning', t('That project does not store a workspace.'));
  } catch (error) {
    toast('error', t('Could not read that project.'), hostErrorMessage(error));
  }
}

export default {
  'edit-workspaces': EditWorkspacesDialog,
  'import-workspace': formDialog<{ path: string }>({
    title: t('Import Workspace from Projects'),
    values: () => ({ path: '' }),
    rows: [{
      control: 'path', field: 'path', label: t('Project'), hideLabel: true, placeholder: t('Choose a .corvel project'),
      browse: { kind: 'file', title: t('Import Workspace'), filters: [{ name: t('Movri Video Editor project'), extensions: ['corvel'] }] },
    }],
    confirmDisabled: ({ path }) => !path,
    confirm: ({ path }) => void readWorkspace(path),
  }),
} satisfies DialogViews;
