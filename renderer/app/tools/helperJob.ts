import type { SentFailure } from '../../../packages/app-core/i18n/messageError';
import { t, translateValue } from '../../../packages/app-core/i18n/translator';
import { faultIn } from '../../bridge/faults';
import { callHelper } from '../../bridge/helper';

const POLL_MS = 400;

interface JobStatus<Result> extends Partial<SentFailure> {
  state: string;
  /** In the job's own measure. */
  progress?: number;
  result?: Result;
}

export interface JobEnd<Result> {
  isCancelled: boolean;
  /** A cancelled job may have one too. */
  result?: Result;
}

/**
 * Lets the helper program do a job and waits for its end. `kind`: the first part of its methods' names. Fails with the
 * job's message.
 */
export async function runHelperJob<Result>(
  kind: 'bg' | 'cap', params: Readonly<Record<string, unknown>>,
  report: (progress: number) => void, isStopped: () => boolean,
): Promise<JobEnd<Result>> {
  const { job } = await callHelper<{ job: number }>(`${kind}.start`, params);
  try {
    for (;;) {
      await new Promise((resolve) => { setTimeout(resolve, POLL_MS); });
      if (isStopped()) await callHelper(`${kind}.cancel`, { job });
      const { state, progress = 0, message, values, result } = await callHelper<JobStatus<Result>>(`${kind}.status`, { job });
      report(progress);
      if (state === 'failed') throw new Error(message ? translateValue(message, values) : t('failed'));
      if (state === 'done' || state === 'cancelled') return { isCancelled: state === 'cancelled', result };
    }
  } finally {
    await callHelper(`${kind}.close`, { job }).catch(faultIn(`${kind}.close`));
  }
}
