import { useEffect, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { secondsToFrames } from '../../../../src/core/time/rational';
import { faultIn } from '../../../bridge/faults';
import { formatTime } from '../../../bridge/formatTime';
import { hostErrorMessage } from '../../../bridge/host';
import { invokeMain } from '../../../bridge/invoke';
import { addVoiceOver, takeName } from '../../../model/simple/addItem';
import { filmLength, seqOf } from '../../../model/simple/lanes';
import { ask, Button, Icon, IconButton, Meter, SelectField, useStore } from '../../../ui';
import { commitAndSelect } from '../../editing/commands';
import { importPaths } from '../../editing/importPaths';
import { silencePreview } from '../../player/preview';
import { playStart, seek, stopPlayback, togglePlay } from '../../player/transport';
import { simpleStore } from '../../store/simpleStore';
import { release, useMicrophones } from '../useMicrophones';
import type { VoiceRecording } from '../voiceRecorder';
import { expectVoice, hasUnkeptVoice, keepVoice, recordVoice, unkeptVoice } from '../voiceRecorder';

const LOUD = 0.9;

/** Milliseconds without a sign of life, after which the computer has slept. */
const SLEEP_MS = 10_000;

async function addRecording({ path, opening, startFrame, lead }: VoiceRecording): Promise<void> {
  const [item] = simpleStore.opening === opening ? await importPaths([path]) : [];
  if (!item) return;
  commitAndSelect(t('Record voice-over'), (draft) => {
    const take = draft.items[item.id]!;
    take.name = takeName(draft);
    return [addVoiceOver(draft, take, startFrame, secondsToFrames(lead, seqOf(draft).settings.timebase)).id];
  });
}

/** What was said stays until the person has made room on a full disk, or gives it up. */
async function tryAgain(recording: ReturnType<typeof recordVoice>, failure: unknown): Promise<void> {
  const isGivenUp = await ask<boolean>({
    title: t('Your voice-over isn’t in the film yet'),
    text: t('The recording could not be saved: {reason}', { reason: hostErrorMessage(failure) }),
    answers: [{ answer: true, label: t('Discard'), variant: 'ghost' }, { answer: false, label: t('Try again'), variant: 'primary', safe: true }],
  });
  if (!isGivenUp) await recording.stop().then(addRecording).catch((error: unknown) => tryAgain(recording, error));
}

/** Whether the playhead is at the film's end, or the film was closed. */
function isAtEnd(): boolean {
  const { playhead, project } = simpleStore.get();
  return project === null || playhead >= filmLength(seqOf(project)) - 1;
}

/** Measures a stream on every display frame, 0 to 1. Answers the end of it. */
function watchLevel(stream: MediaStream, report: (level: number) => void): () => void {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context, { fftSize: 1024 });
  context.createMediaStreamSource(stream).connect(analyser);
  const samples = new Float32Array(analyser.fftSize);
  let frame = 0;
  const measure = () => {
    analyser.getFloatTimeDomainData(samples);
    report(samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0));
    frame = requestAnimationFrame(measure);
  };
  measure();
  return () => {
    cancelAnimationFrame(frame);
    void context.close();
  };
}

/** What a microphone hears, and how loud that is, 0 to 1. */
function useMicrophone(input: string | undefined): { stream?: MediaStream; level: number } {
  const [stream, setStream] = useState<MediaStream>();
  const [level, setLevel] = useState(0);
  useEffect(() => {
    if (!input) return;
    let wanted = true;
    let opened: MediaStream | undefined;
    let endLevel = () => {};
    navigator.mediaDevices
      .getUserMedia({ audio: { deviceId: { exact: input }, echoCancellation: true, noiseSuppression: true } })
      .then((found) => {
        if (!wanted) return release(found);
        opened = found;
        setStream(found);
        endLevel = watchLevel(found, setLevel);
      })
      .catch((error: unknown) => { if (wanted) simpleStore.toast('error', hostErrorMessage(error)); });
    return () => {
      wanted = false;
      endLevel();
      release(opened);
      setStream(undefined);
    };
  }, [input]);
  return { stream, level };
}

/** Records a microphone while the film plays. `elapsed`: the seconds since that began; null while nothing is recorded. */
function useRecording(stream: MediaStream | undefined): { elapsed: number | null; record(): void } {
  const [started, setStarted] = useState<number | null>(null);
  const [elapsed, setElapsed] = useState(0);
  useEffect(() => {
    if (started === null) return undefined;
    let lastAwake = performance.now();
    const timer = setInterval(() => {
      const now = performance.now();
      // After a sleep of the computer, film and voice go on at different places.
      if (now - lastAwake > SLEEP_MS) void keepVoice();
      lastAwake = now;
      setElapsed((now - started) / 1000);
    }, 200);
    // A film that was paused, wound or begun anew is no longer in step with what is said. Behind its end one may go on speaking.
    let hasStopped = false;
    const end = simpleStore.subscribe(() => {
      hasStopped ||= !simpleStore.get().playing;
      if (hasStopped && !isAtEnd()) void keepVoice();
    });
    return () => {
      clearInterval(timer);
      end();
    };
  }, [started]);
  // Where the screen fails, what was said is in its own file at least.
  useEffect(() => () => void keepVoice(), []);

  const record = () => {
    if (!stream || hasUnkeptVoice()) return;
    // At its end the film begins anew, and what is said goes with it.
    seek(playStart());
    silencePreview(true);
    const recording = recordVoice(stream);
    expectVoice(async () => {
      setStarted(null);
      const finished = recording.stop();
      stopPlayback();
      silencePreview(false);
      await finished.then(addRecording).catch((error: unknown) => tryAgain(recording, error));
      void invokeMain('voice:kept').catch(faultIn('voice:kept'));
    });
    togglePlay();
    setElapsed(0);
    setStarted(performance.now());
  };
  return { elapsed: started === null ? null : elapsed, record };
}

/** Records the microphone from the playhead on while the film plays without sound. */
export function VoiceOverBar({ onClose }: { onClose(): void }) {
  const { inputs, look } = useMicrophones();
  const [chosen, setChosen] = useState('');
  const input = (inputs?.find(({ deviceId }) => deviceId === chosen) ?? inputs?.[0])?.deviceId;
  const { stream, level } = useMicrophone(input);
  const { elapsed, record } = useRecording(stream);
  const busy = elapsed !== null;
  // What was said before may still be on its way into the film.
  const isKeeping = useStore(unkeptVoice, hasUnkeptVoice);
  const close = <IconButton icon="close" label={t('Close voice-over')} onClick={() => { void keepVoice(); onClose(); }} />;
  if (inputs?.length === 0 && !busy) {
    return (
      <section className="editor-voice" aria-label={t('Voice-over')}>
        <Icon name="mic" />
        <span role="status">
          <strong>{t('No microphone is available.')}</strong> {t('Check that one is connected and that the system lets programs use it.')}
        </span>
        <Button icon="refresh" onClick={look}>{t('Look again')}</Button>
        {close}
      </section>
    );
  }
  return (
    <section className="editor-voice" aria-label={t('Voice-over')}>
      <Icon name="mic" />
      {busy && <i className="editor-voice__dot" />}
      <span className="mv-cut">
        {busy
          ? t('Recording {time}', { time: formatTime(elapsed, true) })
          : t('Records from the playhead while the video plays without sound.')}
      </span>
      <Meter label={t('Microphone level')} value={level} fill={Math.min(1, level * 1.4)} danger={level > LOUD} />
      {inputs && (
        <SelectField
          label={t('Microphone')} hideLabel size="sm" disabled={busy} value={input} onChange={(event) => setChosen(event.target.value)}
          options={inputs.map(({ deviceId, label }, n) => ({ value: deviceId, label: label || t('Microphone {n}', { n: n + 1 }) }))}
        />
      )}
      {busy
        ? <Button once icon="stop" onClick={() => void keepVoice()}>{t('Stop')}</Button>
        : <Button once icon="record" disabled={!stream || isKeeping} onClick={record}>{t('Record')}</Button>}
      {close}
    </section>
  );
}
