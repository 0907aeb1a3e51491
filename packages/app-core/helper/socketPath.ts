import { randomBytes } from 'node:crypto';

/** A new name for every start, so that two programs or two users never share a helper. */
export function sessionSocketName(product: string): string {
  return `movri-${product}-${randomBytes(8).toString('hex')}`;
}

/** The local socket of that name: a named pipe on Windows, elsewhere one without a file (a leading zero byte). */
export function pipePath(name: string, platform: NodeJS.Platform = process.platform): string {
  return platform === 'win32' ? `\\\\.\\pipe\\${name}` : `\0${name}`;
}
