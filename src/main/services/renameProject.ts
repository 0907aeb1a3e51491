import { readFile, rename } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { t } from '../../../packages/app-core/i18n/translator';
import { projectEnding } from '../../core/project/endings';
import { underName } from '../../core/project/underName';
import { exists, isSameFile } from './checks';

/** What is kept of projects by their files' paths. */
interface Kept {
  move(from: string, to: string): Promise<unknown>;
}

/** The text of a project's file with another name inside. */
function textUnderName(text: string, name: string): string {
  const file = JSON.parse(text) as { project?: { name: string } } | null;
  if (typeof file?.project === 'object' && file.project !== null) file.project = underName(file.project, name);
  return JSON.stringify(file);
}

/** Gives a project and its file another name, which can be one. Answers where the file is then. */
export async function renameProject(old: string, name: string, keptOfProjects: readonly Kept[]): Promise<string> {
  const renamed = path.join(path.dirname(old), name + projectEnding(old));
  const changesCapitals = await isSameFile(old, renamed);
  if (!changesCapitals && await exists(renamed)) throw new Error(t('A project called {name} already exists in that folder.', { name }));
  const before = await readFile(old, 'utf8');
  await atomicWrite(old, textUnderName(before, name));
  if (renamed === old) return renamed;
  await rename(old, renamed).catch(async (error: unknown) => {
    await atomicWrite(old, before);
    throw error;
  });
  // Names that differ in capitals alone may share a place: what is kept there moves aside first.
  const way = changesCapitals ? [old, `${old}~`, renamed] : [old, renamed];
  for (const [i, to] of way.slice(1).entries()) {
    // What can't be moved stays findable under the old name.
    for (const kept of keptOfProjects) await kept.move(way[i]!, to).catch(() => undefined);
  }
  return renamed;
}
