import { t } from '../../../packages/app-core/i18n/translator';
import type { MadeFile, OpenFile } from '../../bridge/exportFile';
import { openFile } from '../../bridge/exportFile';
import { faultIn } from '../../bridge/faults';
import { baseName } from '../../bridge/files';
import { callHelper } from '../../bridge/helper';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { simpleStore } from '../store/simpleStore';
import { endTurn, takeTurn } from './filmTurns';

/** What an export's work may ask of its entry in the store. */
export interface RunningExport {
  id: string;
  /** Bytes of a file that is written in pieces. It gets its name only when it is whole. */
  openFile(target: string): Promise<OpenFile>;
  isCancelled(): boolean;
  /** Makes a film once few enough others are being made. */
  inTurn<Result>(work: () => Promise<Result>): Promise<Result>;
  /** A stage whose share is shown under a name of its own, before or after the frames. */
  beginStage(name: string): void;
  endStage(): void;
  /** 0 to 1 of a stage. */
  reportShare(share: number): void;
  reportFrames(progress: { frame: number; total: number; fps: number }): void;
  /** A temporary file that goes when the export has ended, however it ends. */
  removeLater(path: string): void;
}

export interface ExportEntry {
  /** The path asked for. */
  target: string;
  /** The line shown under the name. */
  preset: string;
  /** Frames of the film. */
  total: number;
  /** Frames that a second of it has. */
  rate?: number;
}

/** Frames between two reports. */
const REPORTED = 10;
let lastId = 0;

/** Two exports may begin within a millisecond. */
const newJobId = (): string => `x${lastId = Math.max(lastId + 1, Date.now())}`;

/** Does an export's work beside all else, and tells in the store how far it is and how it ended. Never fails. */
export async function runExport({ target, preset, total, rate }: ExportEntry, work: (job: RunningExport) => Promise<MadeFile>): Promise<void> {
  const id = newJobId();
  const cancelling = new AbortController();
  const isCancelled = () => cancelling.signal.aborted;
  const open = new Set<OpenFile>();
  const temporary: string[] = [];
  const update = (patch: Parameters<typeof simpleStore.updateExport>[1]) => simpleStore.updateExport(id, patch);

  const job: RunningExport = {
    id,
    isCancelled,
    inTurn: async (make) => {
      const turn = takeTurn(cancelling.signal);
      if (turn) {
        update({ isWaiting: true, stage: t('waiting for other exports') });
        await turn;
        update({ isWaiting: undefined, stage: undefined });
      }
      return make().finally(endTurn);
    },
    beginStage: (name) => update({ stage: name, frame: 0, fps: 0 }),
    endStage: () => update({ stage: undefined, frame: 0, fps: 0 }),
    reportShare: (share) => update({ frame: Math.round(share * total) }),
    reportFrames: (progress) => {
      if (progress.frame % REPORTED === 0 || progress.frame === progress.total) update(progress);
    },
    removeLater: (path) => { temporary.push(path); },
    openFile: async (path) => {
      const file = await openFile(path);
      open.add(file);
      return {
        ...file,
        finish: () => {
          open.delete(file);
          return file.finish();
        },
      };
    },
  };

  simpleStore.set({
    exports: [{
      id, name: baseName(target), target, preset, started: Date.now(), frame: 0, total, fps: 0, rate, state: 'running', cancel: () => cancelling.abort(),
    }, ...simpleStore.get().exports],
  });
  try {
    // Whether one may write there is told at once: a film may wait for others first, and a GIF or a sound comes there last.
    await openFile(target).then((file) => file.discard());
    const { output, bytes } = await work(job);
    // The file has its name: nothing is left to cancel.
    update({ cancel: undefined, stage: undefined, frame: total });
    await checkReadable(output);
    const name = baseName(output);
    const unlisted = await invokeMain('exports:add', { path: output, name, bytes, preset }).then(() => null, hostErrorMessage);
    update({ state: 'done', name, target: output, bytes, finished: Date.now() });
    if (unlisted === null) simpleStore.toast('info', t('{name} is ready.', { name }));
    else simpleStore.toast('error', t('{name} is ready, but not in the list of exports: {reason}', { name, reason: unlisted }));
  } catch (error) {
    for (const file of open) await file.discard().catch(faultIn('export:close'));
    const reason = hostErrorMessage(error);
    update({ state: isCancelled() ? 'cancelled' : 'failed', stage: undefined, error: reason, finished: Date.now(), cancel: undefined });
    if (!isCancelled()) simpleStore.toast('error', t('The export stopped: {reason}', { reason }));
  } finally {
    for (const path of temporary) await invokeMain('temp:remove', path).catch(faultIn('temp:remove'));
  }
}

/** A file that another program can't read is no film. */
async function checkReadable(path: string): Promise<void> {
  try {
    await callHelper('media.probe', { path });
  } catch (error) {
    throw new Error(t('The exported file could not be read back: {reason}', { reason: hostErrorMessage(error) }));
  }
}
