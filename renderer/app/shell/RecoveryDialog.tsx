/*
 * Asks the main process once for recovery copies, keeps those younger than thirty days and offers
 * the first of them. Recovering, discarding and closing all empty the local list, which closes the
 * dialog.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { invokeMain } from '../../bridge/invoke';
import { Button, Dialog } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import type { RecoveryCopy } from './recovery';
import { openRecoveryCopy } from './recovery';

const THIRTY_DAYS_MS = 2_592_000_000;

/** Offers unsaved work after a crash, once a start and on the home screen only. */
export function RecoveryDialog() {
  const [copies, setCopies] = useState<RecoveryCopy[]>([]);
  const atHome = useStore((state) => state.screen === 'home');
  useEffect(() => {
    void invokeMain<RecoveryCopy[]>('project:recoverable')
      .then((all) => setCopies(all.filter(({ at }) => Date.now() - at < THIRTY_DAYS_MS)))
      .catch(() => undefined);
  }, []);

  const [first] = copies;
  const forget = () => setCopies([]);
  // Deletes every copy in the list, not just the one whose time is shown. Copies that the age
  // filter left out are not touched.
  const discard = () => {
    for (const { key } of copies) void invokeMain('project:discardAutosave', key).catch(() => undefined);
    forget();
  };
  // Opens the first copy only and deletes none here. The list is emptied even when opening throws,
  // so the dialog gives way to the error toast.
  const recover = () => {
    try {
      if (first) openRecoveryCopy(first);
    } catch {
      simpleStore.toast('error', t('The recovery copy could not be read.'));
    }
    forget();
  };
  return (
    <Dialog
      open={atHome && first !== undefined} title={t('Recover your unsaved work?')} onClose={forget}
      actions={(
        <>
          <Button variant="ghost" onClick={discard}>{t('Discard')}</Button>
          <Button variant="primary" data-safe onClick={recover}>{t('Recover')}</Button>
        </>
      )}
    >
      {first && t('Movri Video Editor closed before your last changes were saved. A recovery copy from {time} is ready.', {
        time: new Date(first.at).toLocaleString(),
      })}
    </Dialog>
  );
}
