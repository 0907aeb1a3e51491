import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { HelperClient, HelperError } from './client';
import { KEY_VARIABLE } from './messages';
import { pipePath, sessionSocketName } from './socketPath';

const PASSED_ON = ['MOVRI_FFMPEG_DIR', 'MOVRI_MODELS_DIR'] as const;
/** How long a helper may take to end its jobs before it is killed. */
const PATIENCE_MS = 6000;

export interface StartedHelper {
  client: HelperClient;
  /** Drops the connection and ends the program; settles when it is gone. */
  stop(): Promise<void>;
}

/** How to start the helper program: a script runs in this program's own Node. */
export function helperCommand(program: string, args: readonly string[]): [command: string, args: string[]] {
  return /\.[cm]?js$/.test(program) ? [process.execPath, [program, ...args]] : [program, [...args]];
}

/** Starts the helper program and connects to it. On failure nothing is left running. */
export async function startUserHelper(
  program: string, product: string, environment: NodeJS.ProcessEnv, extra: readonly string[] = [],
): Promise<StartedHelper> {
  const name = sessionSocketName(product);
  const key = randomBytes(16).toString('hex');
  const args = ['serve', '--name', name, '--single-client', '--parent', String(process.pid), ...extra];
  for (const variable of PASSED_ON) if (environment[variable]) args.push('--env', `${variable}=${environment[variable]}`);
  const child = spawn(...helperCommand(program, args), {
    env: { ...environment, [KEY_VARIABLE]: key }, stdio: 'ignore', windowsHide: true,
  });
  const client = new HelperClient(pipePath(name), key);
  const gone = new Promise<void>((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
  const failed = new Promise<never>((_, reject) => {
    const fail = (reason: string) => reject(new HelperError(-2, `MOVRI-APP-1002: the helper could not start (${reason})`));
    child.once('error', (error: NodeJS.ErrnoException) => fail(error.code ?? error.message));
    child.once('exit', (code, signal) => fail(signal ?? `exit code ${code}`));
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
  try {
    await Promise.race([client.connect(), failed]);
    return { client, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}
