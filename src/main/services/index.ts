import type { MainContext, Services } from '../context';
import { ExportFiles } from './exportFiles';
import { exportListServices } from './exportList';
import { fileDialogServices } from './fileDialogs';
import { fileServices } from './files';
import { Helper } from './helper';
import { mediaLookupServices } from './mediaLookup';
import { projectServices } from './projects';
import { Recording } from './recording';

/** Joins the areas of requests. */
export function createServices(context: MainContext): Services {
  const helper = new Helper(context);
  const recording = new Recording(context, (method, params) => helper.call(method, params));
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
      ...recording.handlers,
    },
    isBusy: async () => exportFiles.anyOpen || recording.isActive,
    dispose: async () => {
      await Promise.all([exportFiles.discardAll(), helper.stop()]);
    },
  };
}
