import { t } from '../i18n/translator';

const FINISHED: ReadonlySet<unknown> = new Set(['done', 'failed', 'stopped', 'cancelled', 'complete', 'completed']);

const fieldOf = (record: unknown, name: string): unknown =>
  (typeof record === 'object' && record !== null ? (record as Record<string, unknown>)[name] : undefined);

/** Knows whether work is going on that an update must not interrupt, and refuses new work while one is prepared. */
export class UpdateActivity {
  private calls = 0;
  private readonly jobs = new Set<string>();
  /** A call failed: what it started may still be running. */
  private uncertain = false;
  private frozen = false;

  get closing(): boolean {
    return this.frozen;
  }

  get safe(): boolean {
    return this.calls === 0 && this.jobs.size === 0 && !this.uncertain;
  }

  freeze(frozen: boolean): void {
    this.frozen = frozen;
  }

  /** Runs one call of `method`, such as "media.transcode", and follows the jobs that it opens and closes. */
  async run<Result>(owner: string, method: string, params: unknown, call: () => Promise<Result>): Promise<Result> {
    if (this.frozen) throw new Error(t('The update is being prepared. Try again after restarting.'));
    const jobName = (number: number) => [owner, method.split('.')[0], number].join(':');
    this.calls++;
    try {
      const result = await call();
      const opened = fieldOf(result, 'job');
      if (typeof opened === 'number') this.jobs.add(jobName(opened));
      const named = fieldOf(params, 'job');
      if (typeof named === 'number' && FINISHED.has(fieldOf(result, 'state'))) this.jobs.delete(jobName(named));
      return result;
    } catch (error) {
      this.uncertain = true;
      throw error;
    } finally {
      this.calls--;
    }
  }
}
