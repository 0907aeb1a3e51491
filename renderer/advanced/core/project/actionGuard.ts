import { t } from '../../../../packages/app-core/i18n/translator';
import { projectCheckpoint } from '../store/edits';
import { setStatus } from '../store/notices';

export interface ActionGuard {
  /** Whether the action is still wanted: no newer one has begun. */
  current(): boolean;
  /** Whether the action is still wanted, and the project is what it was. Tells the person when that has changed. */
  unchanged(): boolean;
}

let newest = 0;

/**
 * For actions that replace the project and wait for a person or a disk: made before the first wait, asked after each. A
 * new guard ends all others, so make one only where only one such action may go on.
 */
export function actionGuard(isCurrent = () => true): ActionGuard {
  const own = ++newest;
  const { session, edits } = projectCheckpoint();
  const current = () => own === newest && isCurrent();
  return {
    current,
    unchanged() {
      if (!current()) return false;
      const now = projectCheckpoint();
      if (now.session === session && now.edits === edits) return true;
      setStatus(t('Project changed while this action was waiting. Your work is unchanged.'));
      return false;
    },
  };
}
