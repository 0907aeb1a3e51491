import { t } from '../../../packages/app-core/i18n/translator';
import type { AskPerson } from './askPerson';
import { allEnded, giveUp } from './underWay';
import { soon } from './writes';

/** What comes into the open film by itself, and ends with it. */
const COMING = {
  import: t('Files are still being imported'),
  tool: t('A tool is still at work on this film'),
};

/** Milliseconds that somebody who is on their way out waits for that, before they are asked. */
const PATIENCE = 1000;

/** Whether all of it is in the film, or will be in a moment. */
export const allCome = async (...works: readonly (keyof typeof COMING)[]): Promise<boolean> =>
  await soon(allEnded(...works).then(() => true), PATIENCE) ?? false;

async function askAbout(works: readonly (keyof typeof COMING)[], ask: AskPerson): Promise<boolean> {
  for (const work of works) {
    if (await allCome(work)) continue;
    const goesOn = await ask<boolean>({
      title: COMING[work],
      text: t('You go on as soon as that is done.'),
      answers: [{ answer: false, label: t('Cancel'), variant: 'ghost', safe: true }, { answer: true, label: t('Stop that and go on') }],
    }, allEnded(work).then(() => true));
    if (!goesOn) return false;
    giveUp(work);
  }
  return true;
}

let asked: Promise<boolean> | undefined;

/** Asks whoever leaves a film into which something still comes. They wait, or stop it. False: they stay. Who is impatient is asked once. */
export const mayStopComing = (ask: AskPerson, ...works: readonly (keyof typeof COMING)[]): Promise<boolean> =>
  asked ??= askAbout(works, ask).finally(() => { asked = undefined; });
