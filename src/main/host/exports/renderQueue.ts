import type { ExportJob } from '../../../core/export/exportJob';
import { isUnfinished } from '../../../core/export/exportJob';
import type { DrawnFilm, ExportHooks } from './exportHooks';
import { runExport } from './runExport';
import type { spawnFfmpeg } from './spawnFfmpeg';

interface Queued {
  job: ExportJob;
  film: DrawnFilm;
  /** Aborted once nobody wants anything of it any more. */
  ending: AbortController;
}

/** Runs exports one after the other, in the order in which they came. */
export class RenderQueue {
  private queued: Queued[] = [];
  private running: Promise<void> | undefined;

  constructor(
    /** For one job, which wants nothing more once the signal is aborted. */
    private readonly hooksFor: (job: ExportJob, signal: AbortSignal) => Omit<ExportHooks, 'onProgress'>,
    private readonly spawn: typeof spawnFfmpeg,
    private readonly onChange: (jobs: ExportJob[]) => void,
    /** For every job whose film is whole. Never fails. */
    private readonly onDone: (job: ExportJob) => Promise<number | undefined>,
  ) {}

  get isBusy(): boolean {
    return this.running !== undefined;
  }

  /** Copies, in the order in which they came. */
  list(): ExportJob[] {
    return this.queued.map(({ job }) => ({ ...job }));
  }

  add(job: ExportJob, film: DrawnFilm): void {
    this.queued.push({ job, film, ending: new AbortController() });
    this.report();
    this.running ??= this.pump().finally(() => { this.running = undefined; });
  }

  /** What has ended stays as it is. */
  cancel(id: string): void {
    this.end(this.queued.filter(({ job }) => job.id === id), { status: 'cancelled' });
  }

  /** Ends everything for a reason that nobody chose, and forgets what had ended before. */
  interrupt(error: string): void {
    this.clearFinished();
    this.end(this.queued, { status: 'failed', error });
  }

  /** Resolves when nothing unfinished is left of any job, or what is left keeps silent. */
  async cancelAll(): Promise<void> {
    for (const { job } of this.queued) this.cancel(job.id);
    await this.running;
  }

  clearFinished(): void {
    this.queued = this.queued.filter(({ job }) => isUnfinished(job));
    this.report();
  }

  private end(some: readonly Queued[], how: Pick<ExportJob, 'status' | 'error'>): void {
    const unfinished = some.filter(({ job }) => isUnfinished(job));
    for (const { job, ending } of unfinished) {
      Object.assign(job, how);
      ending.abort(new Error(how.status));
    }
    if (unfinished.length > 0) this.report();
  }

  private readonly report = (): void => this.onChange(this.list());

  private async pump(): Promise<void> {
    for (let next; (next = this.queued.find(({ job }) => job.status === 'queued'));) {
      const { job, film, ending } = next;
      await runExport(job, { ...this.hooksFor(job, ending.signal), onProgress: this.report }, this.spawn, film, ending);
      if (job.status === 'done') {
        job.bytes = await this.onDone(job);
        this.report();
      }
    }
  }
}
