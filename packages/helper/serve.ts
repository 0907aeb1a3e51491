import { appendFileSync, statSync, truncateSync } from 'node:fs';
import { Socket } from 'node:net';
import { parseArgs } from 'node:util';
import { noteUnfinishedIn } from '../app-core/files/unfinished';
import { useMediaToolsIn } from '../app-core/media/tools';
import { endAllJobs } from './jobs';
import { MATTE_METHODS } from './matte/matteMethods';
import { MEDIA_METHODS } from './mediaMethods';
import { onTimeToEnd } from './parentProcess';
import { endRecording, RECORDING_METHODS } from './recording/recordingMethods';
import { answerRequests } from './server';
import { SPEECH_METHODS } from './speech/speechMethods';

const LOG_LIMIT = 1_000_000;
/** The pipe to the editor that started this program. */
const EDITOR = 3;

/**
 * `serve [--log FILE] [--notes FOLDER]` does jobs that need native programs for the editor at the other end of the pipe, and
 * ends with it. The folder keeps notes of unfinished files.
 */
export function serve(args: readonly string[]): void {
  const { values, positionals } = parseArgs({
    args: [...args], allowPositionals: true, options: { log: { type: 'string' }, notes: { type: 'string' } },
  });
  if (positionals[0] !== 'serve') throw new Error('Usage: movri-helper serve [--log FILE] [--notes FOLDER]');
  if (values.notes) noteUnfinishedIn(values.notes);
  const connection = new Socket({ fd: EDITOR, readable: true, writable: true });
  if (process.env.MOVRI_FFMPEG_DIR) useMediaToolsIn(process.env.MOVRI_FFMPEG_DIR);

  function log(text: string): void {
    if (!values.log) return;
    try {
      if ((statSync(values.log, { throwIfNoEntry: false })?.size ?? 0) > LOG_LIMIT) truncateSync(values.log);
      appendFileSync(values.log, `${new Date().toISOString()} ${text}\n`);
    } catch {
      // A log that can't be written must not stop anyone's work.
    }
  }

  let ending = false;
  async function end(): Promise<void> {
    if (ending) return;
    ending = true;
    await Promise.allSettled([endAllJobs(), endRecording({})]);
    process.exit(0);
  }

  onTimeToEnd(() => void end());
  connection.on('error', () => {}).on('close', () => void end());
  process.on('unhandledRejection', (error) => log(`unexpected: ${String(error)}`));
  answerRequests(connection, { methods: { ...MEDIA_METHODS, ...MATTE_METHODS, ...SPEECH_METHODS, ...RECORDING_METHODS }, log });
  log(`started for process ${process.ppid}`);
}
