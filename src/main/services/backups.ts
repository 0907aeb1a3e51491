import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { hashOfText } from '../../core/project/journalKey';
import { liesInside } from './checks';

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

  /** Adds a version and removes the oldest ones beyond `kept`. */
  async keep(project: string, text: string, kept: number): Promise<void> {
    const folder = await this.folderOf(project);
    await mkdir(folder, { recursive: true });
    await atomicWrite(path.join(folder, SOURCE), project);
    await atomicWrite(path.join(folder, `${Date.now()}.movrivid`), text);
    for (const { file } of (await versionsIn(folder)).slice(kept)) await rm(file, { force: true });
  }

  /** Newest first. */
  async versions(project: string): Promise<ProjectVersion[]> {
    return versionsIn(await this.folderOf(project));
  }

  async read(version: string): Promise<string> {
    if (!liesInside(version, this.root)) throw new Error('not a version');
    return readFile(version, 'utf8');
  }
}

async function versionsIn(folder: string): Promise<ProjectVersion[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => VERSION.test(name));
  return names.map((name) => ({ at: parseInt(name), file: path.join(folder, name) })).sort((a, b) => b.at - a.at);
}
