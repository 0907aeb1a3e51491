import { rmSync } from 'node:fs';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';

/** Whether a process runs, also one of another user. */
export function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Makes a temporary folder that lasts as long as this process, and removes those of the same name whose processes were killed. */
export async function ownTemporaryFolder(name: string): Promise<string> {
  const start = `${name}-of-`;
  for (const other of await readdir(tmpdir()).catch(() => [])) {
    if (other.startsWith(start) && !isAlive(parseInt(other.slice(start.length)))) {
      await rm(path.join(tmpdir(), other), { recursive: true, force: true }).catch(() => undefined);
    }
  }
  const made = await mkdtemp(path.join(tmpdir(), `${start}${process.pid}-`));
  process.once('exit', () => rmSync(made, { recursive: true, force: true }));
  return made;
}
