import { randomBytes } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { open, readdir, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { flushFolder } from '../../../packages/app-core/files/flush';
import { moveToFreeName } from '../../../packages/app-core/files/freeName';
import { inTurn } from '../../../packages/app-core/files/turns';
import { begin, refuseLongName, unfinishedPath } from '../../../packages/app-core/files/unfinished';
import { t } from '../../../packages/app-core/i18n/translator';
import { diskOf } from '../../../packages/app-core/media/mediaDisks';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { fieldsOf, isAbsolutePath, textOf } from './checks';

/** What the window makes on the way to a film, named after the export: a readable original, the film of a GIF, a song. */
const INTERMEDIATE = /^x\d+(-\d+)?\.(movri-original|movri-gif|wav)\b/;

/** Removes what is left of exports that ended with the window. None may be running. */
export async function removeIntermediates(userData: string): Promise<void> {
  const folder = path.join(userData, 'proxies');
  const names = await readdir(folder).catch(() => []);
  await Promise.all(names.filter((name) => INTERMEDIATE.test(name)).map((name) => rm(path.join(folder, name), { force: true })));
}

interface OpenExport {
  file: FileHandle;
  partial: string;
  target: string;
  /** The highest end position written so far. */
  bytes: number;
  /** Says that nothing unfinished is left. */
  finished: () => Promise<void>;
  /** A write that failed leaves a hole, so the file can't be finished any more. */
  failure?: unknown;
}

/**
 * Files that the window writes piece by piece while it encodes, at the positions its muxer chooses. Each grows under a
 * partial name beside its target and takes its place once it is finished.
 */
export class ExportFiles {
  private readonly exports = new Map<string, OpenExport>();
  /** Whether some ended with a page, which the next one hasn't told yet. */
  private areBrokenOff = false;

  constructor(private readonly activity: MainContext['activity'], editor: Pick<MainContext['editor'], 'onPageLeft'>) {
    editor.onPageLeft(() => {
      this.areBrokenOff ||= this.anyOpen;
      void this.discardAll().catch((error: unknown) => console.error(error));
    });
  }

  get anyOpen(): boolean {
    return this.exports.size > 0;
  }

  /** What a crash left behind is written over; only an export that is open now keeps its partial file to itself. */
  private partialPath(target: string): string {
    const taken = new Set([...this.exports.values()].map(({ partial }) => partial));
    for (let number = 1; ; number++) {
      const partial = unfinishedPath(target, 'partial', { number });
      if (!taken.has(partial)) return partial;
    }
  }

  private readonly open = async (target: unknown): Promise<string> => {
    if (!isAbsolutePath(target) || !(await stat(path.dirname(target)).catch(() => null))?.isDirectory()) {
      throw new Error(t('choose a folder that exists'));
    }
    if (this.activity.closing) throw new Error(t('The update is being prepared. Try again after restarting.'));
    await refuseLongName(target);
    const partial = this.partialPath(target);
    const id = randomBytes(8).toString('hex');
    const finished = await begin(partial);
    try {
      this.exports.set(id, { file: await open(partial, 'w'), partial, target, bytes: 0, finished });
    } catch (error) {
      await finished();
      throw error;
    }
    return id;
  };

  private readonly write = async (payload: unknown): Promise<void> => {
    const { id, position, data } = fieldsOf(payload);
    const one = this.exports.get(textOf(id));
    if (!one) throw new Error('no such export');
    if (!(data instanceof Uint8Array) || !Number.isSafeInteger(position) || Number(position) < 0) throw new Error('no bytes to write');
    const start = Number(position);
    try {
      for (let done = 0; done < data.length;) {
        done += (await one.file.write(data, done, data.length - done, start + done)).bytesWritten;
      }
      one.bytes = Math.max(one.bytes, start + data.length);
    } catch (error) {
      one.failure ??= error;
      throw error;
    }
  };

  private readonly close = async (payload: unknown): Promise<{ path: string; bytes: number } | null> => {
    const { id, ok, replace } = fieldsOf(payload);
    const one = this.exports.get(textOf(id));
    if (!one) return null;
    const { file, partial, target, bytes, finished, failure } = one;
    try {
      try {
        if (ok === true) await file.sync();
      } finally {
        await file.close();
      }
      if (ok !== true) return null;
      if (failure !== undefined) throw failure;
      const place = replace === true ? target : await moveToFreeName(partial, target);
      if (replace === true) await rename(partial, target);
      await flushFolder(path.dirname(place));
      return { path: place, bytes };
    } finally {
      // What a drive leaves behind that was pulled out goes at another start.
      await rm(partial, { force: true }).then(finished, () => undefined);
      this.exports.delete(textOf(id));
    }
  };

  /** The page has gone: nobody can finish what is still open. */
  async discardAll(): Promise<void> {
    await Promise.all([...this.exports.keys()].map((id) => this.handlers['export:close']!({ id, ok: false })));
  }

  readonly handlers: RequestHandlers = {
    // One disk waits for no other, which may not answer.
    'export:open': (target) => inTurn(`open exports on ${diskOf(textOf(target))}`, () => this.open(target)),
    'export:write': (payload) => inTurn(`export ${textOf(fieldsOf(payload).id)}`, () => this.write(payload)),
    'export:close': (payload) => inTurn(`export ${textOf(fieldsOf(payload).id)}`, () => this.close(payload)),
    // Whether a crash of the page broke any off, told once.
    'exports:brokenOff': () => {
      const { areBrokenOff } = this;
      this.areBrokenOff = false;
      return areBrokenOff;
    },
  };
}
