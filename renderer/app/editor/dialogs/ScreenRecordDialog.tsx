/*
 * Lets the person choose a screen, the computer's sound and a microphone, then has the main
 * process record them. The sources are asked for once, when the dialog appears; until they arrive
 * there is no screen to choose and the start button is disabled. Starting closes the dialog at
 * once, while the recording counts as work under way until the main process tells that it has
 * ended.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import { invokeMain, listenMain } from '../../../bridge/invoke';
import { underWay } from '../../../model/saving/underWay';
import { Button, Dialog, SelectField, ToggleRow } from '../../../ui';
import { stopPlayback } from '../../player/transport';
import { simpleStore } from '../../store/simpleStore';

interface Monitor {
  index: number;
  /**
   * Goes back to the main process as it came; nothing here reads it.
   */
  hmonitor: unknown;
  name: string;
  left: number;
  top: number;
  width: number;
  height: number;
  primary: boolean;
}

interface Sources {
  monitors: Monitor[];
  microphones: { id: string; name: string }[];
}

/**
 * The place counts from 0, so a second screen without a name reads like "Screen 2, 1920 × 1080".
 */
const monitorName = ({ name, width, height, primary }: Monitor, place: number) =>
  `${name || t('Screen {n}', { n: place + 1 })}, ${width} × ${height}${primary ? ` (${t('main')})` : ''}`;

export function ScreenRecordDialog({ onClose }: { onClose(): void }) {
  const [{ monitors, microphones }, setSources] = useState<Sources>({ monitors: [], microphones: [] });
  // A place in the list of monitors, not a monitor's own index, which is sent along separately.
  const [screen, setScreen] = useState(0);
  const [systemAudio, setSystemAudio] = useState(true);
  const [microphone, setMicrophone] = useState('');
  useEffect(() => {
    let shown = true;
    invokeMain<Sources>('rec:sources').then((sources) => {
      // The dialog may have been closed before the answer came.
      if (!shown) return;
      setSources(sources);
      // If no screen is marked as primary, findIndex gives -1, and the first screen is chosen
      // instead.
      setScreen(Math.max(0, sources.monitors.findIndex(({ primary }) => primary)));
    }, (error: unknown) => simpleStore.toast('error', hostErrorMessage(error)));
    return () => { shown = false; };
  }, []);

  const start = () => {
    // The button is disabled while the list is empty, so there is a monitor at this place.
    const { index, hmonitor, left, top, width, height } = monitors[screen]!;
    onClose();
    // Behind the recorded screen, the film would be heard in it.
    stopPlayback();
    // The choice of no microphone is sent as null.
    const spec = { source: { kind: 'monitor', index, hmonitor, left, top, width, height }, systemAudio, microphone: microphone || null, fps: 30 };
    underWay('recording', async () => {
      await invokeMain('rec:start', spec);
      // The first notice removes its own listener and resolves the promise. Without this wait, the
      // work would count as done as soon as the recording had begun.
      await new Promise((resolve) => { const end = listenMain('notify:recorded', () => resolve(end())); });
    }).catch((error: unknown) => {
      simpleStore.toast('error', t('The recording could not start: {reason}', { reason: hostErrorMessage(error) }));
    });
  };
  return (
    <Dialog
      open title={t('Record the screen')} onClose={onClose}
      actions={(
        <>
          <Button variant="ghost" onClick={onClose}>{t('Cancel')}</Button>
          <Button variant="primary" icon="record" disabled={monitors.length === 0} onClick={start}>{t('Start recording')}</Button>
        </>
      )}
    >
      <div className="editor-record">
        <SelectField
          label={t('Screen{recorded}', { recorded: null })} value={String(screen)} onChange={(event) => setScreen(Number(event.target.value))}
          options={monitors.map((monitor, place) => ({ value: String(place), label: monitorName(monitor, place) }))}
        />
        <ToggleRow label={t('Sound from this PC')} checked={systemAudio} onChange={setSystemAudio} />
        <SelectField
          label={t('Microphone')} value={microphone} onChange={(event) => setMicrophone(event.target.value)}
          options={[{ value: '', label: t('No microphone') }, ...microphones.map(({ id, name }) => ({ value: id, label: name }))]}
        />
        <p className="mv-hint">
          {t('The editor steps aside while you record. Stop in the small window at the top; the recording is added to the end of your film.')}
        </p>
      </div>
    </Dialog>
  );
}
