import { t } from '../../packages/app-core/i18n/translator';
import { createDialogs } from '../../packages/desktop-shell/dialogs';
import { NAME } from './product';
import { reasonOf } from './router';

let isTold = false;

/** Tells a person who sees no console why there is no window, and ends the program. What fails because of that is told to nobody. */
export async function failToStart(error: unknown, userData: string): Promise<void> {
  console.error(error);
  if (isTold) return;
  isTold = true;
  const isOfSystem = (error as NodeJS.ErrnoException | null)?.syscall !== undefined;
  const dialogs = createDialogs({ attach: () => () => undefined, replaceQuestion: () => ({ message: '' }) });
  await dialogs.message({
    type: 'error',
    title: NAME,
    message: t('Movri Video Editor could not start.'),
    detail: isOfSystem
      ? t('It can’t write into its own folder, {folder}. Make sure that there is room on the disk and that you may write there.', { folder: userData })
      : reasonOf(error),
  }).catch(() => undefined);
  process.exit(1);
}
