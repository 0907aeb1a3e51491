import { t } from '../../../packages/app-core/i18n/translator';
import type { Commands } from '../core/registry/commands';
import { redo, undo } from '../core/store/edits';
import { setStatus } from '../core/store/notices';

export default {
  'edit.undo': {
    run() {
      const label = undo();
      setStatus(label === undefined ? t('Nothing to undo') : t('Undo {label}', { label }));
    },
    isEnabled: ({ history }) => history.undoLabel !== undefined,
  },
  'edit.redo': {
    run() {
      const label = redo();
      setStatus(label === undefined ? t('Nothing to redo') : t('Redo {label}', { label }));
    },
    isEnabled: ({ history }) => history.redoLabel !== undefined,
  },
} satisfies Commands;
