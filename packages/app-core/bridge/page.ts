import { HostConnection } from '../../desktop-shell/page/connection';
import { isEventName } from './events';

/**
 * Loaded by every page before its own scripts. It gives the page one object, `movri`, which is its only way to the
 * main process.
 */
const connection = new HostConnection();
const { platform, requests } = connection.start;
const allowed: ReadonlySet<string> = new Set(requests);
const paths = new WeakMap<File, string>();

const bridge = Object.freeze({
  platform,
  invoke: (name: string, payload?: unknown): Promise<unknown> => (
    allowed.has(name) ? connection.request(name, payload) : Promise.reject(new Error(`channel not allowed: ${name}`))
  ),
  on: (event: string, listener: (payload: unknown) => void): (() => void) => (
    isEventName(event) ? connection.on(event, listener) : () => undefined
  ),
  pathForFile: (file: File): string => paths.get(file) ?? '',
});

Object.defineProperty(globalThis, 'movri', { value: bridge });
