/*
 * Gathers the handlers of every service group into one table for the main process. The services
 * pass through a single HostRequests, which can then tell whether they are done, while the
 * handlers of the exports are added as they are. Where two groups use the same name, the later
 * spread wins.
 */
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { dialogServices } from './dialogs';
import { Exports } from './exports';
import { folderServices } from './folders';
import { HostRequests } from './hostRequests';
import { infoServices } from './info';
import { decodingServices } from './media/decoding';
import { mediaFileServices } from './media/files';
import { preferenceServices } from './preferences';
import { projectFileServices } from './projectFiles';
import { windowServices } from './window';

/** What the main process does for the advanced editor, one file a group. */
export function createHost(context: MainContext): { handlers: RequestHandlers; isIdle(): Promise<boolean>; dispose(): Promise<void> } {
  const requests = new HostRequests(context.activity);
  const exports = new Exports(context);
  return {
    handlers: {
      ...requests.handlers({
        ...infoServices(context),
        ...dialogServices(context),
        ...folderServices(),
        ...projectFileServices(context),
        ...preferenceServices(context),
        ...windowServices(context),
        ...decodingServices(context),
        ...mediaFileServices(),
        ...exports.services,
      }),
      ...exports.handlers,
    },
    // Exports are looked at twice, because one may begin while areDone is awaited. The first look
    // spares that wait when an export is already running.
    isIdle: async () => exports.isIdle && await requests.areDone() && exports.isIdle,
    dispose: exports.dispose,
  };
}
