import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { journalKey, shortJournalKey } from '../../core/project/journalKey';

export interface RecoveryCopy {
  key: string;
  /** A JSON record {name, path, project}, as the window wrote it. */
  text: string;
  /** Milliseconds since the epoch. */
  at: number;
}

const ENDING = '.movrivid';

/** Recovery copies of unsaved work, one for each project. */
export class Journal {
  constructor(private readonly folder: string) {}

  private fileOf(key: string): string {
    const name = key.replace(/[^\w-]/g, '');
    if (!name) throw new Error('no key for a recovery copy');
    return path.join(this.folder, name + ENDING);
  }

  async write(key: string, text: string): Promise<void> {
    await mkdir(this.folder, { recursive: true });
    await atomicWrite(this.fileOf(key), text);
  }

  async discard(key: string): Promise<void> {
    await rm(this.fileOf(key), { force: true });
  }

  /** Removes the copy of a project that was saved, also one that an earlier version of the program named shorter. */
  async discardSaved(project: string): Promise<void> {
    await this.discard(journalKey(project));
    const short = this.fileOf(shortJournalKey(project));
    const text = await readFile(short, 'utf8').catch(() => null);
    if (text !== null && pathIn(text) === project) await rm(short, { force: true });
  }

  async list(): Promise<RecoveryCopy[]> {
    const names = (await readdir(this.folder).catch(() => [])).filter((name) => name.endsWith(ENDING)).sort();
    const copies = names.map(async (name) => {
      const file = path.join(this.folder, name);
      const [text, { mtimeMs }] = await Promise.all([readFile(file, 'utf8'), stat(file)]);
      return { key: name.slice(0, -ENDING.length), text, at: mtimeMs };
    });
    // One copy that can't be read must not hide the others.
    return (await Promise.allSettled(copies)).flatMap((copy) => (copy.status === 'fulfilled' ? [copy.value] : []));
  }
}

function pathIn(entry: string): unknown {
  try {
    return (JSON.parse(entry) as { path?: unknown } | null)?.path;
  } catch {
    return undefined;
  }
}
