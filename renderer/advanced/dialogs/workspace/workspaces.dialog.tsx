import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import { Button, IconButton, TextField } from '../../../ui';
import { EditorDialog, formDialog } from '../../controls';
import { host } from '../../core/host/hostAdapter';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { tellFailure, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { useWorkspaces } from '../../core/workspace/useWorkspaces';
import { editWorkspaces, importWorkspace, isBuiltIn } from '../../core/workspace/workspaces';
import './workspaces.css';

const EditWorkspacesDialog: DialogView = ({ onClose }) => {
  const { all, current } = useWorkspaces();
  const [saved] = useState(() => all.filter(({ id }) => Object.hasOwn(getState().prefs.workspaces, id)));
  const [names, setNames] = useState<ReadonlyMap<string, string>>(new Map(saved.map(({ id, name }) => [id, name])));
  const forget = (id: string) => setNames(new Map([...names].filter(([other]) => other !== id)));
  const confirm = () => {
    const renamed = [...names].map(([id, name]) => [id, name.trim()] as const).filter(([, name]) => name);
    const forgotten = saved.map(({ id }) => id).filter((id) => !names.has(id));
    void editWorkspaces(new Map(renamed), new Set(forgotten)).catch((error: unknown) => tellFailure('edit-workspaces', error));
  };
  return (
    <EditorDialog
      title={t('Edit Workspaces')} onClose={onClose} {...saved.length > 0 ? { onConfirm: confirm } : { cancelLabel: t('Close') }}
    >
      <p>
        {t('The active workspace is')} <b>{current.name}</b>{t('. Saved layouts live in the preferences file, so they travel with the install.')}
      </p>
      <ul className="saved-workspaces">
        {[...names].map(([id, name]) => (
          <li key={id}>
            {isBuiltIn(id) ? (
              <>
                <span>{name}</span>
                <Button size="sm" variant="ghost" aria-label={t('Reset {name}', { name })} onClick={() => forget(id)}>{t('Reset')}</Button>
              </>
            ) : (
              <>
                <TextField label={t('Workspace name')} hideLabel value={name} onChange={({ target }) => setNames(new Map(names).set(id, target.value))} />
                <IconButton icon="close" size="sm" iconSize={14} label={t('Remove {item}', { item: name })} onClick={() => forget(id)} />
              </>
            )}
          </li>
        ))}
      </ul>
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
