import { t } from '../../packages/app-core/i18n/translator';
import type { MessageOptions } from '../../packages/desktop-shell/dialogTypes';
import { NAME } from './product';

/** What closing the editor window would end or lose. */
export interface UnfinishedWork {
  unsaved: boolean;
  /** How many exports are running. */
  exports: number;
  /** Files are being copied for another place. */
  copies?: boolean;
}

/** What the window says of its work, null for none; only changes when it says nothing that makes sense. */
export function readUnfinishedWork(payload: unknown): UnfinishedWork | null {
  if (payload === null) return null;
  const { unsaved, exports, copies } = (payload ?? {}) as { unsaved?: unknown; exports?: unknown; copies?: unknown };
  return typeof exports === 'number' && (exports > 0 || copies === true) ? { unsaved: unsaved === true, exports, copies: copies === true } : UNSAVED;
}

/** Taken for granted of a page that doesn't say what it has. */
const UNSAVED: UnfinishedWork = { unsaved: true, exports: 0 };
/** A long film takes its time to be written. */
const PATIENCE_MS = 5000;

/** What the page says of its work once it was refused to close, behind a copy of that work. */
export class LastWords {
  say: (work: UnfinishedWork | null) => void = () => undefined;

  hear(): Promise<UnfinishedWork | null> {
    return new Promise((resolve) => {
      this.say = resolve;
      setTimeout(resolve, PATIENCE_MS, UNSAVED);
    });
  }
}

/** Asks before the window closes on unfinished work. The first button closes it. */
export function closeQuestion({ unsaved, exports, copies }: UnfinishedWork): MessageOptions {
  const losses = [
    ...exports > 0 ? [t(
      '{n, plural, one {An export is still running. It stops when you close the editor.} other {# exports are still running. They stop when you close the editor.}}',
      { n: exports },
    )] : [],
    ...copies ? [t('Files are still being copied. Closing the editor stops that, and what hasn’t been copied is missing there.')] : [],
    ...unsaved ? [t('Your latest changes are not saved. A recovery copy is kept, so you can get them back when you open the editor again.')] : [],
  ];
  const stop = exports > 0 ? t('Close and stop exporting') : t('Close and stop copying');
  return {
    type: 'question',
    title: NAME,
    message: t('Close Movri Video Editor?'),
    detail: losses.join('\n\n'),
    buttons: [unsaved ? t('Close without saving') : stop, t('Cancel')],
    defaultId: 1,
    cancelId: 1,
  };
}
