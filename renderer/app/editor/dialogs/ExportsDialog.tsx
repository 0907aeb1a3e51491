/*
 * Puts the shared ExportsList into a wide dialog. The caller holds whether it is open; the button
 * and the dialog's own way of closing both report to onClose.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, Dialog } from '../../../ui';
import { ExportsList } from '../../home/ExportsPage';

/** The home screen's exports beside the open project. */
export function ExportsDialog({ open, onClose }: { open: boolean; onClose(): void }) {
  return (
    <Dialog
      open={open} title={t('Exports')} width={960} onClose={onClose}
      actions={<Button variant="primary" onClick={onClose}>{t('Close')}</Button>}
    >
      <div className="home-page"><ExportsList /></div>
    </Dialog>
  );
}
