import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { helperCommand } from '../../../packages/app-core/helper/startHelper';
import { translateValue } from '../../../packages/app-core/i18n/translator';
import { run } from '../../../packages/app-core/media/run';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { fieldsOf, textOf } from './checks';
import { helperProgram } from './helper';

export interface LibraryEntry {
  path: string;
  name: string;
  /** 0 when it is not known. */
  seconds: number;
}

type Part = 'music' | 'sounds' | 'sample';

const SOUND = /\.(wav|mp3|m4a|ogg|opus|flac)$/i;
const SAMPLE = /\.(webm|mp4|ogg|wav|jpg|png)$/i;

/** Names and lengths by file name; none when the folder has no list of them. */
async function indexOf(folder: string): Promise<Readonly<Record<string, unknown>>> {
  try {
    return fieldsOf(JSON.parse(await readFile(path.join(folder, 'index.json'), 'utf8')));
  } catch {
    return {};
  }
}

/** The built-in music and sounds, and the files of the sample project. A copy that came without them makes them. */
export class Library {
  private readonly folder: string;
  private readonly made = new Map<Part, Promise<void>>();

  constructor({ folders }: MainContext) {
    this.folder = path.join(folders.resources, 'library');
  }

  /** Every part is looked at once a run. When it can't be made, the library holds what is there. */
  private make(part: Part): Promise<void> {
    const made = this.made.get(part) ?? this.run(part);
    this.made.set(part, made);
    return made;
  }

  private async run(part: Part): Promise<void> {
    try {
      const { code, stderr } = await run(...helperCommand(helperProgram(), ['library', this.folder, part]));
      if (code !== 0) throw new Error(stderr);
    } catch (error) {
      console.error(`The library's ${part} could not be made:`, error);
    }
  }

  /** Makes everything that is missing, one part after the other, before somebody asks for it. */
  async prepare(): Promise<void> {
    for (const part of ['music', 'sounds', 'sample'] as const) await this.make(part);
  }

  private async filesIn(part: Part, wanted: RegExp): Promise<string[]> {
    await this.make(part);
    return (await readdir(path.join(this.folder, part)).catch(() => [])).filter((file) => wanted.test(file));
  }

  private async entriesIn(part: 'music' | 'sounds'): Promise<LibraryEntry[]> {
    const files = await this.filesIn(part, SOUND);
    const index = await indexOf(path.join(this.folder, part));
    return files.map((file) => {
      const { name, seconds } = fieldsOf(Object.hasOwn(index, file) ? index[file] : null);
      return { path: path.join(this.folder, part, file), name: translateValue(textOf(name) || path.parse(file).name), seconds: Number(seconds) || 0 };
    });
  }

  readonly handlers: RequestHandlers = {
    'library:audio': async () => {
      const [music, sounds] = await Promise.all([this.entriesIn('music'), this.entriesIn('sounds')]);
      return { music, sounds };
    },
    'library:sample': async () => (await this.filesIn('sample', SAMPLE)).sort().map((file) => path.join(this.folder, 'sample', file)),
  };
}
