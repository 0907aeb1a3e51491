import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { AuthenticodeReading } from './authenticode';
import { readAuthenticode } from './authenticode';

/** What the updater finds out about its computer, and does to it. */
export interface Computer {
  /** As Node names them, such as "win32" and "x64". */
  platform: string;
  processor: string;
  /** What the program's own installer wrote beside the program, or null when it wrote nothing. */
  installMarker: () => string | null;
  readAuthenticode: (file: string) => Promise<AuthenticodeReading>;
  /** Starts a program that outlives this one, and answers its process id. */
  start: (file: string, args: readonly string[]) => number | undefined;
  /** Milliseconds since the epoch. */
  now: () => number;
}

const INSTALL_MARKER = 'movri-install.json';

/** The one that the program runs on. Only tests pretend another: whoever could name one would start what they like. */
export const thisComputer: Computer = {
  platform: process.platform,
  processor: process.arch,
  installMarker() {
    try {
      return readFileSync(path.join(path.dirname(process.execPath), INSTALL_MARKER), 'utf8');
    } catch {
      return null;
    }
  },
  readAuthenticode,
  start(file, args) {
    const child = spawn(file, args, { detached: true, stdio: 'ignore', windowsHide: false });
    child.on('error', () => undefined).unref();
    return child.pid;
  },
  now: Date.now,
};
