import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ContextActions } from '../../../core/registry/actions';
import { mutate } from '../../../core/store/edits';

export default {
  'preset-delete': {
    run(subject) {
      const id = subject.id('presetId');
      mutate(t('Delete Preset'), ({ effectPresets }) => id !== undefined && Object.hasOwn(effectPresets, id) && delete effectPresets[id]);
    },
  },
} satisfies ContextActions;
