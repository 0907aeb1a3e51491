import { t } from '../../../packages/app-core/i18n/translator';

const TIME = { hour: '2-digit', minute: '2-digit' } as const;
const DATE = { day: 'numeric', month: 'short', year: 'numeric' } as const;
const MOMENT = { dateStyle: 'medium', timeStyle: 'short' } as const;
/** Two versions may have been saved within one minute. */
const EXACT_MOMENT = { dateStyle: 'medium', timeStyle: 'medium' } as const;

/** When a project was last edited: today and yesterday with the time, else the date. */
export function editedLabel(ms: number, now = new Date()): string {
  const edited = new Date(ms);
  const time = edited.toLocaleTimeString(undefined, TIME);
  const day = edited.toDateString();
  if (day === now.toDateString()) return t('Today, {time}', { time });
  if (day === new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1).toDateString()) return t('Yesterday, {time}', { time });
  return edited.toLocaleDateString(undefined, DATE);
}

/** A moment as a local date and time. */
export const momentLabel = (ms: number): string => new Date(ms).toLocaleString(undefined, MOMENT);

/** A moment to the second. */
export const exactMomentLabel = (ms: number): string => new Date(ms).toLocaleString(undefined, EXACT_MOMENT);
