import path from 'node:path';
import type { FileFilter } from '../../../packages/desktop-shell/dialogTypes';
import type { MainContext } from '../context';
import { fieldsOf, listOf, safeFileName, textOf } from '../services/checks';
import { proposedFile } from '../services/fileDialogs';
import type { HostService } from './hostRequests';

function filtersOf(given: unknown): FileFilter[] {
  return listOf(given).map(fieldsOf).map(({ name, extensions }) => ({ name: textOf(name), extensions: listOf(extensions).map(textOf).filter(Boolean) }));
}

export function dialogServices(context: MainContext): Record<string, HostService> {
  const { name, desktop: { dialogs } } = context;
  /** A name alone stands for a file among the person's projects. */
  const startOf = async (given: unknown) => {
    const start = textOf(given);
    return !start || path.isAbsolute(start) ? start || undefined : proposedFile(context, safeFileName(start));
  };
  return {
    'dialog.open': async (options) => {
      const { title, defaultPath, filters, directory, multi } = fieldsOf(options);
      return dialogs.open({
        title: textOf(title), start: await startOf(defaultPath), filters: filtersOf(filters), folder: directory === true, multiple: multi === true,
      });
    },
    'dialog.save': async (options) => {
      const { title, defaultPath, filters } = fieldsOf(options);
      return dialogs.save({ title: textOf(title), start: await startOf(defaultPath), filters: filtersOf(filters) });
    },
    'dialog.message': (options) => {
      const { type, message, detail, buttons, defaultId } = fieldsOf(options);
      const labels = listOf(buttons).map(textOf);
      return dialogs.message({
        type: (['info', 'question', 'warning', 'error'] as const).find((known) => known === type),
        title: name,
        message: textOf(message),
        detail: textOf(detail),
        ...(labels.length > 0 && { buttons: labels, cancelId: labels.length - 1 }),
        defaultId: typeof defaultId === 'number' ? defaultId : 0,
      });
    },
  };
}
