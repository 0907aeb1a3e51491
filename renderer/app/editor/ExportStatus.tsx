/*
 * Shows one export as a button in the editor and opens the dialog with all of them when it is
 * pressed. The store's list is first narrowed to the jobs this mode has to show; from those a
 * running job is picked, or failing that the one that finished last. The id of an ended job that
 * was already looked at is kept in local state, so its result stays hidden until another job takes
 * its place.
 */
import { useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { classes, Icon, ProgressBar } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import type { SimpleExportJob, SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { ExportsDialog } from './dialogs/ExportsDialog';
import './exportStatus.css';

/**
 * Anything neither done nor failed is worded as still exporting, with the stage put in only when
 * the job has one.
 */
function words({ name, stage, state }: SimpleExportJob, pct: number): string {
  if (state === 'done') return t('{name}: done', { name });
  if (state === 'failed') return t('{name}: failed', { name });
  return stage ? t('Exporting {name}: {stage}, {pct}%', { name, stage, pct }) : t('Exporting {name}, {pct}%', { name, pct });
}

/** The exports that the editor in front doesn't show in another way. */
const shownHere = ({ exports, mode }: SimpleState) => (mode === 'advanced' ? exports.filter(({ isAdvanced }) => !isAdvanced) : exports);

/** The last that came to an end by itself, whichever of them was begun first. */
const lastEnded = (state: SimpleState): SimpleExportJob | undefined => shownHere(state)
  .filter((job) => job.state === 'done' || job.state === 'failed')
  .reduce<SimpleExportJob | undefined>((last, job) => (last && (last.finished ?? 0) >= (job.finished ?? 0) ? last : job), undefined);

/**
 * A job waiting its turn is passed over, so a finished result can stay in view while others queue.
 * Of several running ones, the first in the list wins.
 */
const newest = (state: SimpleState): SimpleExportJob | undefined =>
  shownHere(state).find((job) => job.state === 'running' && !job.isWaiting) ?? lastEnded(state);

/** The newest export that is being made, or how the last one ended, until somebody has looked. Leads to all of them. */
export function ExportStatus() {
  // Starts with whatever had ended before this was mounted, so an old result isn't announced again
  // when the editor is opened.
  const [seen, setSeen] = useState(() => lastEnded(simpleStore.get())?.id);
  const [showsAll, setShowsAll] = useState(false);
  const job = useStore(newest);
  const open = () => {
    // Marks the last ended job and not the running one: pressing during an export leaves its
    // progress visible, and its result still shows afterwards.
    setSeen(lastEnded(simpleStore.get())?.id);
    setShowsAll(true);
  };
  return (
    <>
      {job && job.id !== seen && <ExportButton job={job} onClick={open} />}
      <ExportsDialog open={showsAll} onClose={() => setShowsAll(false)} />
    </>
  );
}

function ExportButton({ job, onClick }: { job: SimpleExportJob; onClick(): void }) {
  const { state, frame, total } = job;
  // Before the total is known it may be 0; dividing by at least 1 gives 0 instead of NaN. Frame 45
  // of 180 gives 0.25, shown as 25%.
  const share = frame / Math.max(1, total);
  return (
    <div role="status">
      <button type="button" className={classes('editor-export', `is-${state}`)} data-tip={t('Show all exports')} onClick={onClick}>
        {state !== 'running' && <Icon name={state === 'done' ? 'success' : 'error'} size={14} />}
        <span className="mv-cut mv-told">{words(job, Math.round(share * 100))}</span>
        {state === 'running' && <ProgressBar label={t('Exporting {name}', { name: job.name })} value={share} />}
      </button>
    </div>
  );
}
