import { spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import path from 'node:path';

/** None of the programs that could do something is installed. */
export class MissingProgramError extends Error {
  constructor(readonly programs: readonly [string, ...string[]]) {
    super(`This needs ${programs.join(' or ')}. Install it with: sudo apt-get install ${programs[0]}`);
    this.name = 'MissingProgramError';
  }
}

function isInstalled(name: string): boolean {
  return (process.env.PATH ?? '').split(path.delimiter).some((folder) => {
    try {
      accessSync(path.join(folder, name), constants.X_OK);
      return folder !== '';
    } catch {
      return false;
    }
  });
}

/** The first of these programs that is installed, looked up anew each time: it may have been installed meanwhile. */
export function firstInstalled<Name extends string>(names: readonly [Name, ...Name[]], packages: readonly [string, ...string[]] = names): Name {
  const found = names.find(isInstalled);
  if (!found) throw new MissingProgramError(packages);
  return found;
}

export interface Outcome {
  /** Null when a signal ended it. */
  code: number | null;
  output: string;
  errors: string;
}

/** Runs a program to its end, with `input` as what it reads. */
export function run(name: string, args: readonly string[], input?: string): Promise<Outcome> {
  return new Promise((resolve, reject) => {
    const child = spawn(name, args, { stdio: 'pipe' });
    let output = '';
    let errors = '';
    child.stdout.setEncoding('utf8').on('data', (text: string) => { output += text; });
    child.stderr.setEncoding('utf8').on('data', (text: string) => { errors += text; });
    child.stdin.on('error', () => undefined).end(input);
    child.on('error', reject).on('close', (code) => resolve({ code, output, errors }));
  });
}
