import { existsSync } from 'node:fs';
import path from 'node:path';

/** The value of `--name=value`. */
export function argOf(args: readonly string[], name: string): string | undefined {
  const found = args.find((argument) => argument.startsWith(`--${name}=`));
  return found?.slice(found.indexOf('=') + 1);
}

/** The existing files and folders that a command line names. `args` begin behind the program's own script. */
export function filesFromArgv(args: readonly string[], ownFolder: string): string[] {
  return args.filter((argument) => (
    !argument.startsWith('--') && path.isAbsolute(argument) && path.resolve(argument) !== path.resolve(ownFolder) && existsSync(argument)
  ));
}
