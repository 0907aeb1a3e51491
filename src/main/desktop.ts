/*
 * Gathers the dialogs, opening, trash and clipboard functions of the shell into the one `Desktop`
 * object, and words the question asked before a file is replaced. Addresses leave by two ways:
 * `openLink` holds them against a list of hosts and doesn't wait, while `openExternal` takes any
 * https address and passes a failure on to its caller.
 */
import path from 'node:path';
import { factsOf } from '../../packages/app-core/media/mediaDisks';
import { isAllowedExternal } from '../../packages/app-core/pages/external';
import { t } from '../../packages/app-core/i18n/translator';
import { readFiles, writeText } from '../../packages/desktop-shell/clipboard';
import { createDialogs } from '../../packages/desktop-shell/dialogs';
import { openWithDesktop, showInFileManager } from '../../packages/desktop-shell/opening';
import { moveToTrash } from '../../packages/desktop-shell/trash';
import { isProjectFile } from '../core/project/endings';
import type { Desktop } from './context';
import { EXTERNAL_HOSTS, NAME } from './product';

/** Opens a link of a page in the system browser, when it leads where links may lead. */
export function openLink(url: string): void {
  // An address that isn't allowed is dropped silently. Nobody waits for the opening, so its
  // failure has to be caught here or it would be an unhandled rejection.
  if (isAllowedExternal(url, EXTERNAL_HOSTS)) openWithDesktop(url).catch((error: unknown) => console.error(error));
}

/** `attach` keeps a dialog's process above the editor window until the answered function is called. */
export function createDesktop(attach: (pid: number) => () => void): Desktop {
  // The question's texts are looked up each time it is asked. Its `defaultId` 1 is Cancel, so the
  // preselected answer keeps the file.
  return {
    dialogs: createDialogs({
      attach,
      isFolder: async (place) => (await factsOf(place))?.isDirectory() === true,
      replaceQuestion: (file) => ({
        type: 'question',
        title: NAME,
        message: t('Replace “{name}”?', { name: path.basename(file) }),
        detail: isProjectFile(file)
          ? t('A project with this name already exists in the folder. As it is now, it stays in Backups.')
          : t('A file with this name already exists in the folder. Its content will be lost.'),
        buttons: [t('Replace'), t('Cancel')],
        defaultId: 1,
      }),
    }),
    openPath: openWithDesktop,
    showInFolder: showInFileManager,
    // `new URL` throws on text that is no address, so `canParse` has to come first: such text is
    // ignored like an http address, without an error.
    openExternal: async (url) => { if (URL.canParse(url) && new URL(url).protocol === 'https:') await openWithDesktop(url); },
    moveToTrash,
    clipboard: { readFiles, writeText },
  };
}
