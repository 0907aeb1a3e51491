import { actLikeAProgram } from '../../desktop-shell/page/browserManners';
import { HostConnection } from '../../desktop-shell/page/connection';
import { followDragAreas } from '../../desktop-shell/page/dragAreas';
import { followFiles, pathOf } from '../../desktop-shell/page/filePaths';
import { isEventName } from './events';

/**
 * Loaded by every page before its own scripts. It gives the page one object, `movri`, which is its only way to the
 * main process.
 */
const connection = new HostConnection();
const { platform, requests, devtools } = connection.start;
const allowed: ReadonlySet<string> = new Set(requests);

followFiles(connection);
followDragAreas(connection);
actLikeAProgram({ devtools, openExternal: (url) => connection.openExternal(url), paste: () => connection.paste() });

const bridge = Object.freeze({
  platform,
  invoke: (name: string, payload?: unknown): Promise<unknown> => (
    allowed.has(name) ? connection.request(name, payload) : Promise.reject(new Error(`channel not allowed: ${name}`))
  ),
  on: (event: string, listener: (payload: unknown) => void): (() => void) => (
    isEventName(event) ? connection.on(event, listener) : () => undefined
  ),
  pathForFile: pathOf,
});

Object.defineProperty(globalThis, 'movri', { value: bridge });
