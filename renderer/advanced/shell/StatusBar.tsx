/*
 * Shows the program's state in one line: busy or idle, the latest status text, the running export
 * and the FFmpeg in use. Parts without a text are left out, and the export's text is a button that
 * reveals the progress panel.
 */
import type { ReactNode } from 'react';
import { fixed, t } from '../../../packages/app-core/i18n/translator';
import type { ExportJob } from '../../../src/core/export/exportJob';
import type { HostInfo } from '../../../src/core/host/hostInfo';
import { Button, classes } from '../../ui';
import { useApp } from '../core/store/useApp';
import { revealPanel } from '../core/workspace/revealPanel';

/** How far the running export is, and how fast. */
function exportText(jobs: readonly ExportJob[]): string {
  // Only the first job at work is told of; waiting and finished ones give no text.
  const job = jobs.find(({ status }) => status === 'rendering' || status === 'encoding');
  if (!job) return '';
  const word = job.status === 'encoding' ? t('Encoding') : t('Rendering');
  // Progress runs from 0 to 1, so 0.426 reads 43%. The speed is left out while it is missing or
  // zero.
  return `${word} ${Math.round(job.progress * 100)}%${job.fps ? ` · ${t('{fps} fps', { fps: fixed(job.fps, 1) })}` : ''}`;
}

/** "FFmpeg 5.1.6 (GPL)" */
function ffmpegText({ ffmpeg: { version, license } }: Pick<HostInfo, 'ffmpeg'>): string {
  const item = version.replace(/^ffmpeg version /, '').split(' ')[0];
  if (!item) return '';
  return license ? t('FFmpeg {item} ({license})', { item, license }) : t('FFmpeg {item}', { item });
}

export function StatusBar({ children }: { children?: ReactNode }) {
  const text = useApp((state) => state.statusText);
  const busy = useApp((state) => state.busy);
  // Selects the finished text rather than the jobs: progress that rounds to the same figures gives
  // an equal string.
  const running = useApp((state) => exportText(state.exportJobs));
  const ffmpeg = useApp(({ info }) => (info ? ffmpegText(info) : ''));
  return (
    <footer className="advanced-status">
      <i className={classes(busy && 'is-busy')} role="img" aria-label={busy ? t('Busy') : t('Idle')} />
      <span className="mv-cut" role="status">{text}</span>
      {running && <Button variant="ghost" size="sm" onClick={() => revealPanel('progress')}>{running}</Button>}
      {children}
      {ffmpeg && <span>{ffmpeg}</span>}
    </footer>
  );
}
