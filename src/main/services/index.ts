import type { MainContext, Services } from '../context';
import { ExportFiles } from './exportFiles';
import { exportListServices } from './exportList';
import { fileDialogServices } from './fileDialogs';
import { fileServices } from './files';
import { Helper } from './helper';
import { mediaLookupServices } from './mediaLookup';
import { projectServices } from './projects';

/** Joins the areas of requests. */
export function createServices(context: MainContext): Services {
  const helper = new Helper(context);
  const exportFiles = new ExportFiles(context.activity);
  return {
    handlers: {
      ...projectServices(context),
      ...mediaLookupServices(context),
      ...exportFiles.handlers,
      ...exportListServices(context),
      ...fileServices(context),
      ...fileDialogServices(context),
      ...helper.handlers,
    },
    isBusy: async () => exportFiles.anyOpen,
    dispose: async () => {
      await Promise.all([exportFiles.discardAll(), helper.stop()]);
    },
  };
}
