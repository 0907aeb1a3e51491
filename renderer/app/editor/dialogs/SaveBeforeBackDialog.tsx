import { useEffect, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, Dialog } from '../../../ui';
import { simpleStore } from '../../store/simpleStore';
import { useStore } from '../../store/useStore';

/** Asks what becomes of unsaved changes. `onAnswer(true)`: they are saved or given up, and the project may close. */
export function SaveBeforeBackDialog({ open, onAnswer }: { open: boolean; onAnswer(leave: boolean): void }) {
  const name = useStore((state) => state.project?.name ?? '');
  const [saving, setSaving] = useState(false);
  useEffect(() => {
    simpleStore.askAboutChanges(open);
    return () => simpleStore.askAboutChanges(false);
  }, [open]);
  const save = async () => {
    setSaving(true);
    const saved = await simpleStore.save();
    setSaving(false);
    if (saved) onAnswer(true);
  };
  const giveUp = () => {
    simpleStore.discardRecoveryCopy();
    onAnswer(true);
  };
  return (
    <Dialog
      open={open} title={t('Save changes before you go back?')} onClose={() => onAnswer(false)}
      actions={(
        <>
          <Button variant="ghost" onClick={() => onAnswer(false)}>{t('Cancel')}</Button>
          <Button onClick={giveUp}>{t('Don’t save')}</Button>
          <Button variant="primary" busy={saving} onClick={() => void save()}>{t('Save')}</Button>
        </>
      )}
    >
      {t('Your changes to {name} are kept in a recovery copy until you decide.', { name })}
    </Dialog>
  );
}
