import { t } from '../../../packages/app-core/i18n/translator';
import { framesToSeconds } from '../../../src/core/time/rational';
import { seqOf } from '../../model/simple/lanes';
import { createStore } from '../../model/store/store';
import { simpleStore } from '../store/simpleStore';
import { VoiceFile } from './voiceFile';

const TYPE = 'audio/webm;codecs=opus';

export interface VoiceRecording {
  /** Of its file. */
  path: string;
  /** Of the project that it was made for. */
  opening: number;
  /** Where the playhead stood. */
  startFrame: number;
  /** Seconds at the recording's start during which the picture didn't move yet. */
  lead: number;
}

/** What brings into the film what is or was said there. */
export const unkeptVoice = createStore<{ takes: readonly (() => Promise<void>)[] }>({ takes: [] });

/** Whether something is or was said that hasn't come into the film yet. */
export const hasUnkeptVoice = (): boolean => unkeptVoice.get().takes.length > 0;

/** Ends the recording that runs. Resolves once all that was said is in the film. */
export const keepVoice = async (): Promise<void> => void await Promise.all(unkeptVoice.get().takes.map((keep) => keep()));

/** Somebody speaks from now on. `end` brings that into the film. */
export function expectVoice(end: () => Promise<void>): void {
  let ended: Promise<void> | undefined;
  const keep = () => ended ??= Promise.resolve().then(end).finally(() => {
    unkeptVoice.set({ takes: unkeptVoice.get().takes.filter((take) => take !== keep) });
  });
  unkeptVoice.set({ takes: [...unkeptVoice.get().takes, keep] });
}

/** Records a microphone from now on. `stop` answers the recording. One whose microphone goes away is brought into the film at once. */
export function recordVoice(stream: MediaStream): { stop(): Promise<VoiceRecording> } {
  const recorder = new MediaRecorder(stream, { mimeType: TYPE, audioBitsPerSecond: 128_000 });
  const file = new VoiceFile(simpleStore.get().project?.name || t('Project'));
  recorder.addEventListener('dataavailable', ({ data }) => file.add(data));
  const stopped = new Promise<void>((resolve) => { recorder.addEventListener('stop', () => resolve(), { once: true }); });
  void stopped.then(keepVoice);

  const { opening } = simpleStore;
  const { playhead: startFrame, project } = simpleStore.get();
  const timebase = seqOf(project!).settings.timebase;
  let moved: number | undefined;
  const end = simpleStore.subscribe(() => {
    const { playhead } = simpleStore.get();
    if (moved === undefined && playhead > startFrame) {
      moved = performance.now() - framesToSeconds(playhead - startFrame, timebase) * 1000;
    }
  });
  recorder.start(500);
  // Its event comes once the screen has been drawn anew, long after the first sound.
  const began = performance.now();
  return {
    async stop() {
      end();
      if (recorder.state !== 'inactive') recorder.stop();
      await stopped;
      return {
        path: await file.finish(),
        opening,
        startFrame,
        lead: moved === undefined ? 0 : Math.max(0, moved - began) / 1000,
      };
    },
  };
}
