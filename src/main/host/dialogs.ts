/*
 * Answers the page's requests for open, save and message dialogs. What the page sends is untyped,
 * so each request is first reduced to texts, lists and flags, and then goes to the desktop's
 * dialogs. Open and save share one remembered folder, which lasts as long as the services made
 * here.
 */
import path from 'node:path';
import type { FileFilter } from '../../../packages/desktop-shell/dialogTypes';
import { PROJECT_FILE_TYPES } from '../../core/project/endings';
import type { MainContext } from '../context';
import { fieldsOf, listOf, safeFileName, textOf } from '../services/checks';
import { proposedFile } from '../services/fileDialogs';
import { readyProjectFolder } from '../services/projectFolder';
import type { HostService } from './hostRequests';

/**
 * Empty extensions are dropped. A filter left without any stays in the list, but can't make a
 * dialog count as one for projects.
 */
function filtersOf(given: unknown): FileFilter[] {
  return listOf(given).map(fieldsOf).map(({ name, extensions }) => ({ name: textOf(name), extensions: listOf(extensions).map(textOf).filter(Boolean) }));
}

export function dialogServices(context: MainContext): Record<string, HostService> {
  const { name, desktop: { dialogs } } = context;
  /** A name alone stands for a file in that folder, else among the person's projects. */
  const startOf = async (given: unknown, folder?: string) => {
    const start = textOf(given);
    // No text gives undefined, so that `??` in the open dialog can fall back to its usual folder.
    // An absolute path is used as it is.
    if (!start || path.isAbsolute(start)) return start || undefined;
    const name = safeFileName(start);
    // With the folder "/out", "film.mp4" becomes "/out/film.mp4".
    return folder ? path.join(folder, name) : proposedFile(context, name);
  };
  const areProjects = (filters: readonly FileFilter[]) => (
    filters.some(({ extensions }) => extensions.some((extension) => PROJECT_FILE_TYPES.includes(extension)))
  );
  /** Where the last file was saved that is no project: what is delivered together goes to one folder. */
  let deliveries: string | undefined;
  return {
    'dialog.open': async (options) => {
      const { title, defaultPath, filters: given, directory, multi } = fieldsOf(options);
      const filters = filtersOf(given);
      // Filters for projects win over `directory`. A dialog for other files gets no usual folder,
      // and a start that the page names comes before this one.
      const usual = areProjects(filters) ? await readyProjectFolder(context) : directory === true ? deliveries : undefined;
      return dialogs.open({
        title: textOf(title), start: await startOf(defaultPath) ?? usual, filters, folder: directory === true, multiple: multi === true,
      });
    },
    'dialog.save': async (options) => {
      const { title, defaultPath, filters: given } = fieldsOf(options);
      const filters = filtersOf(given);
      const savesProject = areProjects(filters);
      const chosen = await dialogs.save({ title: textOf(title), start: await startOf(defaultPath, savesProject ? undefined : deliveries), filters });
      // A cancelled dialog leaves the remembered folder as it was, and so does saving a project.
      if (chosen && !savesProject) deliveries = path.dirname(chosen);
      return chosen;
    },
    'dialog.message': (options) => {
      const { type, message, detail, buttons, defaultId } = fieldsOf(options);
      const labels = listOf(buttons).map(textOf);
      // An unknown type becomes undefined. The last button counts as cancelling: of three labels,
      // `cancelId` is 2. Without labels both fields are left out, and a default that is no number
      // becomes the first button.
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
