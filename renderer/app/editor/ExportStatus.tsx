import { useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { classes, Icon, ProgressBar } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import type { SimpleExportJob } from '../store/state';
import { useStore } from '../store/useStore';

function words({ name, stage, state }: SimpleExportJob, pct: number): string {
  if (state === 'done') return t('{name}: done', { name });
  if (state === 'failed') return t('{name}: failed', { name });
  return stage ? t('Exporting {name}: {stage}, {pct}%', { name, stage, pct }) : t('Exporting {name}, {pct}%', { name, pct });
}

const newestEnded = () => simpleStore.get().exports.find(({ state }) => state !== 'running')?.id;

/** The newest export that is being made, or how it ended, until somebody has looked. Leads to all of them. */
export function ExportStatus({ onOpen }: { onOpen(): void }) {
  const [seen, setSeen] = useState(newestEnded);
  const job = useStore(({ exports }) => exports.find(({ state, isWaiting }) => state === 'running' && !isWaiting) ?? exports[0]);
  if (!job || job.id === seen || job.state === 'cancelled') return null;
  const { state, frame, total } = job;
  const share = frame / Math.max(1, total);
  const open = () => {
    setSeen(newestEnded());
    onOpen();
  };
  return (
    <div role="status">
      <button type="button" className={classes('editor-export', `is-${state}`)} data-tip={t('Show all exports')} onClick={open}>
        {state !== 'running' && <Icon name={state === 'done' ? 'success' : 'error'} size={14} />}
        <span className="mv-cut" dir="auto">{words(job, Math.round(share * 100))}</span>
        {state === 'running' && <ProgressBar label={t('Exporting {name}', { name: job.name })} value={share} />}
      </button>
    </div>
  );
}
