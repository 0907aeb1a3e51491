import { t } from '../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import type { RecoveryCopy } from '../../model/saving/recoveryCopies';
import { discardRecoveryCopy, recoveryCopies } from '../../model/saving/recoveryCopies';
import { askAboutCopies, projectInCopy, wasAskedAbout } from '../../model/saving/recoveryQuestion';
import { ask } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import { mayLeaveFilm, openInEditor } from './editors';

const THIRTY_DAYS_MS = 2_592_000_000;

/** Settles when the home screen is shown. */
const atHome = () => new Promise<void>((resolve) => {
  const look = () => {
    if (simpleStore.get().screen !== 'home') return;
    end();
    resolve();
  };
  const end = simpleStore.subscribe(look);
  look();
});

/**
 * Offers what a crash left unsaved, once a start and on the home screen. Without an answer everything stays as it is. Answers
 * whether there was anything.
 */
export async function offerUnsavedWork(): Promise<boolean> {
  const found = (await recoveryCopies()).filter(({ at }) => Date.now() - at < THIRTY_DAYS_MS);
  if (found.length === 0) return false;
  await atHome();
  const copies = found.filter((copy) => !wasAskedAbout(copy));
  if (copies.length === 0) return false;
  const answer = await askAboutCopies(copies, ask);
  if (answer === 'discard') await Promise.all(copies.map(({ key }) => discardRecoveryCopy(key)));
  if (answer === 'recover' && await mayLeaveFilm()) await openRecoveryCopy(...copies);
  return true;
}

/** Says where that is which somebody said when a crash came. */
export async function tellOfBrokenVoice(): Promise<void> {
  const file = await invokeMain<string | null>('voice:brokenOff');
  const isSought = file !== null && await ask<boolean>({
    title: t('Your voice-over broke off'),
    text: t('What you said until then is in {file}. Import it to have it in your film.', { file }),
    answers: [{ answer: false, label: t('Close'), variant: 'ghost' }, { answer: true, label: t('Show in folder'), variant: 'primary', safe: true }],
  });
  if (isSought) await invokeMain('shell:show', file);
}

/** The film of whoever left for the night isn't there. */
export async function tellOfBrokenExport(): Promise<void> {
  if (!await invokeMain<boolean>('exports:brokenOff')) return;
  const reason = t('The window was interrupted before the film was finished. Export it again.');
  simpleStore.toast('error', t('The export stopped: {reason}', { reason }));
}

function canBeRead(copy: RecoveryCopy): boolean {
  try {
    return Boolean(projectInCopy(copy));
  } catch {
    return false;
  }
}

/** Opens the first recovery copy that can be read as unsaved work: a damaged one stands in no other's way. */
export async function openRecoveryCopy(...copies: readonly RecoveryCopy[]): Promise<void> {
  try {
    await openInEditor(projectInCopy(copies.find(canBeRead) ?? copies[0]!));
  } catch (error) {
    simpleStore.toast('error', hostErrorMessage(error));
  }
}
