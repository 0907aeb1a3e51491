import { setTimeout as sleep } from 'node:timers/promises';
import { t } from '../../../packages/app-core/i18n/translator';
import type { RequestHandlers } from '../requests';
import { isAbsolutePath, listOf } from '../services/checks';

/** Answers one request of the advanced editor. Its arguments come from the window and are checked here. */
export type HostService = (...args: unknown[]) => unknown;

/** What must not begin while an update is prepared. */
const WRITING: ReadonlySet<string> = new Set([
  'exports.start', 'media.transcode', 'media.copyFile', 'media.exportStill', 'media.writeFile', 'media.appendFile',
]);

/** Saving is followed by small requests, such as one for the window's title. They get this long to end by themselves. */
const PATIENCE_MS = 1000;
const LOOK_AGAIN_MS = 20;

export function absolutePath(value: unknown): string {
  if (!isAbsolutePath(value)) throw new Error('not an absolute path');
  return value;
}

/** A number within limits, or the one for an argument that is absent. */
export function numberIn(value: unknown, what: string, least: number, most: number, otherwise?: number): number {
  if (value === undefined && otherwise !== undefined) return otherwise;
  if (typeof value !== 'number' || !(value >= least && value <= most)) throw new Error(`no such ${what}`);
  return value;
}

export function wholeIn(value: unknown, what: string, least: number, most: number, otherwise?: number): number {
  const number = numberIn(value, what, least, most, otherwise);
  if (!Number.isInteger(number)) throw new Error(`no such ${what}`);
  return number;
}

/** The road of the advanced editor's requests, which knows how many are being answered. */
export class HostRequests {
  private active = 0;

  constructor(private readonly activity: { readonly closing: boolean }) {}

  /** Whether none is being answered, now or in a moment. */
  async areDone(): Promise<boolean> {
    for (const end = performance.now() + PATIENCE_MS; this.active > 0 && performance.now() < end;) await sleep(LOOK_AGAIN_MS);
    return this.active === 0;
  }

  /** Services by group and name, such as "project.read", as requests that take their arguments as a list. */
  handlers(services: Readonly<Record<string, HostService>>): RequestHandlers {
    return Object.fromEntries(Object.entries(services).map(([name, service]) => [`sx:${name}`, (payload) => this.answer(name, service, payload)]));
  }

  private async answer(name: string, service: HostService, payload: unknown): Promise<unknown> {
    if (this.activity.closing && WRITING.has(name)) throw new Error(t('The update is being prepared. Try again after restarting.'));
    this.active++;
    try {
      return await service(...listOf(payload));
    } finally {
      this.active--;
    }
  }
}
