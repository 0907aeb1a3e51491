import { appendFileSync, statSync, truncateSync } from 'node:fs';
import { KEY_VARIABLE } from '../app-core/helper/messages';
import { pipePath } from '../app-core/helper/socketPath';
import { useMediaToolsIn } from '../app-core/media/tools';
import { endAllJobs } from './jobs';
import { MATTE_METHODS } from './matte/matteMethods';
import { MEDIA_METHODS } from './mediaMethods';
import { readOptions } from './options';
import { onTimeToEnd } from './parentProcess';
import { recorder, RECORDING_METHODS } from './recording/recordingMethods';
import { startServer } from './server';
import { SPEECH_METHODS } from './speech/speechMethods';

const LOG_LIMIT = 1_000_000;

/** Serves jobs that need native programs to one running editor, and ends when the editor does. */
export async function serve(args: readonly string[]): Promise<void> {
  const options = readOptions(args);
  Object.assign(process.env, options.environment);
  const key = process.env[KEY_VARIABLE];
  delete process.env[KEY_VARIABLE];
  if (process.env.MOVRI_FFMPEG_DIR) useMediaToolsIn(process.env.MOVRI_FFMPEG_DIR);

  function log(text: string): void {
    if (!options.log) return;
    try {
      if ((statSync(options.log, { throwIfNoEntry: false })?.size ?? 0) > LOG_LIMIT) truncateSync(options.log);
      appendFileSync(options.log, `${new Date().toISOString()} ${text}\n`);
    } catch {
      // A log that can't be written must not stop anyone's work.
    }
  }

  let ending = false;
  async function end(): Promise<void> {
    if (ending) return;
    ending = true;
    await Promise.allSettled([endAllJobs(), recorder.dispose()]);
    process.exit(0);
  }

  onTimeToEnd(options.parent, () => void end());
  process.on('unhandledRejection', (error) => log(`unexpected: ${String(error)}`));

  await startServer({
    socket: pipePath(options.name),
    key,
    singleClient: options.singleClient,
    methods: { ...MEDIA_METHODS, ...MATTE_METHODS, ...SPEECH_METHODS, ...RECORDING_METHODS },
    onAlone: () => { if (options.singleClient) void end(); },
    log,
  });
  log(`started for process ${options.parent}`);
}
