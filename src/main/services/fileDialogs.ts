/*
 * Answers the window's requests for paths by opening the system's dialogs with translated titles,
 * filters and a place to start. Fields of a payload are read leniently, so missing ones fall back
 * to defaults instead of failing. Requests for one path answer null when nothing was chosen, those
 * for several an empty list.
 */
import path from 'node:path';
import { t } from '../../../packages/app-core/i18n/translator';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { baseNameOf, fieldsOf, textOf } from './checks';
import { MEDIA_EXT, expandMedia } from './mediaWalk';
import { readyProjectFolder } from './projectFolder';

/**
 * A function, so that the label is translated when a dialog opens and not when the module loads.
 */
const allFiles = () => ({ name: t('All files'), extensions: ['*'] });

/** Where a dialog proposes to save a project. It can't begin in a folder that nobody has made yet, and would lead somewhere else. */
export const proposedFile = async (context: MainContext, name: string): Promise<string> => path.join(await readyProjectFolder(context), name);

/** The dialogs that choose media, folders and export targets. */
export function fileDialogServices({ folders, desktop: { dialogs } }: MainContext): RequestHandlers {
  return {
    'dialog:import': () => dialogs.open({
      title: t('Import media'), multiple: true, filters: [{ name: t('Videos, photos and sound'), extensions: [...MEDIA_EXT] }, allFiles()],
    }),
    'dialog:importFolder': async () => expandMedia(await dialogs.open({ title: t('Import a folder'), folder: true })),
    'dialog:exportTarget': (payload) => {
      const { name, ext } = fieldsOf(payload);
      return dialogs.save({ title: t('Export video'), start: path.join(folders.videos, `${textOf(name) || 'Video'}.${textOf(ext) || 'mp4'}`) });
    },
    'dialog:locate': async (missing) => {
      // Splits at both kinds of slashes, so a path from another system works too: "C:\clips\beach"
      // gives "beach". That has no extension, so its filter becomes "*"; "beach.mp4" would give
      // "mp4".
      const name = baseNameOf(textOf(missing));
      const [file] = await dialogs.open({
        title: t('Find {name}', { name }),
        start: folders.videos,
        filters: [{ name, extensions: [path.extname(name).slice(1) || '*'] }, allFiles()],
      });
      return file ?? null;
    },
    'dialog:folder': async (start) => {
      const [folder] = await dialogs.open({ title: t('Choose a folder'), start: textOf(start) || folders.videos, folder: true });
      return folder ?? null;
    },
    'dialog:files': () => dialogs.open({ multiple: true }),
  };
}
