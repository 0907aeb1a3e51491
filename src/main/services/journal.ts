import { mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { inTurn } from '../../../packages/app-core/files/turns';
import { projectNameOf, SIMPLE_EXTENSION } from '../../core/project/endings';
import { journalKey, shortJournalKey } from '../../core/project/journalKey';

export interface RecoveryCopy {
  key: string;
  /** A JSON record {name, path, project}, as the window wrote it. */
  text: string;
  /** Milliseconds since the epoch. */
  at: number;
}

/** Keys hold ids out of project files. */
const LONGEST_KEY = 200;

/**
 * Recovery copies of unsaved work, one for each project. What is asked of them happens in order, but waits for no project's file,
 * whose disk may not answer.
 */
export class Journal {
  /** How many copies were to be written so far, in all and when each project's last one was. */
  private writes = 0;
  private readonly lastWrites = new Map<string, number>();

  constructor(private readonly folder: string) {}

  private readonly inOrder = <Result>(work: () => Promise<Result>): Promise<Result> => inTurn(this.folder, work);

  write = (key: string, text: string): Promise<void> => {
    this.lastWrites.set(key, ++this.writes);
    return this.inOrder(() => this.put(key, text));
  };

  discard = (key: string): Promise<void> => this.inOrder(() => this.remove(key));
  /** All copies, or those of one project's file, newest first. */
  list = (project?: string): Promise<RecoveryCopy[]> => this.inOrder(() => this.find(project));

  private fileOf(key: string): string {
    const name = key.replace(/[^\w-]/g, '').slice(0, LONGEST_KEY);
    if (!name) throw new Error('no key for a recovery copy');
    return path.join(this.folder, name + SIMPLE_EXTENSION);
  }

  private async put(key: string, text: string): Promise<void> {
    await mkdir(this.folder, { recursive: true });
    await atomicWrite(this.fileOf(key), text);
  }

  private async remove(key: string): Promise<void> {
    await rm(this.fileOf(key), { force: true });
  }

  /**
   * To be called when a project is to be saved. The answered function says that it is in `file`: the copy under its key is
   * settled, unless it was written meanwhile. Another copy in that file's place holds work that nobody has decided about, so it
   * moves aside before the next one is written there.
   */
  beginSave(key: string): (file: string) => Promise<void> {
    const { writes } = this;
    return (file) => this.inOrder(async () => {
      if (key && (this.lastWrites.get(key) ?? 0) <= writes) await this.remove(key);
      await this.makeRoom(file, key);
    });
  }

  private async makeRoom(file: string, key: string): Promise<void> {
    const own = journalKey(file);
    if (key !== own) await rename(this.fileOf(own), this.fileOf(`${own}-${Date.now()}`)).catch(() => undefined);
  }

  /** The copies of a project go with it when it gets another file, and are called by that. */
  move(from: string, to: string): Promise<void> {
    return this.inOrder(async () => {
      for (const { key, text } of (await this.find(from)).reverse()) {
        await this.makeRoom(to, '');
        await this.put(journalKey(to), JSON.stringify({ ...JSON.parse(text) as object, name: projectNameOf(to), path: to }));
        await this.remove(key);
      }
    });
  }

  private async find(project?: string): Promise<RecoveryCopy[]> {
    const start = project === undefined ? '' : shortJournalKey(project);
    const names = (await readdir(this.folder).catch(() => [])).filter((name) => name.startsWith(start) && name.endsWith(SIMPLE_EXTENSION));
    const copies = names.map(async (name) => {
      const file = path.join(this.folder, name);
      const [text, { mtimeMs }] = await Promise.all([readFile(file, 'utf8'), stat(file)]);
      return { key: name.slice(0, -SIMPLE_EXTENSION.length), text, at: mtimeMs };
    });
    // One copy that can't be read must not hide the others.
    const read = (await Promise.allSettled(copies)).flatMap((copy) => (copy.status === 'fulfilled' ? [copy.value] : []));
    return read.filter(({ text }) => project === undefined || pathIn(text) === project).sort((a, b) => b.at - a.at);
  }
}

function pathIn(entry: string): unknown {
  try {
    return (JSON.parse(entry) as { path?: unknown } | null)?.path;
  } catch {
    return undefined;
  }
}
