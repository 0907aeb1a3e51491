import { dateText, t } from '../../packages/app-core/i18n/translator';

type Form = Intl.DateTimeFormatOptions;

const TIME: Form = { hour: '2-digit', minute: '2-digit' };
/** Two versions may have been saved within one minute. */
const EXACT_TIME: Form = { ...TIME, second: '2-digit' };
const DATE: Form = { day: 'numeric', month: 'short', year: 'numeric' };

/** A time of today. */
export const timeLabel = (ms: number): string => dateText(new Date(ms), TIME);

/** In lists: today and yesterday by name, with the time. */
function listed(ms: number, timeForm: Form, older: Form, now = new Date()): string {
  const moment = new Date(ms);
  const time = dateText(moment, timeForm);
  const day = moment.toDateString();
  if (day === now.toDateString()) return t('Today, {time}', { time });
  if (day === new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1).toDateString()) return t('Yesterday, {time}', { time });
  return dateText(moment, older);
}

/** When a project was last edited. */
export const editedLabel = (ms: number, now?: Date): string => listed(ms, TIME, DATE, now);

/** When something was made. */
export const madeLabel = (ms: number): string => listed(ms, TIME, { ...DATE, ...TIME });

/** When a version was saved. */
export const versionLabel = (ms: number): string => listed(ms, EXACT_TIME, { ...DATE, ...EXACT_TIME });

/** A moment within a sentence. */
export const momentLabel = (ms: number): string => dateText(new Date(ms), { ...DATE, ...TIME });
