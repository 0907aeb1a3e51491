import { dateText } from '../../../../packages/app-core/i18n/translator';

/** A moment of today as the system writes it. `at`: milliseconds since the epoch. */
export const timeOfDay = (at: number): string => dateText(new Date(at), { timeStyle: 'medium' });
