import type { ChildProcess, StdioOptions } from 'node:child_process';
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { getPriority, setPriority } from 'node:os';
import path from 'node:path';
import { MessageError } from '../i18n/messageError';
import { remedyIn } from '../i18n/systemErrors';
import { markMessage } from '../i18n/translator';
import { appendErrorText, lastLine } from './run';
import { DEFAULT_TOOLS, environmentOf } from './tools';

/** The full path of a program on PATH, or null. */
export function programPath(name: string): string | null {
  const folders = (process.env.PATH ?? '').split(path.delimiter);
  return folders.map((folder) => path.join(folder, name)).find((file) => existsSync(file)) ?? null;
}

/** Of the system's priorities from −20 to 19: work that waits for what the person does now. */
const BACKGROUND = 10;

const guard = process.platform === 'linux' ? programPath('setpriv') : null;

/** Starts a program, in a folder if one is given, that ends with this process, even when this process is killed. */
export function startProgram(command: string, args: readonly string[], stdio: StdioOptions, cwd?: string): ChildProcess {
  const env = environmentOf(command);
  return guard
    ? spawn(guard, ['--pdeathsig', 'KILL', '--', command, ...args], { stdio, env, cwd })
    : spawn(command, args, { stdio, env, cwd, windowsHide: true });
}

/** Lets a program read what another one writes, which ends with it. */
export function handOn(writer: ChildProcess, reader: ChildProcess): void {
  writer.once('error', () => reader.kill());
  reader.once('close', () => writer.kill('SIGKILL'));
  // A reader that has heard enough ends first.
  writer.stdout!.pipe(reader.stdin!).on('error', () => undefined);
}

/** Of the states of a process: it runs, or waits for its turn, and it waits for a disk. */
const AT_WORK = /^[RD]$/;

/**
 * Changes from one call to the next while a program works, also where a busy computer lets it do next to nothing. One that
 * sleeps or was stopped always gives the same. What is only about to start is at work, as is everything where the system doesn't tell.
 */
export function workOf(program: ChildProcess | undefined): string {
  const now = String(performance.now());
  try {
    // Behind the program's name in brackets come the state and, as the 12th and 13th, hundredths of a second on the processor.
    const fields = readFileSync(`/proc/${program?.pid}/stat`, 'utf8').split(') ').at(-1)!.split(' ');
    return AT_WORK.test(fields[0]!) ? now : `${fields[11]} ${fields[12]}`;
  } catch {
    return now;
  }
}

export interface RunOptions {
  /** Aborted: the program is killed, and the call fails. */
  signal?: AbortSignal;
  /** Takes the standard output piece by piece. The program waits for a promise that it answers. */
  take?: (chunk: Buffer) => void | Promise<void>;
  /** Takes the error output as it comes. */
  hear?: (text: string) => void;
  /** The folder that the program runs in. */
  folder?: string;
  /** Starts a program whose output this one reads. */
  writer?: () => ChildProcess;
}

/** Runs a program to its end beside the person's work, at low priority. Fails with the last thing the program said. */
export async function runProgram(command: string, args: readonly string[], { signal, take, hear, folder, writer }: RunOptions): Promise<void> {
  signal?.throwIfAborted();
  const child = startProgram(command, args, [writer ? 'pipe' : 'ignore', take ? 'pipe' : 'ignore', 'pipe'], folder);
  if (writer) handOn(writer(), child);
  const kill = () => child.kill('SIGKILL');
  signal?.addEventListener('abort', kill);
  let said = '';
  child.stderr!.setEncoding('utf8').on('data', (text: string) => {
    said = appendErrorText(said, text);
    hear?.(text);
  });
  const ended = new Promise<number | null>((resolve, reject) => {
    child.once('error', reject).once('close', resolve);
  });
  ended.catch(() => {});
  try {
    if (child.pid) setPriority(child.pid, Math.max(BACKGROUND, getPriority()));
  } catch {
    // It has ended already, or may not be changed.
  }
  try {
    if (take) for await (const chunk of child.stdout!) await take(chunk as Buffer);
    const code = await ended;
    signal?.throwIfAborted();
    if (code !== 0) {
      throw reasonIn(said) ? failure(reasonIn(said), said) : new MessageError(markMessage('{program} ended unexpectedly'), { program: path.basename(command) });
    }
  } finally {
    kill();
    signal?.removeEventListener('abort', kill);
  }
}

/** What a program said, without the name of the part of it that said so: "[mp4 @ 0x5604b1]" or "avio_open():". */
export const withoutSpeaker = (line: string): string => line.replace(/^(\[.*?\]|\w+\(\):) /, '');

/** FFmpeg closes its account of a failure with sentences that say nothing. */
function reasonIn(said: string): string {
  return withoutSpeaker(lastLine(said.replaceAll(/^(Conversion failed!|Error initializing output stream .*)$/gm, '')));
}

/** The failure of a program that gave a reason, by all that it said: what the person can do, where that is known. */
export function failure(reason: string, said: string): Error {
  const remedy = remedyIn(said);
  return remedy ? new MessageError(remedy) : new Error(reason);
}

/** FFmpeg counts a film as made when only its end could not be written, as on a full disk. */
export const CUT_OFF = /^Error (?:writing trailer of|closing file) .*: (.+)$/m;

/** Runs FFmpeg and reports the seconds of output that are written. */
export async function runFfmpeg(
  args: readonly string[], signal?: AbortSignal, reportSeconds: (seconds: number) => void = () => {}, folder?: string, writer?: RunOptions['writer'],
): Promise<void> {
  const take = (chunk: Buffer) => {
    const time = [...chunk.toString().matchAll(/^out_time_us=(\d+)$/gm)].at(-1);
    if (time) reportSeconds(Number(time[1]) / 1e6);
  };
  let said = '';
  const hear = (text: string) => { said = appendErrorText(said, text); };
  await runProgram(DEFAULT_TOOLS.ffmpeg, ['-v', 'error', '-nostdin', '-y', '-progress', 'pipe:1', ...args], { signal, take, hear, folder, writer });
  const [, reason] = CUT_OFF.exec(said) ?? [];
  if (reason) throw failure(reason, said);
}
