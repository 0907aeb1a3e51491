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
  /** Files are on their way into the film. */
  imports?: boolean;
  /** A tool works on the film. */
  tools?: boolean;
  /** The screen is recorded. */
  recording?: boolean;
}

/** Taken for granted of a page that doesn't say what it has. */
const UNSAVED: UnfinishedWork = { unsaved: true, exports: 0 };

/** What the window says of its work, null for none; only changes when it says nothing that makes sense. */
export function readUnfinishedWork(payload: unknown): UnfinishedWork | null {
  if (payload === null) return null;
  const said = (payload ?? {}) as Record<string, unknown>;
  const exports = typeof said.exports === 'number' ? Math.max(0, said.exports) : 0;
  const work = {
    unsaved: said.unsaved === true, exports, copies: said.copies === true, imports: said.imports === true, tools: said.tools === true,
    recording: said.recording === true,
  };
  return Object.values(work).some(Boolean) ? work : UNSAVED;
}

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
export function closeQuestion({ unsaved, exports, copies, imports, tools, recording }: UnfinishedWork): MessageOptions {
  const losses: [isLost: boolean | undefined, what: string, button: string][] = [
    [exports > 0, t(
      '{n, plural, one {An export is still running. It stops when you close the editor.} other {# exports are still running. They stop when you close the editor.}}',
      { n: exports },
    ), t('Close and stop exporting')],
    [recording, t('Your screen is still being recorded. Closing the editor stops that, and the recording is missing in your film.'), t('Close and stop recording')],
    [copies, t('Files are still being copied. Closing the editor stops that, and what hasn’t been copied is missing there.'), t('Close and stop copying')],
    [imports, t('Files are still being imported. Closing the editor stops that, and they are missing in your film.'), t('Close and stop importing')],
    [tools, t('A tool is still at work on your film. Closing the editor stops it, and its result is missing there.'), t('Close and stop the tool')],
    [unsaved, t('Your latest changes are not saved. A recovery copy is kept, so you can get them back when you open the editor again.'), t('Close without saving')],
  ];
  const lost = losses.filter(([isLost]) => isLost);
  const [, , button] = lost.at(unsaved ? -1 : 0)!;
  return {
    type: 'question',
    title: NAME,
    message: t('Close Movri Video Editor?'),
    detail: lost.map(([, what]) => what).join('\n\n'),
    buttons: [button, t('Cancel')],
    defaultId: 1,
    cancelId: 1,
  };
}
