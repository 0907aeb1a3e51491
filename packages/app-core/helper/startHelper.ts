import { spawn } from 'node:child_process';
import type { Duplex } from 'node:stream';
import { t } from '../i18n/translator';
import { HelperClient, HelperError } from './client';
import { READY } from './messages';

/** How long a helper may take to end its jobs before it is killed. */
const PATIENCE_MS = 6000;
/** How long it may take to say that it is ready. */
const START_MS = 10_000;

export interface StartedHelper {
  client: HelperClient;
  /** Drops the connection and ends the program; settles when it is gone. */
  stop(): Promise<void>;
}

/** How to start the helper program: a script runs in this program's own Node. */
export function helperCommand(program: string, args: readonly string[]): [command: string, args: string[]] {
  return /\.[cm]?js$/.test(program) ? [process.execPath, [program, ...args]] : [program, [...args]];
}

/**
 * Starts the helper program and speaks with it over a pipe that only the two of them hold. On failure nothing is left
 * running.
 */
export async function startUserHelper(
  program: string, environment: NodeJS.ProcessEnv, extra: readonly string[] = [], startMs = START_MS,
): Promise<StartedHelper> {
  const child = spawn(...helperCommand(program, ['serve', ...extra]), {
    env: environment, stdio: ['ignore', 'ignore', 'ignore', 'pipe'], windowsHide: true,
  });
  const gone = new Promise<void>((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
  const failed = new Promise<never>((_, reject) => {
    const fail = (reason: string) => reject(new HelperError(-2, t('MOVRI-APP-1002: the helper could not start ({reason})', { reason })));
    child.once('error', (error: NodeJS.ErrnoException) => fail(error.code ?? error.message));
    child.once('exit', (code, signal) => fail(signal ?? `exit code ${code}`));
  });
  const client = new HelperClient(child.stdio[3] as Duplex);
  const ready = new Promise<void>((resolve) => {
    client.on('notification', (method) => { if (method === READY) resolve(); });
  });
  failed.catch(() => {});
  const onExit = () => {
    client.destroy();
    child.kill();
  };
  process.once('exit', onExit);
  void gone.then(() => process.off('exit', onExit));
  const stop = async () => {
    client.destroy();
    child.kill();
    const impatient = setTimeout(() => child.kill('SIGKILL'), PATIENCE_MS);
    await gone;
    clearTimeout(impatient);
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new HelperError(-1, t('helper not reachable: {reason}', { reason: t('it does not answer') }))), startMs);
  });
  try {
    await Promise.race([ready, failed, late]);
    return { client, stop };
  } catch (error) {
    await stop();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}
