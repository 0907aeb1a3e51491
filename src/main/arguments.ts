import { existsSync } from 'node:fs';
import path from 'node:path';
import { isProjectFile } from '../core/project/endings';

/** The value of `--name=value`. */
export function argOf(args: readonly string[], name: string): string | undefined {
  const found = args.find((argument) => argument.startsWith(`--${name}=`));
  return found?.slice(found.indexOf('=') + 1);
}

/** The files and folders that a command line names, as far as they are there: only of projects, the window says that they are gone. `args` begin behind the program's own script. */
export function filesFromArgv(args: readonly string[], ownFolder: string): string[] {
  return args.filter((argument) => (
    !argument.startsWith('--') && path.isAbsolute(argument) && path.resolve(argument) !== path.resolve(ownFolder)
    && (existsSync(argument) || isProjectFile(argument))
  ));
}
