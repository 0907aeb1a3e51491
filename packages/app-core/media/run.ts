import { spawn } from 'node:child_process';
import { environmentOf } from './tools';

export interface RunResult {
  /** 1 when the program ended without a code, as when it was killed. */
  code: number;
  stdout: Buffer;
  /** The end of what it wrote, at most 64,000 characters. */
  stderr: string;
}

const ERROR_LIMIT = 64_000;

/** Adds to a program's error text and keeps its end. */
export function appendErrorText(text: string, chunk: string): string {
  const all = text + chunk;
  return all.length > ERROR_LIMIT ? all.slice(-ERROR_LIMIT / 2) : all;
}

/** The last thing a program said: most often the reason for its failure. */
export function lastLine(text: string): string {
  return text.trim().split('\n').at(-1) ?? '';
}

/** Runs a program to its end, without a shell. Fails when it can't be started or writes more than `maxBuffer` bytes. */
export function run(command: string, args: readonly string[], maxBuffer = 256 * 1024 * 1024): Promise<RunResult> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'], env: environmentOf(command), windowsHide: true });
    const chunks: Buffer[] = [];
    let bytes = 0;
    let stderr = '';
    child.stdout.on('data', (chunk: Buffer) => {
      bytes += chunk.length;
      if (bytes <= maxBuffer) chunks.push(chunk);
      else {
        child.kill('SIGKILL');
        reject(new Error(`${command}: output exceeded ${maxBuffer} bytes`));
      }
    });
    child.stderr.setEncoding('utf8').on('data', (chunk: string) => { stderr = appendErrorText(stderr, chunk); });
    child.on('error', reject);
    child.on('close', (code) => resolve({ code: code ?? 1, stdout: Buffer.concat(chunks), stderr }));
  });
}
