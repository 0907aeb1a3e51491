import { readdir, stat } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { DirectoryEntry } from '../../core/host/directoryEntry';
import type { HostService } from './hostRequests';
import { absolutePath } from './hostRequests';

/** Files whose details are read at once. */
const AT_ONCE = 500;

/** What a folder holds but for hidden things and those without details: folders first, then by name. A link to a folder is none. */
async function listDirectory(folder: string): Promise<DirectoryEntry[]> {
  const found = (await readdir(folder, { withFileTypes: true })).filter(({ name }) => !name.startsWith('.'));
  const entries: DirectoryEntry[] = [];
  for (let i = 0; i < found.length; i += AT_ONCE) {
    const details = await Promise.all(found.slice(i, i + AT_ONCE).map(async (entry) => {
      const place = path.join(folder, entry.name);
      const facts = await stat(place).catch(() => undefined);
      return facts && { name: entry.name, path: place, directory: entry.isDirectory(), sizeBytes: facts.size, modifiedAt: facts.mtimeMs };
    }));
    entries.push(...details.filter((entry) => entry !== undefined));
  }
  const order = new Intl.Collator();
  return entries.sort((a, b) => Number(b.directory) - Number(a.directory) || order.compare(a.name, b.name));
}

export const folderServices = (): Record<string, HostService> => ({
  'media.listDirectory': (folder) => listDirectory(absolutePath(folder)),
  'media.homeDirectory': () => os.homedir(),
});
