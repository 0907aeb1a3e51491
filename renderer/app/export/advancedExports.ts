import { t } from '../../../packages/app-core/i18n/translator';
import { firstFile, formatById } from '../../../src/core/export/exportFormats';
import type { ExportJob } from '../../../src/core/export/exportJob';
import { isPreview } from '../../../src/core/export/exportJob';
import { faultIn } from '../../bridge/faults';
import { invokeMain, listenMain } from '../../bridge/invoke';
import { simpleStore } from '../store/simpleStore';
import type { SimpleExportJob } from '../store/state';

const STATES: Readonly<Record<ExportJob['status'], SimpleExportJob['state']>> = {
  queued: 'running', rendering: 'running', encoding: 'running', done: 'done', failed: 'failed', cancelled: 'cancelled',
};

function entryOf({ id, label, settings, status, progress, error, bytes, queuedAt, finishedAt }: ExportJob): SimpleExportJob {
  const state = STATES[status];
  const isWaiting = status === 'queued';
  return {
    id, name: label, target: firstFile(settings), preset: formatById(settings.format).label, isAdvanced: true, state, error, bytes,
    started: queuedAt, finished: finishedAt, frame: Math.round(progress * 100), total: 100, fps: 0,
    ...isWaiting && { isWaiting, stage: t('waiting for other exports') },
    ...state === 'running' && { cancel: () => void invokeMain('sx:exports.cancel', [id]).catch(faultIn('sx:exports.cancel')) },
  };
}

/** Lists the exports of the advanced editor beside those begun here: they go on behind every screen. Answers the end of that. */
export const followAdvancedExports = (): (() => void) => listenMain<ExportJob[]>('progress:sx-exports', (jobs) => {
  const own = simpleStore.get().exports.filter(({ isAdvanced }) => !isAdvanced);
  const others = jobs.filter((job) => !isPreview(job)).map(entryOf);
  simpleStore.set({ exports: [...own, ...others].sort((a, b) => b.started - a.started) });
});
