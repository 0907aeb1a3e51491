import { readFileSync } from 'node:fs';
import path from 'node:path';
import { t } from '../../packages/app-core/i18n/translator';

const PATIENCE_MS = 2000;

/** Asks the editor window whether an update may be installed now. No answer in time means no. */
export class UpdateSafety {
  private lastId = 0;
  private readonly waiting = new Map<number, (safe: boolean) => void>();

  constructor(
    private readonly send: (event: string, payload: unknown) => void,
    /** Whether the main process itself has nothing going on. */
    private readonly idle: () => Promise<boolean>,
  ) {}

  async isSafe(): Promise<boolean> {
    // Work may begin while the window thinks: look again afterwards.
    return await this.idle() && await this.ask() && await this.idle();
  }

  /** The window's answer: only the truth value counts, and only for a question that still waits. */
  answer(payload: unknown): void {
    const { id, safe } = (payload ?? {}) as { id?: unknown; safe?: unknown };
    if (typeof id === 'number') this.waiting.get(id)?.(safe === true);
  }

  private ask(): Promise<boolean> {
    const id = ++this.lastId;
    return new Promise<boolean>((resolve) => {
      const timer = setTimeout(resolve, PATIENCE_MS, false);
      this.waiting.set(id, (safe) => {
        clearTimeout(timer);
        resolve(safe);
      });
      this.send('update:safety', { id });
    }).finally(() => this.waiting.delete(id));
  }
}

const INSTALL_MARKER = 'movri-install.json';

/** Why this installation cannot be updated by the program itself, or null when it can. */
export function updateObstacle(folder = path.dirname(process.execPath)): string | null {
  let scope: unknown;
  try {
    scope = (JSON.parse(readFileSync(path.join(folder, INSTALL_MARKER), 'utf8')) as { scope?: unknown } | null)?.scope;
  } catch {
    scope = undefined;
  }
  if (scope === 'user') return null;
  return scope === 'machine'
    ? t('This installation needs administrator approval. Use Official downloads to update when background work has finished.')
    : t('This installation could not be verified. Use Official downloads.');
}
