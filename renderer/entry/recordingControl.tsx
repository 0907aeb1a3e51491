import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { t } from '../../packages/app-core/i18n/translator';
import { faultIn } from '../bridge/faults';
import { formatTime } from '../bridge/formatTime';
import { invokeMain, listenMain } from '../bridge/invoke';
import { Button, classes, IconButton } from '../ui';
import './recordingControl.css';

/** What the helper program says about the recording, every half second. */
interface RecordingReport {
  status?: {
    paused?: boolean;
    /** Elapsed recording time. */
    seconds?: number;
    /** The microphone has gone, and there is no other. */
    mute?: boolean;
  };
}

/** The result shows in the next report, and a failure in its absence. */
const tell = (request: string) => void invokeMain(request).catch(faultIn(request));

export function RecordingControl() {
  const [report, setReport] = useState<RecordingReport>({});
  const [stopping, setStopping] = useState(false);
  useEffect(() => listenMain<RecordingReport>('notify:rec', setReport), []);
  const { paused = false, seconds = 0, mute = false } = report.status ?? {};
  return (
    <main className="mv-recording">
      <span className={classes('mv-recording-dot', paused && 'is-paused')} />
      <span className="mv-recording-time" aria-live="off">{formatTime(seconds)}</span>
      {mute && <span className="mv-recording-mute" role="alert">{t('No microphone')}</span>}
      <IconButton
        icon={paused ? 'record' : 'pause'} label={paused ? t('Resume recording') : t('Pause recording')}
        onClick={() => tell('rec:pause')}
      />
      <Button
        icon="stop" disabled={stopping}
        onClick={() => {
          setStopping(true);
          tell('rec:stop');
        }}
      >
        {t('Stop')}
      </Button>
    </main>
  );
}

/** Fills the small window that stays on the screen while it is recorded. */
export function mountHud(root: HTMLElement): void {
  document.documentElement.dataset.theme = 'dark';
  createRoot(root).render(<RecordingControl />);
}
