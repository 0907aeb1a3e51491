import { t } from '../../../packages/app-core/i18n/translator';
import type { AskPerson } from './askPerson';
import { allEnded, giveUp } from './underWay';
import { soon } from './writes';

/** Milliseconds that somebody who is on their way out waits for files, before they are asked. */
const PATIENCE = 1000;

/** Whether all files are in the open film that are on their way into it, or will be in a moment. */
export const filesCome = async (): Promise<boolean> => await soon(allEnded('import').then(() => true), PATIENCE) ?? false;

/** The same for whoever leaves the film, and may go on without them. False: the person stays. */
export async function haveFilesCome(ask: AskPerson): Promise<boolean> {
  if (await filesCome()) return true;
  const goesOn = await ask<boolean>({
    title: t('Files are still being imported'),
    text: t('You go on as soon as they are in your film.'),
    answers: [{ answer: false, label: t('Cancel'), variant: 'ghost', safe: true }, { answer: true, label: t('Go on without them') }],
  }, allEnded('import').then(() => true));
  if (goesOn) giveUp('import');
  return goesOn === true;
}
