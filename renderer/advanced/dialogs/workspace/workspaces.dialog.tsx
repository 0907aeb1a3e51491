/*
 * Two dialogs: one renames and removes saved workspaces, the other takes a workspace from a
 * project file. The first gathers its changes in `names` and hands them over together on
 * confirmation. The second passes the chosen path to `readWorkspace`, which reports each outcome
 * as a toast, since the dialog doesn't wait for it.
 */
import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import { Button, IconButton, TextField } from '../../../ui';
import { EditorDialog, formDialog } from '../../controls';
import { host } from '../../core/host/hostAdapter';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { tellFailure, toast } from '../../core/store/notices';
import { useWorkspaces } from '../../core/workspace/useWorkspaces';
import { importWorkspace, isOwnWorkspace, renameWorkspaces } from '../../core/workspace/workspaces';
import './workspaces.css';

const EditWorkspacesDialog: DialogView = ({ onClose }) => {
  const { all, current } = useWorkspaces();
  // May include built-in workspaces that were saved over; these can be reset but not renamed.
  const saved = all.filter(({ isSaved }) => isSaved);
  /** Those that were typed, by id; null: removed. */
  const [names, setNames] = useState<Readonly<Record<string, string | null>>>({});
  // Hands over just the entries that were touched; untouched workspaces have no key in `names`.
  const confirm = () => void renameWorkspaces(names).catch((error: unknown) => tellFailure('edit-workspaces', error));
  // With nothing saved there is nothing to confirm, so the dialog just offers Close. `saved` still
  // counts rows removed in the draft, so deleting the last one can be confirmed. A removed entry
  // is null, which `name?.trim()` turns into undefined, so it doesn't block confirming as a blank
  // name does.
  return (
    <EditorDialog
      title={t('Edit Workspaces')} onClose={onClose}
      {...saved.length > 0 ? { onConfirm: confirm, confirmDisabled: Object.values(names).some((name) => name?.trim() === '') } : { cancelLabel: t('Close') }}
    >
      <p>
        {t('The active workspace is')} <b>{current.name}</b>{t('. Saved layouts live in the preferences file, so they travel with the install.')}
      </p>
      <ul className="workspace-names">
        {saved.filter(({ id }) => names[id] !== null).map((workspace) => {
          const { id, name } = workspace;
          // Hides the row at once through the filter above; the workspace itself stays until the
          // dialog is confirmed. For a built-in one the same null stands for the reset.
          const remove = () => setNames({ ...names, [id]: null });
          return isOwnWorkspace(workspace) ? (
            <li key={id}>
              <TextField label={t('Workspace name')} hideLabel value={names[id] ?? name} onChange={({ target }) => setNames({ ...names, [id]: target.value })} />
              <IconButton icon="close" iconSize={12} size="sm" label={t('Delete {name}', { name })} onClick={remove} />
            </li>
          ) : <li key={id}><span>{name}</span><Button size="sm" onClick={remove}>{t('Reset to Default')}</Button></li>;
        })}
      </ul>
    </EditorDialog>
  );
};

/**
 * Failures to read, to parse and to import all end in the one error toast, so the caller can drop
 * the promise.
 */
async function readWorkspace(path: string): Promise<void> {
  try {
    // False means that the project was readable but held no workspace, hence a warning and not an
    // error.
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
    // Keeps `readWorkspace` from being called with an empty path.
    confirmDisabled: ({ path }) => !path,
    confirm: ({ path }) => void readWorkspace(path),
  }),
} satisfies DialogViews;
