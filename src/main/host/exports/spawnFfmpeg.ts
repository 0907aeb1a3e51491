import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { startProgram } from '../../../../packages/app-core/media/programs';
import { DEFAULT_TOOLS } from '../../../../packages/app-core/media/tools';

/** An FFmpeg that takes pictures through its standard input. */
export interface EncoderProcess {
  /** Resolves when more may come. False: the program takes no more, and its end tells why. */
  write(bytes: Uint8Array): Promise<boolean>;
  /** Nothing more comes. */
  end(): Promise<void>;
  kill(): void;
  /** The exit code, 1 when there is none. Never fails. */
  done: Promise<number>;
  /** Hears each line of the error output, also of those that write over each other. */
  onStderr(listener: (line: string) => void): void;
}

/** It ends with this process. */
export function spawnFfmpeg(args: readonly string[]): EncoderProcess {
  const child = startProgram(DEFAULT_TOOLS.ffmpeg, args, ['pipe', 'ignore', 'pipe']);
  const input = child.stdin!;
  // Whoever writes hears of it.
  input.on('error', () => undefined);
  const lines = createInterface({ input: child.stderr!, crlfDelay: 0 });
  const done = new Promise<number>((resolve) => {
    child.once('error', () => resolve(1)).once('close', (code) => resolve(code ?? 1));
  });
  return {
    write: (bytes) => new Promise((resolve) => { input.write(bytes, (error) => resolve(!error)); }),
    end: async () => {
      if (input.destroyed) return;
      input.end();
      await Promise.race([once(input, 'close'), done]);
    },
    kill: () => { child.kill('SIGKILL'); },
    done,
    onStderr: (listener) => { lines.on('line', listener); },
  };
}
