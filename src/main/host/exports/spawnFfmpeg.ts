import { createInterface } from 'node:readline';
import type { Writable } from 'node:stream';
import { startProgram } from '../../../../packages/app-core/media/programs';
import { DEFAULT_TOOLS } from '../../../../packages/app-core/media/tools';

/** One of the streams that a program reads. */
export interface ProgramInput {
  /** Resolves when more may come. False: the program takes no more, and its end tells why. */
  write(bytes: Uint8Array): Promise<boolean>;
  /** Nothing more comes. */
  end(): void;
}

/** The stream of the sound, as FFmpeg's arguments name it. Every system hands it on to the program that is started, and to no other. */
export const SOUND_PIPE = 'pipe:3';

/** An FFmpeg that is handed pictures and sound while they are made. */
export interface EncoderProcess {
  pictures: ProgramInput;
  sound: ProgramInput;
  kill(): void;
  /** The exit code, 1 when there is none. Never fails. */
  done: Promise<number>;
  /** Hears each line of the error output, also of those that write over each other. */
  onStderr(listener: (line: string) => void): void;
}

function inputOf(stream: Writable): ProgramInput {
  // Whoever writes hears of it.
  stream.on('error', () => undefined);
  return {
    write: (bytes) => new Promise((resolve) => { stream.write(bytes, (error) => resolve(!error)); }),
    end: () => { stream.end(); },
  };
}

/** It ends with this process. */
export function spawnFfmpeg(args: readonly string[]): EncoderProcess {
  const child = startProgram(DEFAULT_TOOLS.ffmpeg, args, ['pipe', 'ignore', 'pipe', 'pipe']);
  const lines = createInterface({ input: child.stderr!, crlfDelay: 0 });
  const done = new Promise<number>((resolve) => {
    child.once('error', () => resolve(1)).once('close', (code) => resolve(code ?? 1));
  });
  return {
    pictures: inputOf(child.stdin!),
    sound: inputOf(child.stdio[3] as Writable),
    kill: () => { child.kill('SIGKILL'); },
    done,
    onStderr: (listener) => { lines.on('line', listener); },
  };
}
