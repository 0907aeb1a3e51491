import { t } from '../../../../packages/app-core/i18n/translator';
import { setStatus } from '../store/notices';

/**
 * Hands out jobs one after the other and counts them in the status bar, until they are done or given up.
 *
 *     for (const job of counted(jobs, (n, count) => t('Copying {n} of {count}', { n, count }))) await copy(job);
 */
export function* counted<Job>(jobs: readonly Job[], words: (number: number, count: number) => string): Generator<Job, void> {
  try {
    for (const [i, job] of jobs.entries()) {
      setStatus(words(i + 1, jobs.length), true);
      yield job;
    }
  } finally {
    setStatus(t('Ready'));
  }
}
