import { t } from '../../../packages/app-core/i18n/translator';
import { fromText } from '../../model/saving/projectText';
import type { RecoveryCopy } from '../../model/saving/recoveryCopies';
import { discardRecoveryCopy, readJournalEntry, recoveryCopies } from '../../model/saving/recoveryCopies';
import { ask } from '../../ui';
import { askBeforeLeaving } from '../store/leaving';
import { simpleStore } from '../store/simpleStore';

/** Opens a recovery copy as unsaved work, under its own key and with the file that it belongs to. */
export function openRecoveryCopy({ key, text }: RecoveryCopy): boolean {
  try {
    const entry = readJournalEntry(text);
    simpleStore.open(fromText(entry.project), entry.path, { key, dirty: true });
    return true;
  } catch {
    simpleStore.toast('error', t('The recovery copy could not be read.'));
    return false;
  }
}

/** The name of a recovery copy's project, or the copy's own where that can't be read. */
export function nameOfCopy({ key, text }: RecoveryCopy): string {
  try {
    return readJournalEntry(text).name || key;
  } catch {
    return key;
  }
}

/** Keys of the copies that the person was asked about since the start. */
const offered = new Set<string>();

/** Asks what becomes of recovery copies, of which the first would be opened. Null without an answer: they stay. */
export function askAboutCopies(copies: readonly RecoveryCopy[]): Promise<'recover' | 'discard' | null> {
  for (const { key } of copies) offered.add(key);
  const ready = t('Movri Video Editor closed before your last changes were saved. A recovery copy from {time} is ready.', {
    time: new Date(copies[0]!.at).toLocaleString(),
  });
  return ask({
    title: t('Recover your unsaved work?'),
    text: copies.length === 1 ? ready : `${ready} ${t('“Discard” removes the copies of all {n} projects: {names}.', {
      n: copies.length, names: copies.map(nameOfCopy).join(', '),
    })}`,
    answers: [
      { answer: 'discard', label: t('Discard'), variant: 'ghost' },
      { answer: 'recover', label: t('Recover'), variant: 'primary', safe: true },
    ],
  });
}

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

/** Offers what a crash left unsaved, once a start and on the home screen. Without an answer everything stays as it is. */
export async function offerUnsavedWork(): Promise<void> {
  const found = (await recoveryCopies()).filter(({ at }) => Date.now() - at < THIRTY_DAYS_MS);
  if (found.length === 0) return;
  await atHome();
  const copies = found.filter(({ key }) => !offered.has(key));
  if (copies.length === 0) return;
  const answer = await askAboutCopies(copies);
  if (answer === 'discard') await Promise.all(copies.map(({ key }) => discardRecoveryCopy(key)));
  if (answer === 'recover' && await askBeforeLeaving()) openRecoveryCopy(copies[0]!);
}
