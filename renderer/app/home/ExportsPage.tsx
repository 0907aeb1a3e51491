/*
 * Shows exports in two groups: cards with progress for those still running, and a table for those
 * that ended. The store supplies this session's jobs, and the main process supplies a stored list
 * of finished files. Both feed the same table, where a file that a finished job already stands for
 * is left out of the stored list, so that it appears once. The list is a component of its own, and
 * the page adds the header.
 */
import { useEffect, useState } from 'react';
import type { ReactNode } from 'react';
import { fixed, t } from '../../../packages/app-core/i18n/translator';
import { madeLabel } from '../../bridge/dates';
import { faultIn } from '../../bridge/faults';
import { formatTime } from '../../bridge/formatTime';
import { invokeMain } from '../../bridge/invoke';
import { Button, EmptyState, ProgressBar } from '../../ui';
import { askDesktop } from '../editing/askDesktop';
import type { SimpleExportJob } from '../store/state';
import { useStore } from '../store/useStore';
import { PageHeader } from './PageHeader';

/** A finished export, as the main process lists it. */
interface StoredExport {
  /**
   * Identifies the export: it serves as the row's key and is compared with the targets of finished
   * jobs.
   */
  path: string;
  name: string;
  bytes: number;
  preset: string;
  /** Milliseconds since the epoch. */
  at: number;
}

/** How far an export is. Sound and GIFs aren't counted in pictures a second, so they show their share alone. */
function progressLabel({ frame, total, fps, rate }: SimpleExportJob): string {
  // At frame 30 of 120 this gives 25%. Math.max keeps a total of 0 from dividing by zero.
  if (!fps || !rate) return t('{pct}%', { pct: Math.round(frame / Math.max(1, total) * 100) });
  // Frames divided by rate give seconds of film, and fps divided by rate gives the speed. With
  // frame 300, total 900, rate 30 and fps 60, that is 10 seconds of 30 at 2.0× real time.
  return t('{done} of {total}, {speed}× real time', {
    done: formatTime(frame / rate), total: formatTime(total / rate), speed: fixed(fps / rate, 1),
  });
}

/**
 * What the "Made as" column says about an ended job: that it was cancelled, why it failed, or the
 * preset it was made with.
 */
function madeAs({ state, preset, error }: SimpleExportJob): string {
  if (state === 'cancelled') return t('Cancelled');
  return state === 'failed' ? t('Failed: {reason}', { reason: error ?? '' }) : preset;
}

/**
 * Card of one job that is running or waiting its turn. Cancel appears when the job brings a cancel
 * function, and without a total the bar gets null instead of a share.
 */
function RunningExport({ job }: { job: SimpleExportJob }) {
  return (
    <section className="home-card" aria-label={job.name}>
      <div className="home-card__row">
        <div>
          <strong className="mv-cut" dir="auto">{job.name}</strong>
          <p>{[job.preset, job.stage].filter(Boolean).join(' · ')}</p>
        </div>
        {job.cancel && <Button onClick={job.cancel}>{t('Cancel')}</Button>}
      </div>
      <ProgressBar size="lg" label={t('Exporting {name}', { name: job.name })} value={job.total ? job.frame / job.total : null} />
      <p className="mv-hint">{progressLabel(job)}</p>
    </section>
  );
}

/**
 * The fields that a job from the store and a stored export have in common, so that one row can
 * draw both.
 */
interface EarlierExportProps {
  name: string;
  preset: string;
  /**
   * When this is undefined, the size cell is left out and the preset cell spans two columns, which
   * keeps the later cells under their headings.
   */
  bytes?: number;
  at?: number;
  /** Where the finished file is. */
  path?: string;
}

/**
 * One table row. Without a path it has no Play or Show in folder, as for a cancelled or failed
 * job.
 */
function EarlierExport({ name, preset, bytes, at, path }: EarlierExportProps) {
  // The buttons that use this are drawn when there is a path, so the request has one to work on.
  const action = (request: 'shell:open' | 'shell:show', label: string): ReactNode => (
    <Button variant="ghost" size="sm" onClick={() => askDesktop(request, path)}>{label}</Button>
  );
  return (
    <tr>
      <td className="is-name"><div className="mv-cut" dir="auto">{name}</div></td>
      {/* Why an export failed may take some words. */}
      <td colSpan={bytes === undefined ? 2 : 1}>{preset}</td>
      {bytes !== undefined && <td className="is-end">{t('{size} MB', { size: fixed(bytes / 1e6, 1) })}</td>}
      <td className="home-when">{at !== undefined && madeLabel(at)}</td>
      <td className="is-end">{path && <>{action('shell:open', t('Play'))}{action('shell:show', t('Show in folder'))}</>}</td>
    </tr>
  );
}

/** What is being exported, and what was. */
export function ExportsList() {
  const jobs = useStore((state) => state.exports);
  const [stored, setStored] = useState<StoredExport[]>([]);
  // Done, failed and cancelled jobs alike; they keep the order of the store and stand above the
  // stored ones.
  const ended = jobs.filter(({ state }) => state !== 'running');
  useEffect(() => {
    // Asked again when the number of jobs changes. A job that merely ends leaves the number as it
    // was, and its row comes from the store.
    void invokeMain<StoredExport[]>('exports:list').then(setStored).catch(faultIn('exports:list'));
  }, [jobs.length]);

  // In the order of their turns: none moves when it begins, with its Cancel under somebody's pointer.
  const running = jobs.filter(({ state }) => state === 'running').reverse();
  // Cancelled and failed jobs don't count here, so a stored export with the same path as one of
  // them keeps its row.
  const made = new Set(ended.filter(({ state }) => state === 'done').map(({ target }) => target));
  const earlier = stored.filter(({ path }) => !made.has(path));
  return (
    <>
      {running.map((job) => <RunningExport key={job.id} job={job} />)}
      {!running.length && !ended.length && !earlier.length && (
        <EmptyState icon="upload" title={t('No exports yet')} text={t('Open a project and choose Export video.')} />
      )}
      {(ended.length > 0 || earlier.length > 0) && (
        <section>
          <h2>{t('Earlier exports')}</h2>
          <table className="mv-table" aria-label={t('Earlier exports')}>
            <thead>
              <tr>
                <th>{t('Name')}</th><th>{t('Made as')}</th><th className="is-end">{t('Size')}</th><th>{t('When')}</th>
                <th><span className="mv-sr">{t('Actions')}</span></th>
              </tr>
            </thead>
            <tbody>
              {ended.map((job) => (
                <EarlierExport
                  key={job.id} name={job.name} preset={madeAs(job)} bytes={job.bytes} at={job.finished}
                  path={job.state === 'done' ? job.target : undefined}
                />
              ))}
              {earlier.map((one) => <EarlierExport key={one.path} {...one} />)}
            </tbody>
          </table>
        </section>
      )}
    </>
  );
}

export function ExportsPage() {
  return (
    <>
      <PageHeader title={t('Exports')} text={t('Videos you made from your projects. They keep exporting while you edit.')} />
      <ExportsList />
    </>
  );
}
