import { mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { hashOfText } from '../../core/project/journalKey';
import { liesInside } from './checks';
import type { StandingText } from './knownFiles';

export interface ProjectVersion {
  /** When it was saved, in milliseconds since the epoch. */
  at: number;
  file: string;
}

const VERSION = /^\d+\.movrivid$/;
const SOURCE = 'source.txt';

/** The last 40 characters of the path in base64url: long paths that end alike share it. */
export function folderIdOf(project: string): string {
  return Buffer.from(path.resolve(project).toLowerCase()).toString('base64url').slice(-40);
}

/** The saved versions of every project, each project's in a folder of its own. */
export class Backups {
  constructor(private readonly root: string) {}

  /** A folder that already holds another project's versions is left to it. */
  private async folderOf(project: string): Promise<string> {
    const folder = path.join(this.root, folderIdOf(project));
    const owner = await readFile(path.join(folder, SOURCE), 'utf8').catch(() => project);
    return owner === project ? folder : `${folder}-${hashOfText(path.resolve(project))}`;
  }

  private async ownFolder(project: string): Promise<string> {
    const folder = await this.folderOf(project);
    await mkdir(folder, { recursive: true });
    await atomicWrite(path.join(folder, SOURCE), project);
    return folder;
  }

  /** Adds a version of a time and removes the oldest ones beyond `kept`. */
  async keep(project: string, text: string, kept: number, at = Date.now()): Promise<void> {
    const folder = await this.ownFolder(project);
    // Whatever the clock says, it is later than all before it.
    const [latest] = await versionsIn(folder);
    await atomicWrite(path.join(folder, `${Math.max(at, (latest?.at ?? 0) + 1)}.movrivid`), text);
    for (const { file } of (await versionsIn(folder)).slice(kept)) await rm(file, { force: true });
  }

  /** Adds what stood in the project's file, of the time when it was written, unless it is among the versions. */
  async keepStanding(project: string, { text, time }: StandingText, kept: number): Promise<void> {
    const bytes = Buffer.byteLength(text);
    for (const { file } of await this.versions(project)) {
      if ((await stat(file)).size === bytes && await readFile(file, 'utf8') === text) return;
    }
    await this.keep(project, text, kept, Math.min(Date.now(), Math.floor(time)));
  }

  /** Newest first. */
  async versions(project: string): Promise<ProjectVersion[]> {
    return versionsIn(await this.folderOf(project));
  }

  async read(version: string): Promise<string> {
    if (!liesInside(version, this.root)) throw new Error('not a version');
    return readFile(version, 'utf8');
  }

  /** The files of all projects that have versions, also of those that are gone. The last saved one comes first. */
  async projects(): Promise<string[]> {
    const found = (await readdir(this.root).catch(() => [])).map(async (name) => {
      const folder = path.join(this.root, name);
      const [latest] = await versionsIn(folder);
      const project = await readFile(path.join(folder, SOURCE), 'utf8').catch(() => '');
      return latest && project ? [{ project, at: latest.at }] : [];
    });
    return (await Promise.all(found)).flat().sort((a, b) => b.at - a.at).map(({ project }) => project);
  }

  /** Versions go with a project that gets another file. */
  async move(from: string, to: string): Promise<void> {
    const versions = await this.versions(from);
    if (versions.length === 0) return;
    const old = await this.folderOf(from);
    const folder = await this.ownFolder(to);
    if (folder === old) return;
    // Another project may have had this file, and has versions here.
    const taken = new Set((await versionsIn(folder)).map(({ at }) => at));
    for (const { at, file } of versions) {
      let free = at;
      while (taken.has(free)) free++;
      taken.add(free);
      await rename(file, path.join(folder, `${free}.movrivid`));
    }
    await rm(old, { recursive: true, force: true });
  }
}

async function versionsIn(folder: string): Promise<ProjectVersion[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => VERSION.test(name));
  return names.map((name) => ({ at: parseInt(name), file: path.join(folder, name) })).sort((a, b) => b.at - a.at);
}
