import { randomInt } from 'node:crypto';
import type { Params } from '../app-core/helper/messages';
import type { SentFailure } from '../app-core/i18n/messageError';
import { sentFailure } from '../app-core/i18n/messageError';
import { markMessage } from '../app-core/i18n/translator';
import { lastLine } from '../app-core/media/run';

export type JobState = 'running' | 'done' | 'failed' | 'cancelled';

/** A failed one tells why, for `translateValue`. */
export interface JobStatus<Result> extends Partial<SentFailure> {
  state: JobState;
  progress: number;
  result?: Result;
}

/** What a job's work may use. */
export interface JobControl {
  /** Aborted when the job is cancelled. The work then ends early, however it likes. */
  signal: AbortSignal;
  report(progress: number): void;
}

export type Work<Result> = (control: JobControl) => Promise<Result>;

interface Job {
  status: JobStatus<unknown>;
  control: AbortController;
  ended: Promise<void>;
}

// A helper that was started anew must not answer for the jobs of the one before.
let lastJob = randomInt(1_000_000_000);
const jobs = new Map<number, Job>();

export function startJob<Result>(work: Work<Result>): { job: number } {
  const control = new AbortController();
  const status: JobStatus<unknown> = { state: 'running', progress: 0 };
  const end = (state: JobState, rest: Partial<JobStatus<unknown>>) =>
    Object.assign(status, { state: control.signal.aborted ? 'cancelled' : state }, rest);
  const ended = work({ signal: control.signal, report: (progress) => { status.progress = progress; } }).then(
    (result) => void end('done', { result }),
    (error: unknown) => {
      const failure = sentFailure(error);
      end('failed', { ...failure, message: lastLine(failure.message) });
    },
  );
  jobs.set(++lastJob, { status, control, ended });
  return { job: lastJob };
}

/** A job that nobody knows any more has failed: its caller would otherwise wait for ever. */
const LOST: JobStatus<never> = { state: 'failed', progress: 0, message: markMessage('This job was lost. Please start it again.') };

export function jobStatus(params: Params): JobStatus<unknown> {
  return jobs.get(Number(params.job))?.status ?? LOST;
}

export function cancelJob(params: Params): null {
  jobs.get(Number(params.job))?.control.abort();
  return null;
}

/** Forgets a job, ending it first. Its last state tells the caller's records that it is over. */
export function closeJob(params: Params): { state: JobState } {
  const job = jobs.get(Number(params.job));
  job?.control.abort();
  jobs.delete(Number(params.job));
  return { state: job && job.status.state !== 'running' ? job.status.state : 'cancelled' };
}

/** Cancels everything and settles when all work has cleaned up after itself. */
export async function endAllJobs(): Promise<void> {
  const running = [...jobs.values()];
  for (const { control } of running) control.abort();
  await Promise.all(running.map(({ ended }) => ended));
}
