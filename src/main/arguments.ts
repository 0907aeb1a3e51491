import { existsSync } from 'node:fs';
import path from 'node:path';
import { isProjectFile } from '../core/project/endings';

/** The value of `--name=value`. */
export function argOf(args: readonly string[], name: string): string | undefined {
  const found = args.find((argument) => argument.startsWith(`--${name}=`));
  return found?.slice(found.indexOf('=') + 1);
}

/** A command line that means the same in any folder: files are named from the one in which it was written. */
export const absoluteArgs = (args: readonly string[], folder: string): string[] =>
  args.map((argument) => (argument === '' || argument.startsWith('-') ? argument : path.resolve(folder, argument)));

const namedIn = (args: readonly string[], ownFolder: string): string[] => args.filter((argument) => (
  !argument.startsWith('--') && path.isAbsolute(argument) && path.resolve(argument) !== path.resolve(ownFolder)
));

/** Whoever opens a project says by themselves that it is gone. */
const canBeOpened = (file: string): boolean => existsSync(file) || isProjectFile(file);

/** The files and folders to open that a command line names. `args` begin behind the program's own script. */
export const filesFromArgv = (args: readonly string[], ownFolder: string): string[] => namedIn(args, ownFolder).filter(canBeOpened);

/** The files and folders that a command line names, but that aren't there. */
export const missingFromArgv = (args: readonly string[], ownFolder: string): string[] =>
  namedIn(args, ownFolder).filter((file) => !canBeOpened(file));
