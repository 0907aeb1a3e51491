import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { ExportJob } from '../../../../src/core/export/exportJob';
import { faultIn } from '../../../bridge/faults';
import { Button, classes, EmptyState, ProgressBar } from '../../../ui';
import { host } from '../../core/host/hostAdapter';
import type { PanelViews } from '../../core/registry/panels';
import { useApp } from '../../core/store/useApp';
import '../browse/browse.css';
import './info.css';

const RUNNING: ReadonlySet<ExportJob['status']> = new Set(['queued', 'rendering', 'encoding']);

const STATUSES: Readonly<Record<ExportJob['status'], string>> = {
  queued: t('queued'), rendering: t('rendering'), encoding: t('encoding'), done: t('done'), failed: t('failed'), cancelled: t('cancelled'),
};

/** The exports, how far they are, and how to end them. */
function ProgressPanel() {
  const jobs = useApp((state) => state.exportJobs);
  if (jobs.length === 0) {
    return <EmptyState icon="gauge" title={t('No background work')} text={t('Exports and transcodes show their progress here.')} />;
  }
  return (
    <div className="browse-scroll">
      <table className="info-table info-jobs">
        <thead><tr><th>{t('Job')}</th><th>{t('Status')}</th><th>{t('Progress')}</th><td /></tr></thead>
        <tbody>
          {jobs.map(({ id, label, status, progress, fps, error }) => (
            <tr key={id}>
              <th className="mv-cut" dir="auto">{label}{error && <small>{error}</small>}</th>
              <td>{STATUSES[status]}</td>
              <td className={classes(status === 'failed' && 'is-failed')}>
                <ProgressBar label={label} value={progress} />
                {fps ? <small>{t('{fps} fps', { fps: fixed(fps, 1) })}</small> : null}
              </td>
              <td>
                {RUNNING.has(status) && (
                  <Button size="sm" variant="ghost" onClick={() => void host.exports.cancel(id).catch(faultIn('exports.cancel'))}>{t('Cancel')}</Button>
                )}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

export default { progress: ProgressPanel } satisfies PanelViews;
