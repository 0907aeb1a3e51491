import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { inTurn } from '../../../packages/app-core/files/turns';
import { autosaveName } from '../../core/project/autosave';
import type { MainContext } from '../context';
import { fieldsOf, listOf, textOf } from '../services/checks';
import { rememberFile } from '../services/knownFiles';
import type { HostService } from './hostRequests';
import { absolutePath } from './hostRequests';
import { StoredJson } from './storedJson';

const MOST_AUTOSAVES = 20;
/** Letters of a project's name in its autosaves' names, so that these stay below the file system's 255 bytes. */
const LONGEST_NAME = 50;

/** What `autosaveName` puts behind the project's name. */
const AUTOSAVED_AT = /^-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{2,}\.corvel$/;

const safeName = (name: unknown) => textOf(name).replace(/[^\p{L}\p{N}_ .-]/gu, '_').slice(0, LONGEST_NAME);

const isRecent = (entry: unknown) => {
  const { path: file, name, openedAt, sequenceCount } = fieldsOf(entry);
  return typeof file === 'string' && typeof name === 'string' && Number.isFinite(openedAt) && Number.isFinite(sequenceCount);
};

/** Files of the advanced editor that are no save of a project: copies, automatic saves, and its own list of recent ones. */
export function projectFileServices({ folders }: MainContext): Record<string, HostService> {
  const autosaves = path.join(folders.userData, 'autosave-advanced');
  const recents = new StoredJson(path.join(folders.userData, 'recents-advanced.json'));

  /** File names, oldest first. */
  const autosavesOf = async (name: string) => (await readdir(autosaves).catch(() => []))
    .filter((file) => file.startsWith(name) && AUTOSAVED_AT.test(file.slice(name.length)))
    .sort();

  return {
    'project.read': async (file) => {
      const text = await readFile(absolutePath(file), 'utf8');
      await rememberFile(absolutePath(file), text);
      return text;
    },
    'project.write': async (file, contents) => {
      const target = absolutePath(file);
      await mkdir(path.dirname(target), { recursive: true });
      await atomicWrite(target, textOf(contents));
    },
    'project.autosave': (name, contents, most) => inTurn(autosaves, async () => {
      const project = safeName(name);
      await mkdir(autosaves, { recursive: true });
      const older = await autosavesOf(project);
      const file = path.join(autosaves, autosaveName(project, older.length + 1));
      await atomicWrite(file, textOf(contents));
      const kept = Math.max(1, Number(most) || MOST_AUTOSAVES);
      const superfluous = older.slice(0, Math.max(0, older.length + 1 - kept));
      await Promise.all(superfluous.map((old) => rm(path.join(autosaves, old), { force: true }).catch(() => undefined)));
      return file;
    }),
    'project.listAutosaves': async (name) => (await autosavesOf(safeName(name))).reverse().map((file) => path.join(autosaves, file)),
    'project.recents': async () => listOf(await recents.read()).filter(isRecent),
    'project.setRecents': (list) => recents.write(listOf(list).filter(isRecent)),
  };
}
