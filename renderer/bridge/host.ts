import { t } from '../../packages/app-core/i18n/translator';
import { NO_ANSWER } from './faults';

/**
 * The advanced editor reaches its host services through one object that its root installs here. Rooms below it read the
 * object without knowing who made it.
 */

type Host = object;

let installed: Host | undefined;

/** Installs the host services, replacing what was there. */
export function setHost(services: Host | undefined): void {
  installed = services;
}

/** The installed host services, else those that the page itself carries, else undefined. */
export function maybeHost<Services extends Host = Host>(): Services | undefined {
  return (installed ?? (globalThis as unknown as { corvel?: Host }).corvel) as Services | undefined;
}

export const hasHost = (): boolean => maybeHost() !== undefined;

/** A stand-in for the host services that looks them up anew each time a member is read. */
export function hostAccess<Services extends Host>(): Services {
  return new Proxy({} as Services, {
    get(_, member) {
      const services = maybeHost();
      if (services) return Reflect.get(services, member) as unknown;
      throw new Error(
        `The editor is running without its host process, so ${String(member)} is unavailable. `
        + 'Media, export and saving need the desktop app.',
      );
    },
  });
}

export const host = hostAccess<Record<string, unknown>>();

/** The message of an error as a person reads it: without what a transport put before it, and in words for a file that is gone. */
export function hostErrorMessage(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  if (message === NO_ANSWER) return t('The file or its folder is not there any more. Is its disk still connected?');
  return message.replace(/^Error invoking remote method '[^']*': (?:Error: )?/, '');
}
