/*
 * Draws a tab for each workspace the hook gives, and beside the tabs two buttons for the current
 * layout. A chosen tab hands its id straight to chooseWorkspace, while saving and resetting go
 * through dispatch, as commands do elsewhere.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { Button, Tabs } from '../../ui';
import { dispatch } from '../core/registry/commands';
import { useWorkspaces } from '../core/workspace/useWorkspaces';
import { chooseWorkspace } from '../core/workspace/workspaces';

export function WorkspaceBar() {
  const { all, current } = useWorkspaces();
  return (
    <div className="advanced-spaces">
      <Tabs label={t('Workspaces')} tabs={all.map(({ id, name }) => ({ id, label: name }))} current={current.id} onSelect={chooseWorkspace}>
        <Button variant="ghost" size="sm" onClick={() => void dispatch('window.workspace.saveAsNewWorkspace')}>{t('Save Workspace')}</Button>
        <Button variant="ghost" size="sm" onClick={() => void dispatch('window.workspace.resetToSavedLayout')}>{t('Reset')}</Button>
      </Tabs>
    </div>
  );
}
