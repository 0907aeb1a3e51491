import { t } from '../../packages/app-core/i18n/translator';
import { thisComputer } from '../../packages/app-core/updater/computer';
import { needsAdministrator, scopeIn } from '../../packages/app-core/updater/environment';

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

/** Why this installation cannot be updated by the program itself, or null when it can. */
export function updateObstacle(marker = thisComputer.installMarker()): string | null {
  const scope = scopeIn(marker);
  if (scope === 'user') return null;
  return scope === 'machine' ? needsAdministrator() : t('This installation could not be verified. Use Official downloads.');
}
