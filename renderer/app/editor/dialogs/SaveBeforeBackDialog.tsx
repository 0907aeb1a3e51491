/*
 * Registers the question that is put before the film is closed, and lets a dialog answer it. The
 * question is a promise whose resolving function is kept in state: the dialog is open as long as
 * there is one, and an answer resolves it with whether the film may be left. A film without
 * unsaved changes is left without a dialog.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { soon, writesEnded } from '../../../model/saving/writes';
import { Button, Dialog } from '../../../ui';
import { stopPlayback } from '../../player/transport';
import { setLeavingQuestion } from '../../shell/simpleEditor';
import { simpleStore } from '../../store/simpleStore';
import { useStore } from '../../store/useStore';
import { keepVoice } from '../voiceRecorder';

/** Milliseconds that somebody who leaves waits for a save under way, rather than being asked about what it saves. */
const SAVE_MS = 2000;

/** Asks what becomes of unsaved changes, whoever wants to close the film. */
export function SaveBeforeBackDialog() {
  const [leave, setLeave] = useState<((mayLeave: boolean) => void) | null>(null);
  useEffect(() => setLeavingQuestion(async () => {
    stopPlayback();
    // Keeping a voice recording can add it to the film, so this comes before the look at unsaved
    // changes.
    await keepVoice();
    await soon(writesEnded(), SAVE_MS);
    // The resolving function is wrapped in another, because React would call a bare one as an
    // updater of the state.
    return !simpleStore.get().dirty || new Promise<boolean>((answer) => setLeave(() => answer));
  }), []);
  // Where the screen goes, whoever asked mustn't wait for ever.
  useEffect(() => () => leave?.(false), [leave]);
  const open = leave !== null;
  const onAnswer = (mayLeave: boolean) => {
    setLeave(null);
    leave?.(mayLeave);
  };
  const name = useStore((state) => state.project?.name ?? '');
  const isInFile = useStore(({ path }) => path !== null);
  const [saving, setSaving] = useState(false);
  useEffect(() => {
    simpleStore.askAboutChanges(open);
    return () => simpleStore.askAboutChanges(false);
  }, [open]);
  const save = async () => {
    setSaving(true);
    const saved = await simpleStore.save();
    setSaving(false);
    // If nothing was saved, the question stays open for another try or another answer.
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
      {!isInFile && <> {t('Without saving, the whole film is gone for good.')}</>}
    </Dialog>
  );
}
