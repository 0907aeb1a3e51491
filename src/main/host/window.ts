/*
 * Turns requests from the page into calls on the editor window and the desktop. Payloads arrive as
 * unknown, so the handlers that use one narrow it first, with absolutePath, textOf or a strict
 * comparison with true. Opening a file has one more step: isProgram looks at its name and first
 * bytes before the desktop gets it.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import type { MainContext } from '../context';
import { textOf } from '../services/checks';
import type { HostService } from './hostRequests';
import { absolutePath } from './hostRequests';
import { isProgram } from './programFiles';

export function windowServices({ editor, desktop }: MainContext): Record<string, HostService> {
  return {
    'window.minimize': () => editor.minimize(),
    'window.maximize': () => editor.toggleMaximized(),
    'window.setFullScreen': (full) => editor.setFullScreen(full === true),
    'window.isFullScreen': () => editor.isFullScreen(),
    'window.setTitle': (title) => editor.setTitle(textOf(title)),
    // Desktops here have no mark for unsaved documents: the title carries it.
    'window.setDocumentEdited': () => undefined,
    'window.allowClose': () => editor.close(),
    'shell.openPath': async (file) => {
      const target = absolutePath(file);
      // Paths come from project files, which anybody may have written.
      if (await isProgram(target)) return t('This file is a program. It isn’t opened from here.');
      try {
        // Awaited inside the try, so that a rejected promise also reaches the catch.
        await desktop.openPath(target);
        return '';
      } catch (error) {
        // A failure to open is answered as text, like the refusal above, and doesn't reject the
        // request.
        return error instanceof Error ? error.message : String(error);
      }
    },
    'shell.showItemInFolder': (file) => desktop.showInFolder(absolutePath(file)),
    'shell.openExternal': (address) => desktop.openExternal(textOf(address)),
  };
}
