import { useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { classes, Icon, ProgressBar } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import type { SimpleExportJob, SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { ExportsDialog } from './dialogs/ExportsDialog';
import './exportStatus.css';

function words({ name, stage, state }: SimpleExportJob, pct: number): string {
  if (state === 'done') return t('{name}: done', { name });
  if (state === 'failed') return t('{name}: failed', { name });
  return stage ? t('Exporting {name}: {stage}, {pct}%', { name, stage, pct }) : t('Exporting {name}, {pct}%', { name, pct });
}

/** The exports that the editor in front doesn't show in another way. */
const shownHere = ({ exports, mode }: SimpleState) => (mode === 'advanced' ? exports.filter(({ isAdvanced }) => !isAdvanced) : exports);

function newest(state: SimpleState): SimpleExportJob | undefined {
  const exports = shownHere(state);
  return exports.find((job) => job.state === 'running' && !job.isWaiting) ?? exports[0];
}

const newestEnded = () => shownHere(simpleStore.get()).find(({ state }) => state !== 'running')?.id;

/** The newest export that is being made, or how it ended, until somebody has looked. Leads to all of them. */
export function ExportStatus() {
  const [seen, setSeen] = useState(newestEnded);
  const [showsAll, setShowsAll] = useState(false);
  const job = useStore(newest);
  const open = () => {
    setSeen(newestEnded());
    setShowsAll(true);
  };
  return (
    <>
      {job && job.id !== seen && job.state !== 'cancelled' && <ExportButton job={job} onClick={open} />}
      <ExportsDialog open={showsAll} onClose={() => setShowsAll(false)} />
    </>
  );
}

function ExportButton({ job, onClick }: { job: SimpleExportJob; onClick(): void }) {
  const { state, frame, total } = job;
  const share = frame / Math.max(1, total);
  return (
    <div role="status">
      <button type="button" className={classes('editor-export', `is-${state}`)} data-tip={t('Show all exports')} onClick={onClick}>
        {state !== 'running' && <Icon name={state === 'done' ? 'success' : 'error'} size={14} />}
        <span className="mv-cut">{words(job, Math.round(share * 100))}</span>
        {state === 'running' && <ProgressBar label={t('Exporting {name}', { name: job.name })} value={share} />}
      </button>
    </div>
  );
}
