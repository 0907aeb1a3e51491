import { t } from '../../../../packages/app-core/i18n/translator';
import { reportMistake, wasEnded } from '../../../bridge/faults';
import { hostErrorMessage } from '../../../bridge/host';
import { whenSomebodyIsHere } from '../../../ui';
import type { Offer, Toast } from '../state/notices';
import { set } from './store';

const MOST_TOASTS = 5;
const TOAST_MS = 4500;
const ERROR_MS = 9000;
const OFFER_MS = 12_000;
const STATUS_MS = 9000;

let count = 0;

/**
 * Tells the person something for a few seconds, and for longer where it offers something. Errors wait until there is somebody: an export
 * may fail at night.
 */
export function toast(kind: Toast['kind'], text: string, detail?: string, offer?: Offer): void {
  const notice: Toast = { id: `t${++count}`, kind, text, detail, offer, at: Date.now() };
  set(({ toasts }) => ({ toasts: [...toasts, notice].slice(-MOST_TOASTS) }));
  const end = () => endToast(notice.id);
  if (kind === 'error') whenSomebodyIsHere(() => setTimeout(end, ERROR_MS));
  else setTimeout(end, offer ? OFFER_MS : TOAST_MS);
}

export const endToast = (ended: string): void => set(({ toasts }) => ({ toasts: toasts.filter(({ id }) => id !== ended) }));

/** Tells the person why something failed, unless it was ended on purpose. `what` names it, should the program itself be at fault. */
export function tellFailure(what: string, error: unknown): void {
  if (wasEnded(error)) return;
  reportMistake(what, error);
  toast('error', hostErrorMessage(error));
}

let passing: ReturnType<typeof setTimeout> | undefined;

/** The status bar's words. `busy`: something goes on; what is over is told for a few seconds. */
export function setStatus(statusText: string, busy = false): void {
  clearTimeout(passing);
  set({ statusText, busy });
  if (!busy) passing = setTimeout(() => set({ statusText: t('Ready') }), STATUS_MS);
}
