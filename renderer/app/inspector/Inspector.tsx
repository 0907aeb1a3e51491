import { t } from '../../../packages/app-core/i18n/translator';

export function Inspector() {
  return <aside className="mv-panel" aria-label={t('Inspector')} />;
}
