import { spawn } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import type { Computer } from '../packages/app-core/updater/computer';

/** Windows, as far as the updater asks. Its installers are shell scripts, and a file "….hold" holds up who reads their signature. */
export const thisComputer: Computer = {
  platform: 'win32',
  processor: 'x64',
  installMarker: () => '{"scope":"user"}',
  async readAuthenticode(file) {
    if (existsSync(`${file}.hold`)) writeFileSync(`${file}.held`, '');
    while (existsSync(`${file}.hold`)) await new Promise((wait) => { setTimeout(wait, 20); });
    return { Status: 'NotSigned', Subject: null, Thumbprint: null };
  },
  start(file, args) {
    const child = spawn('/bin/sh', [file, ...args], { detached: true, stdio: 'ignore' });
    child.unref();
    return child.pid;
  },
  now: Date.now,
};
