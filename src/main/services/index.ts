/*
 * Joins the main process's services into one table of request handlers, with one answer to whether
 * work is going on and one way to end. The media tools are chosen first, then the objects that
 * keep state are made, while tidying runs alongside without being waited for. Recording calls the
 * same Helper that serves the window's requests, so both share one helper process.
 */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { useMediaToolsIn } from '../../../packages/app-core/media/tools';
import type { MainContext, Services } from '../context';
import { createHost } from '../host';
import { awakeService } from './awake';
import { ExportFiles, removeIntermediates } from './exportFiles';
import { exportListServices } from './exportList';
import { fileDialogServices } from './fileDialogs';
import { fileServices } from './files';
import { fontServices } from './fonts';
import { Helper } from './helper';
import { removeLeftovers } from './leftovers';
import { Library } from './library';
import { tidyMediaCache } from './mediaCache';
import { mediaLookupServices } from './mediaLookup';
import { projectServices } from './projects';
import { Recording } from './recording';

/** After the start, when the program has become quiet. */
const PREPARE_LIBRARY_MS = 15_000;

/** Uses the FFmpeg that a setting names or that the program brings along, else the system's. The helper follows. */
function findMediaTools(resources: string): void {
  const engine = path.join(resources, 'engine');
  // `||=` keeps a folder that is already set. The choice goes into the environment because Helper
  // passes process.env to the program it starts, so this must run before the first call to it.
  if (existsSync(engine)) process.env.MOVRI_FFMPEG_DIR ||= engine;
  if (process.env.MOVRI_FFMPEG_DIR) useMediaToolsIn(process.env.MOVRI_FFMPEG_DIR);
}

/** Joins the areas of requests. */
export function createServices(context: MainContext): Services {
  findMediaTools(context.folders.resources);
  const helper = new Helper(context);
  const recording = new Recording(context, (method, params) => helper.call(method, params));
  const exportFiles = new ExportFiles(context.activity, context.editor);
  void removeLeftovers(context.folders.userData).catch((error: unknown) => console.error(error));
  void tidyMediaCache(context.folders.userData).catch((error: unknown) => console.error(error));
  const library = new Library(context);
  const host = createHost(context);
  // Tests and measurements attach to the program, and this would disturb them.
  if (process.env.MOVRI_DEVTOOLS !== '1') setTimeout(() => void library.prepare(), PREPARE_LIBRARY_MS).unref();
  // A later spread replaces an earlier handler of the same name, so names must differ between the
  // areas.
  return {
    handlers: {
      ...awakeService(context),
      ...projectServices(context),
      ...mediaLookupServices(context),
      ...exportFiles.handlers,
      ...exportListServices(context),
      ...fileServices(context),
      ...fileDialogServices(context),
      ...fontServices(),
      ...host.handlers,
      ...library.handlers,
      ...helper.handlers,
      ...recording.handlers,
    },
    // The host is asked only when no export is open and no recording is active, since `||` stops
    // at the first true.
    isBusy: async () => exportFiles.anyOpen || recording.isActive || !await host.isIdle(),
    dispose: async () => {
      await Promise.all([exportFiles.discardAll(), host.dispose(), helper.stop()]);
      // Waits until exports are discarded and host and helper have ended; if one of these rejects,
      // this step doesn't run.
      await removeIntermediates(context.folders.userData);
    },
  };
}
