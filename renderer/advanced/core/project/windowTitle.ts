import { t } from '../../../../packages/app-core/i18n/translator';
import { host } from '../host/hostAdapter';
import { getState } from '../store/store';

/** Names the project in the window's title. Called when it was opened, made or saved, not for every edit. */
export function updateWindowTitle(): void {
  const { project, dirty, recoveryKey } = getState();
  const program = t('Movri Video Editor');
  host.window.setTitle(recoveryKey ? `${project.name}${dirty ? ' *' : ''}: ${program}` : program);
  host.window.setDocumentEdited(dirty);
}
