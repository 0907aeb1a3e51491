import { t } from '../../../../packages/app-core/i18n/translator';
import type { Sequence } from '../../../../src/core/model/sequence';
import { reportMistake } from '../../../bridge/faults';
import { hostErrorMessage } from '../../../bridge/host';
import type { Watch } from '../../../media/analysis/measure';
import { underWay } from '../../../model/saving/underWay';
import { createStore } from '../../../model/store/store';
import type { WorkPlace } from '../../core/commands/laterWork';
import { workOn } from '../../core/commands/laterWork';
import { setStatus, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';

/** What is being analysed. */
interface Analysis {
  /** The id of a mask, of a title's clip or of the clip that is steadied. */
  subject: string;
  /** How much is done, 0 to 1. */
  share: number;
}

/** One at a time: it takes all that the computer has. Components read it. */
export const analysis = createStore<{ running: Analysis | null }>({ running: null });

let runs = 0;

/** Ends what is being analysed. It changes nothing. */
export function stopAnalysis(): void {
  runs++;
  analysis.set({ running: null });
}

interface Words {
  /** What the status bar says at first, and while it goes on. */
  begins: string;
  progress(share: number): string;
  failed: string;
}

/** While something is followed. */
export const TRACKING: Words = {
  begins: t('Tracking…'), progress: (share) => t('Tracking {value}%', { value: Math.round(share * 100) }), failed: t('Tracking stopped.'),
};

/** Puts a result into the film, as one step. Where it has no place any more, the person is told. */
type Keep = WorkPlace['mutate'];

/**
 * Follows a long analysis until it ends, is stopped, its project is closed or `find` finds nothing in any sequence: with the subject, its
 * Stop button has gone. `work` answers the status bar's last words; without any it is ready again.
 */
export async function analyse(
  subject: string, { begins, progress, failed }: Words, find: (sequence: Sequence) => unknown, work: (keep: Keep, watch: Watch) => Promise<string | undefined>,
): Promise<void> {
  if (analysis.get().running) return;
  const run = ++runs;
  let ending: string | undefined;
  analysis.set({ running: { subject, share: 0 } });
  setStatus(begins, true);
  await workOn(failed, (place) => underWay('tool', async (isWanted) => {
    const isThere = () => Object.values(getState().project.sequences).some(find);
    const isStopped = () => run !== runs || !isWanted() || !isThere();
    const report = (share: number) => {
      analysis.set({ running: { subject, share } });
      if (progress(share) !== getState().statusText) setStatus(progress(share), true);
    };
    const keep: Keep = (label, edit) => {
      // A result that changes nothing is no step, and kept all the same.
      let isKept = false;
      place.mutate(label, (project, sequence) => (isKept = edit(project, sequence) !== false));
      if (!isKept && place.isOpen()) toast('warning', t('The clip was changed or removed meanwhile. Please try again.'));
      return isKept;
    };
    try {
      ending = await work(keep, { report, isStopped });
    } catch (error) {
      reportMistake(failed, error);
      toast('error', failed, hostErrorMessage(error));
    }
  }, place.isOpen));
  // Another one may have begun since this was stopped.
  if (run === runs) analysis.set({ running: null });
  if (!analysis.get().running) setStatus(ending ?? t('Ready'));
}
