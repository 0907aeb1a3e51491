import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { inTurn } from '../../../packages/app-core/files/turns';
import { autosaveName } from '../../core/project/autosave';
import { isProjectFile } from '../../core/project/endings';
import type { MainContext } from '../context';
import { Backups } from '../services/backups';
import { fieldsOf, listOf, textOf } from '../services/checks';
import { rememberFile, standingText } from '../services/knownFiles';
import type { HostService } from './hostRequests';
import { absolutePath } from './hostRequests';
import { writeTo } from './media/files';
import { StoredJson } from './storedJson';

const MOST_AUTOSAVES = 20;
/** Bytes of a project's name in its copies' names. With the time behind it, these stay below the file system's 255. */
const LONGEST_NAME = 220;

/** What `autosaveName` puts behind the project's name. */
const AUTOSAVED_AT = /^-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{2,}\.corvel$/;

function safeName(name: unknown): string {
  const bytes = Buffer.from(textOf(name).replace(/[^\p{L}\p{N}_ .-]/gu, '_'));
  // A letter that is cut through goes.
  return bytes.toString('utf8', 0, LONGEST_NAME).replace(/\uFFFD$/, '');
}

const isRecent = (entry: unknown) => {
  const { path: file, name, openedAt, sequenceCount } = fieldsOf(entry);
  return typeof file === 'string' && typeof name === 'string' && Number.isFinite(openedAt) && Number.isFinite(sequenceCount);
};

/** File names in a folder, oldest first. */
const copiesIn = async (folder: string, name: string) => (await readdir(folder).catch(() => []))
  .filter((file) => file.startsWith(name) && AUTOSAVED_AT.test(file.slice(name.length)))
  .sort();

/** Adds a copy of a project to those in a folder, and removes the oldest beyond so many. */
const keepCopy = (folder: string, name: string, contents: string, most: unknown): Promise<string> => inTurn(folder, async () => {
  await mkdir(folder, { recursive: true });
  const older = await copiesIn(folder, name);
  const file = path.join(folder, autosaveName(name, older.length + 1));
  await atomicWrite(file, contents);
  const kept = Math.max(1, Number(most) || MOST_AUTOSAVES);
  const superfluous = older.slice(0, Math.max(0, older.length + 1 - kept));
  await Promise.all(superfluous.map((old) => rm(path.join(folder, old), { force: true }).catch(() => undefined)));
  return file;
});

/** Files of the advanced editor that are no save of a project: copies, automatic saves, and its own list of recent ones. */
export function projectFileServices({ folders, settings }: MainContext): Record<string, HostService> {
  const autosaves = path.join(folders.userData, 'autosave-advanced');
  const recents = new StoredJson(path.join(folders.userData, 'recents-advanced.json'));
  const backups = new Backups(path.join(folders.userData, 'backups'));

  return {
    'project.read': async (file) => {
      const text = await readFile(absolutePath(file), 'utf8');
      await rememberFile(absolutePath(file), text);
      return text;
    },
    'project.write': async (file, contents) => {
      const target = absolutePath(file);
      // Whoever writes a copy over another project was told that this stays in Backups.
      const replaced = isProjectFile(target) && await standingText(target).catch(() => null);
      if (replaced) await backups.keepStanding(target, replaced, settings.get().versions);
      await writeTo(target, textOf(contents));
    },
    'project.autosave': (name, contents, most) => keepCopy(autosaves, safeName(name), textOf(contents), most),
    'project.backup': async (file, most, contents) => {
      const project = absolutePath(file);
      const text = contents === undefined ? await readFile(project, 'utf8') : textOf(contents);
      return keepCopy(path.dirname(project), safeName(path.parse(project).name), text, most);
    },
    'project.listAutosaves': async (name) => (await copiesIn(autosaves, safeName(name))).reverse().map((file) => path.join(autosaves, file)),
    'project.recents': async () => listOf(await recents.read()).filter(isRecent),
    'project.setRecents': (list) => recents.write(listOf(list).filter(isRecent)),
  };
}
