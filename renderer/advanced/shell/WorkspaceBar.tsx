import { useMemo } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { Button, Tabs } from '../../ui';
import { dispatch } from '../core/registry/commands';
import { useApp } from '../core/store/useApp';
import { chooseWorkspace, workspacesOf } from '../core/workspace/workspaces';

export function WorkspaceBar() {
  const current = useApp((state) => state.workspace);
  const prefs = useApp((state) => state.prefs);
  const tabs = useMemo(() => workspacesOf(prefs).map(({ id, name }) => ({ id, label: name })), [prefs]);
  return (
    <div className="advanced-spaces">
      <Tabs label={t('Workspaces')} tabs={tabs} current={current} onSelect={chooseWorkspace}>
        <Button variant="ghost" size="sm" onClick={() => void dispatch('window.workspace.saveAsNewWorkspace')}>{t('Save Workspace')}</Button>
        <Button variant="ghost" size="sm" onClick={() => void dispatch('window.workspace.resetToSavedLayout')}>{t('Reset')}</Button>
      </Tabs>
    </div>
  );
}
