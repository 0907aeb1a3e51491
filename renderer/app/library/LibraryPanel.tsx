import { t } from '../../../packages/app-core/i18n/translator';
import { Button, PanelHeader } from '../../ui';
import { importDialog } from './importDialog';

export function LibraryPanel() {
  return (
    <section className="mv-panel" aria-label={t('Library')}>
      <PanelHeader title={t('Media')}><Button onClick={() => void importDialog()}>{t('Import…')}</Button></PanelHeader>
    </section>
  );
}
